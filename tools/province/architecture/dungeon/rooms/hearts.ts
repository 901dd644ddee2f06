/** Contents of the great room of built dungeons, by theme. Each needs a hall of at least 14 × 14 m. */

import type { Room } from '../../kit/rooms';
import { drawBox, drawColumn } from '../../kit/shapes';
import type { DungeonBuilder } from '../dungeonBuilder';
import type { Theme } from '../themes';

/**
 * Looks up an arranging function by the theme's heart and lets it place models, ready-made pieces,
 * flat decor, lamps and scattered things in the hall through the builder. Positions are measured
 * from the hall's centre or from its walls, and heights from its floor, so a layout does not
 * depend on where the hall lies. Larger shapes are drawn around their own origin under a name in
 * the store, and the stage then stands them in place. The offsets are fixed and nothing here
 * compares them with the size of the hall, so they rely on the minimum size given above.
 */
type Fill = (d: DungeonBuilder, hall: Room) => void;

function middleOf(room: Room): readonly [number, number] {
  return [(room.x[0] + room.x[1]) / 2, (room.z[0] + room.z[1]) / 2];
}

const tombs: Fill = (d, hall) => {
  const [x, z] = middleOf(hall);
  // The drawing uses the hall's trim, so the trim is part of the name. Otherwise halls with
  // different trims would share one name for two different models.
  const coffin = d.store.named(`sarcophagus ${hall.look.trim}`, (b) => {
    drawBox(b, hall.look.trim, [-0.6, 0, -1.2], [0.6, 0.65, 1.2], { hidden: ['bottom'] });
    drawBox(b, 'marble', [-0.7, 0.65, -1.3], [0.7, 0.82, 1.3]);
    drawColumn(b, 'marble', [0, 0.75], 0.82, 0.95, 0.24, { sides: 6, capped: true });
    drawBox(b, 'marble', [-0.26, 0.82, -0.9], [0.26, 0.96, 0.55], { hidden: ['bottom'] });
  });
  // The turn lays the long side of the coffin along x. Its lid reaches 1.3 m from the coffin's
  // centre, so it covers 4.3 to 6.9 m from the middle of the hall and just fits in a half width of
  // 7 m.
  for (const side of [-1, 1]) {
    for (const row of [-5, 0, 5])
      d.stage.model(coffin, [x + side * 5.6, hall.floor, z + row], (side * Math.PI) / 2);
  }
  d.scatter(hall, [
    [x - 3.4, z + 6.6],
    [x + 3.6, z + 6.4],
    [x - 6.8, z - 2.5],
    [x + 6.8, z + 2.5],
  ]);
};

const barracks: Fill = (d, hall) => {
  const [x, z] = middleOf(hall);
  // No bed stands between -3.4 and 3.4, which keeps the middle of both side walls free.
  for (const row of [-5.4, -3.4, 3.4, 5.4]) {
    d.piece('bedPoor', [hall.x[0], hall.floor, z + row], Math.PI / 2);
    d.piece('bedPoor', [hall.x[1], hall.floor, z + row], -Math.PI / 2);
  }
  for (const side of [-1, 1]) {
    d.piece('tableLong', [x, hall.floor, z + side * 3.2]);
    d.piece('bench', [x, hall.floor, z + side * 3.2 - 0.85]);
    d.piece('bench', [x, hall.floor, z + side * 3.2 + 0.85]);
    // Food and jug lie 0.76 m above the floor, as do the things on the long tables in the
    // workshop. Change these heights together with that piece.
    d.stage.flat('decor', 'plateOfFood', [x + 0.5, hall.floor + 0.76, z + side * 3.2]);
    d.stage.flat('decor', 'jug', [x - 0.6, hall.floor + 0.76, z + side * 3.2]);
  }
  d.scatter(hall, [
    [x - 4.6, hall.z[1] - 0.8],
    [x + 4.6, hall.z[1] - 0.8],
    [x + 4.8, hall.z[0] + 0.8],
  ]);
};

const cells: Fill = (d, hall) => {
  const [, z] = middleOf(hall);
  const wall = hall.look.wall;
  // A cell with an open barred front.
  const cell = d.store.named(`cell ${wall}`, (b) => {
    // The cell starts at the hall's wall (z = 0) and extends 3.4 m into the hall. The faces
    // against that wall and the floor are left out.
    for (const side of [-1.9, 1.6])
      drawBox(b, wall, [side, 0, 0], [side + 0.3, 3, 3.4], { hidden: ['bottom', 'south'] });
    // Two pictures, half a turn apart, show the bars from inside and outside. Each lies 2 mm off
    // the common plane on its own side, so that they do not coincide. They cover x from -0.5 to
    // 1.6, and the remaining 1.1 m is the way in.
    for (const yaw of [0, Math.PI]) {
      b.within([0.55, 0, 3.3], yaw, () => {
        b.picture('portcullis', [
          [-1.05, 0, -0.002],
          [1.05, 0, -0.002],
          [1.05, 2.9, -0.002],
          [-1.05, 2.9, -0.002],
        ]);
      });
    }
    drawBox(b, 'iron', [-1.6, 2.6, 3.25], [1.6, 2.75, 3.35], { hidden: ['east', 'west'] });
  });
  for (const row of [-4.7, 4.7]) {
    d.stage.model(cell, [hall.x[0], hall.floor, z + row], Math.PI / 2);
    d.stage.model(cell, [hall.x[1], hall.floor, z + row], -Math.PI / 2);
    d.scatter(hall, [
      [hall.x[0] + 0.8, z + row],
      [hall.x[1] - 0.8, z + row],
    ]);
  }
};

