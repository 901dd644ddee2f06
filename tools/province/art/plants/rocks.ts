/** Boulders and stones: tilted blocks that merge into each other. */

import { MASK_INDEX, type TextureRecord } from '../../../../src/assets/records';
import type { RandomSource } from '../../../../src/core/random';
import { colour, RAMP } from '../palette';
import { Frame } from '../solids/frame';
import { shoot } from '../solids/shoot';
import { ball, blend, box, type Material, type Solid } from '../solids/solid';

/**
 * Models a rock as blocks around a core, merges them into one solid and renders it to an image.
 * Sizes scale with the rock's size in metres, so a shape keeps its proportions at any size. Snow
 * is added to the rendered pixels afterwards, judging ledges by brightness alone. The blocks and
 * the snow draw from the same random source, so a change in the number of draws alters all that
 * follows.
 */
const PER_METRE = 40;

export type RockShape = 'heap' | 'boulder' | 'slab' | 'spire';

/**
 * Width and height are factors on the size in metres, and `blocks` is the number of pieces around
 * the core.
 */
const PROPORTIONS: Record<
  RockShape,
  { readonly wide: number; readonly tall: number; readonly blocks: number }
> = {
  heap: { wide: 1.3, tall: 0.5, blocks: 11 },
  boulder: { wide: 0.9, tall: 0.8, blocks: 13 },
  slab: { wide: 1.25, tall: 0.55, blocks: 12 },
  spire: { wide: 0.5, tall: 1.1, blocks: 14 },
};

export function paintRock(
  shape: RockShape,
  metres: number,
  material: Material,
  snow: number,
  random: RandomSource,
): TextureRecord {
  const { wide, tall, blocks } = PROPORTIONS[shape];
  const parts: Solid[] = [];
  // Blocks around a round core, each tilted differently.
  for (let block = 0; block < blocks; block++) {
    // Pieces of a heap are smaller, 0.13 to 0.25 of the rock's size against 0.15 to 0.28 for the
    // others.
    const size = metres * (shape === 'heap' ? 0.13 + random() * 0.12 : 0.15 + random() * 0.13);
    // The blocks wind twice around the core while they climb, so that neighbours in height lie on
    // different sides.
    const around = (block / blocks) * Math.PI * 4 + random() * 0.7;
    const rise = (block + random() * 0.6) / blocks;
    // Follows the outline of a dome: wide at the ground and narrow at the top. The minimum of 0.04
    // keeps the top blocks at a fifth of the full distance instead of piling them on the axis.
    const out = Math.sqrt(Math.max(0.04, 1 - rise * rise)) * metres * 0.42;
    const frame = new Frame([
      Math.cos(around) * out * wide,
      rise * metres * tall * 0.78,
      Math.sin(around) * out * 0.7,
    ])
      .yaw(random() * 3)
      .pitch((random() - 0.5) * 1.3)
      .roll((random() - 0.5) * 1.3);
    parts.push(
      box(frame, [size, size * (0.5 + random() * 0.5), size * (0.6 + random() * 0.5)], material, size * 0.1),
    );
  }
  // The core fills the middle, so that no gaps show between the blocks.
  parts.push(
    ball(
      new Frame([0, metres * tall * 0.3, 0]),
      [metres * wide * 0.42, metres * tall * 0.55, metres * 0.3],
      material,
    ),
  );
  // Partly buried in the ground.
  parts.push(ball(new Frame([0, 0, 0]), [metres * wide * 0.42, metres * 0.2, metres * 0.35], material));
  // All parts are blended together, over a distance that grows with the rock, which softens the
  // joints.
  const record = shoot([{ parts: [blend(metres * 0.05, ...parts)] }], { perMetre: PER_METRE, pitch: 0.1 });
  if (snow > 0) for (const { data, width } of record.frames) coverWithSnow(data!, width, snow, random);
  return record;
}

/** Adds snow to upper edges in finished images, which have no depth buffer. */
function coverWithSnow(data: Uint8Array, width: number, thickness: number, random: RandomSource): void {
  for (let x = 0; x < width; x++) {
    let cover = 0;
    // Steps by `width` and so walks down a single column.
    for (let at = x; at < data.length; at += width) {
      const above = at - width;
      if (data[at] === MASK_INDEX) cover = 0;
      else if (above < 0 || data[above] === MASK_INDEX) cover = thickness * (0.5 + random());
      // A ledge: a bright pixel below a dark one.
      else if ((data[at]! & 15) - (data[above]! & 15) > 5 && random() < 0.7) cover = thickness * 0.5;
      // Overwrites the pixel at once, so the next one down compares itself with snow rather than
      // with the rock that was here.
      if (cover-- > 0) data[at] = colour(RAMP.steel, 13.5 - random());
    }
  }
}
