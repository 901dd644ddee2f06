/** Ruins of houses, chapels and graves, by the model numbers that layouts use. */

import type { Surface } from '../../catalogue';
import { FURNITURE } from '../interiors/furniture';
import type { MeshBuilder } from '../kit/mesh';
import { rough } from '../kit/rock';
import { drawBox, drawColumn } from '../kit/shapes';
import { SCENERY } from '../town/scenery';
import { block, type Draw, sunk } from './camps';

const STONE: Surface = 'mossyStone';
const THICK = 0.55;

/** A wall along x with a broken top. Its origin is on the ground. */
function brokenWall(
  from: number,
  to: number,
  height: number,
  seed: number,
  gap?: readonly [number, number],
): Draw {
  return (b) => {
    const step = 0.75;
    for (let x = from; x < to - 0.01; x += step) {
      const end = Math.min(to, x + step);
      if (gap && x < gap[1] && end > gap[0]) continue;
      const top = height * (0.62 + 0.38 * rough(Math.round(x * 4), seed, 3));
      drawBox(b, STONE, [x, -0.6, -THICK / 2], [end, Math.max(0.4, top), THICK / 2], { hidden: ['bottom'] });
    }
  };
}

/** Two walls that meet at a north-eastern corner: one runs west and one south. */
function corner(b: MeshBuilder): void {
  brokenWall(-3, 0.27, 3.1, 7)(b);
  b.within([0, 0, 0], Math.PI / 2, () => brokenWall(0.27, 3, 2.7, 9)(b));
}

function column(height: number, surface: Surface, below = 0): Draw {
  return (b) => {
    drawBox(b, surface, [-0.62, -below - 0.4, -0.62], [0.62, -below + 0.35, 0.62], { hidden: ['bottom'] });
    drawColumn(b, surface, [0, 0], -below + 0.35, height - below, 0.42, {
      topRadius: 0.36,
      sides: 10,
      capped: true,
    });
  };
}

/** A section of a fallen column, around its centre. */
function drum(length: number): Draw {
  return (b) =>
    drawColumn(b, 'marble', [0, 0], -length / 2, length / 2, 0.42, { sides: 10, capped: true, footed: true });
}

/** A stone bowl on a foot. Shrines have two, one above the other, with candles and gifts between them. */
function shrineBowl(b: MeshBuilder): void {
  const part = (bottom: number, top: number, radius: number, topRadius = radius, capped = false) =>
    drawColumn(b, STONE, [0, 0], bottom, top, radius, { topRadius, sides: 16, capped });
  part(-0.5, -0.06, 0.72);
  part(-0.06, 0.05, 0.72, 1.68);
  part(0.05, 0.13, 1.68, 1.68, true);
  // The statue's base
  part(0.13, 0.5, 0.55, 0.55, true);
}

function slab(width: number, height: number, depth: number): Draw {
  return block(STONE, width, height, depth);
}

export const RUINS: readonly (readonly [id: number, draw: Draw])[] = [
  // Walls of houses
  [41720, corner],
  [41721, brokenWall(-2.1, 2.1, 2.6, 11)],
  [41722, (b) => drawBox(b, STONE, [-1.5, -0.4, -0.75], [1.5, 4.2, 0.75], { hidden: ['bottom'] })],
  [41723, brokenWall(-1.2, 1.2, 1.5, 13)],
  [41724, brokenWall(-1.9, 1.9, 2.9, 15)],
  [41725, brokenWall(-0.75, 0.75, 2.2, 17)],
  [41726, brokenWall(-1.9, 1.9, 3, 19, [-0.7, 0.7])],
  [41728, brokenWall(-2.2, 2.2, 1.9, 21)],
  [41732, brokenWall(-2.6, 2.6, 2.4, 23)],
  [41736, brokenWall(-1.5, 1.5, 1.3, 25)],
  [41737, brokenWall(-2.4, 2.4, 3.2, 27)],
  [43415, sunk(1.07, brokenWall(-6.6, 6.6, 2.3, 29, [-1, 1]))],
  [517, brokenWall(-2.6, 2.6, 3.4, 31, [-0.8, 0.8])],
  // Columns, whole and fallen
  [42514, column(10, 'marble', 9.7)],
  [41228, column(8.6, 'marble', 8.45)],
  [43503, column(3, 'marble', 2.74)],
  [43111, column(4, STONE, 2.2)],
  [43137, column(3.4, STONE, 1.84)],
  [43206, column(4.2, 'marble', 3)],
  [43304, column(1.4, 'marble')],
  [43306, column(0.9, 'marble')],
  [43413, drum(0.84)],
  [43504, slab(0.8, 1.42, 0.8)],
  [43516, drum(0.62)],
  [62315, drum(3.2)],
  [62318, drum(1.8)],
  // Tilted: its lower end is in the ground, or it would balance on its rim.
  [62319, (b) => drawColumn(b, 'marble', [0, 0], -2.2, 1.2, 0.42, { sides: 10, capped: true })],
  [55014, (b) => drawColumn(b, 'marble', [0, 0], -0.5, 6.2, 0.45, { sides: 10, capped: true, footed: true })],
  // Stones, graves, altars
  [21103, SCENERY.menhirLeaning],
  [21107, SCENERY.menhirBroken],
  [43005, sunk(1.7, SCENERY.menhirTall)],
  [43013, slab(1.6, 0.6, 0.8)],
  [43025, slab(0.95, 0.84, 2.1)],
  [43061, slab(1.8, 1.2, 0.9)],
  [43065, slab(2.2, 0.9, 1.1)],
  [43124, slab(1.4, 1.1, 1.2)],
  [43202, SCENERY.plinth],
  [43500, slab(1.3, 0.62, 1.3)],
  [41214, slab(2.1, 0.25, 1.1)],
  [41221, sunk(1.03, (b) => drawColumn(b, 'marble', [0, 0], 0, 2.1, 0.6, { sides: 8, capped: true }))],
  [744, sunk(0.52, SCENERY.well)],
  [74082, (b) => drawBox(b, 'marble', [-0.9, -0.36, -0.45], [0.9, 0.68, 0.45])],
  [74088, (b) => drawColumn(b, 'gold', [0, 0], -0.1, 0.5, 0.16, { topRadius: 0.26, capped: true })],
  [74091, shrineBowl],
  [74219, slab(3, 5, 3)],
  // A heap of straw in a den
  [73016, (b) => drawColumn(b, 'straw', [0, 0], 0.2, 0.44, 1.1, { topRadius: 0.8, sides: 10, capped: true })],
  [74204, FURNITURE.tableLong],
];