const shrine: Fill = (d, hall) => {
  const [x, z] = middleOf(hall);
  const circle = d.store.named('ritual circle', (b) => {
    drawColumn(b, hall.look.trim, [0, 0], 0, 0.18, 3.6, { sides: 14, capped: true });
    drawColumn(b, 'runes', [0, 0], 0.18, 0.34, 2.5, { sides: 14, capped: true });
  });
  d.stage.model(circle, [x, hall.floor, z]);
  // The altar stands on the upper disc, whose top is at 0.34.
  d.piece('altar', [x, hall.floor + 0.34, z + 0.9], Math.PI);
  d.stage.flat('decor', 'altarCandles', [x, hall.floor + 1.39, z + 0.3]);
  for (const [dx, dz] of [
    [-5.5, -5.5],
    [5.5, -5.5],
    [-5.5, 5.5],
    [5.5, 5.5],
  ] as const) {
    d.light(hall, x + dx, z + dz);
  }
  d.scatter(hall, [
    [x - 6.6, z + 2.6],
    [x + 6.6, z + 2.4],
    [x - 6.6, z - 3],
  ]);
};

const workshop: Fill = (d, hall) => {
  const [x, z] = middleOf(hall);
  for (const row of [-5.2, -3.4, 3.4, 5.2]) {
    d.piece(row < 0 ? 'shelfPotions' : 'bookshelf', [hall.x[0], hall.floor, z + row], Math.PI / 2);
    d.piece('shelfPotions', [hall.x[1], hall.floor, z + row], -Math.PI / 2);
  }
  for (const side of [-1, 1]) {
    d.piece('tableLong', [x + side * 3.6, hall.floor, z], Math.PI / 2);
    d.stage.flat('decor', side < 0 ? 'bottles' : 'skull', [x + side * 3.6, hall.floor + 0.76, z + 0.6]);
    d.stage.flat('decor', side < 0 ? 'openBook' : 'scrolls', [x + side * 3.6, hall.floor + 0.76, z - 0.5]);
  }
  const engine = d.store.named('glass engine', (b) => {
    drawColumn(b, 'iron', [0, 0], 0, 0.5, 1.2, { sides: 10, topRadius: 0.9, capped: true });
    drawColumn(b, 'glass', [0, 0], 0.5, 2.8, 0.6, { sides: 10 });
    // This cap is wider than the glass below it, so it also needs a face on its underside.
    drawColumn(b, 'iron', [0, 0], 2.8, 3.2, 0.9, { sides: 10, topRadius: 0.5, capped: true, footed: true });
  });
  d.stage.model(engine, [x, hall.floor, z + 4.6]);
  d.stage.lamp('magicOrb', [x, hall.floor + 1.4, z + 3.8]);
};

const throneRoom: Fill = (d, hall) => {
  const [x, z] = middleOf(hall);
  d.piece('runnerRed', [x, hall.floor, z]);
  // The throne, beside the northern passage.
  d.piece('throne', [x + 4.6, hall.floor, hall.z[1]], Math.PI);
  d.piece('tableFeast', [x - 4.8, hall.floor, z], Math.PI / 2);
  // Chairs stand 1.1 m to either side of the table's centre line at x - 4.8, turned in opposite
  // directions.
  for (const row of [-1.4, 0, 1.4]) {
    d.piece('chair', [x - 5.9, hall.floor, z + row], Math.PI / 2);
    d.piece('chair', [x - 3.7, hall.floor, z + row], -Math.PI / 2);
  }
  d.scatter(hall, [
    [x - 6.4, hall.z[1] - 1],
    [x + 6.8, z - 4],
    [x + 6.8, z + 3],
  ]);
};

const FILLS: Partial<Record<Theme['heart'], Fill>> = {
  tombs,
  barracks,
  cells,
  shrine,
  workshop,
  throne: throneRoom,
};

export function fillHeart(d: DungeonBuilder, hall: Room): void {
  // A heart without an entry leaves the hall as it is.
  FILLS[d.theme.heart]?.(d, hall);
}
