/** Windows of the classic skin: a wooden frame with brass, and the parts listed in the table of layouts. */

import windowsSource from '../../../../data/layouts/windows.csv?raw';
import type { TextureRecord } from '../../../../src/assets/records';
import { oneOf, readTable, text, whole } from '../../../../src/core/table';
import { fractal, hash, noise } from '../noise';
import { RAMP, type Ramp } from '../palette';
import { bevel, woodGrain } from '../patterns';
import { computeField, type Grain, lightField } from '../relief';

const KINDS = ['frame', 'panel', 'slots', 'page', 'bar', 'button', 'arrow'] as const;
/**
 * Read once when the module loads. The order of the rows matters, since it decides which part lies
 * on top.
 */
const rows = readTable('windows', windowsSource, {
  window: text,
  part: text,
  kind: oneOf(KINDS),
  left: whole,
  top: whole,
  width: whole,
  height: whole,
});
type Part = (typeof rows)[number];

const SLOT = 64;

export function listWindows(): readonly string[] {
  // A Set keeps the order of first appearance, so each window is listed once, in the order of the
  // table.
  return [...new Set(rows.map(({ window }) => window))];
}

export function paintWindow(name: string): TextureRecord {
  const parts = rows.filter(({ window }) => window === name);
  // The window reaches to the farthest right edge of its parts, counted from 0. A name without
  // rows would give -Infinity here, so it has to be one from the table.
  const width = Math.max(...parts.map(({ left, width }) => left + width));
  const height = Math.max(...parts.map(({ top, height }) => top + height));
  const field = computeField(width, height, false, (u, v, grain) => {
    const x = u * width;
    const y = v * height;
    // Later parts cover earlier ones.
    const part = parts.findLast((candidate) => edgeOf(candidate, x, y) > 0);
    // Where no part lies, the grain is left as `computeField` passed it. In the window named here
    // each arrow points down, whatever its part is called.
    if (part) paintPart(part, x, y, grain, name === 'BANK01I2');
  });
  const picture = lightField(field, { relief: 0.8, hollows: 0.5 });
  return { frames: [picture], framesPerSecond: 0, worldWidth: 1, worldHeight: 1, glows: false };
}

/** Distance inside the part's edge in pixels; negative outside. */
function edgeOf({ left, top, width, height }: Part, x: number, y: number): number {
  return Math.min(x - left, left + width - x, y - top, top + height - y);
}

function set(grain: Grain, ramp: Ramp, shade: number, height: number): void {
  grain.ramp = ramp;
  grain.shade = shade;
  grain.height = height;
}

function paintPart(part: Part, x: number, y: number, grain: Grain, pointsDown: boolean): void {
  const edge = edgeOf(part, x, y);
  // One value per whole pixel, the same in each run; it roughens pages and bars.
  const grit = hash(Math.floor(x), Math.floor(y), 31) - 0.5;
  switch (part.kind) {
    case 'frame': {
      const fibre = woodGrain(x / 260, y / 900, 32);
      // A brass strip 2.6 pixels wide, set in from the outer edge of the wood.
      const brass = edge > 3 && edge < 5.6;
      if (brass) set(grain, RAMP.gold, 6 + noise(x / 64, y / 64, 8, 8, 33), 3.4);
      else set(grain, RAMP.wood, 3.4 + fibre * 0.9, bevel(edge, 2) * 2 + fibre * 0.2);
      return;
    }
    case 'panel':
    case 'slots': {
      // Cells are counted from the part's own corner, so the grid moves with the part.
      const cellX = (x - part.left) % SLOT;
      const cellY = (y - part.top) % SLOT;
      // Within a pixel on either side of a cell border, which makes lines two pixels wide between
      // slots. Plain panels skip this.
      const line = part.kind === 'slots' && Math.min(cellX, SLOT - cellX, cellY, SLOT - cellY) < 1;
      const rim = edge < 1.5;
      set(
        grain,
        rim ? RAMP.gold : RAMP.dark,
        rim ? 4.5 : line ? 8 : 4.2 + fractal((x % 128) / 128, (y % 128) / 128, 5, 3, 34) * 1.4,
        rim ? 2 : line ? -0.6 : -1.6,
      );
      return;
    }
    case 'page': {
      // The coordinates wrap at 256 pixels to stay within 0 to 1, so the stains start again on
      // larger pages.
      const stain = fractal((x % 256) / 256, (y % 256) / 256, 5, 4, 35);
      set(
        grain,
        RAMP.straw,
        10.6 + stain * 1.5 + grit * 0.5 - Math.max(0, 4 - edge) * 0.5,
        edge < 1 ? 0 : 0.8,
      );
      return;
    }
    case 'bar':
      set(grain, RAMP.dark, 3 + grit * 0.6, -1.4);
      return;
    case 'button':
    case 'arrow': {
      const raised = bevel(edge, 3);
      set(grain, RAMP.wood, 6.4 + woodGrain(x / 200, y / 700, 36) * 0.7, raised * 3);
      // Comes after the wood because it overwrites it: a gold line one pixel wide near the edge.
      if (edge > 2.4 && edge < 3.4) set(grain, RAMP.gold, 6.5, 3.2);
      if (part.kind !== 'arrow') return;
      const down = pointsDown || part.part.endsWith('Down');
      const across = Math.abs(x - part.left - part.width / 2);
      // The sign turns the triangle over, so one test serves both directions: `along` grows from
      // the tip to the base.
      const along = (down ? -1 : 1) * (y - part.top - part.height / 2);
      // The tip lies at -5 and the base at 4.5, where the triangle is about 6.8 pixels wide to
      // each side.
      if (along < 4.5 && along > -5 + across * 1.4) set(grain, down ? RAMP.red : RAMP.grass, 9, 4);
    }
  }
}
