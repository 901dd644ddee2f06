/** Lays the dungeon of a place out of squares. */

import { seededRandom } from '../../../../src/core/random';
import type { PlacePlan, PlaceRequest } from '../../parts';
import { blockName, type Piece } from './blocks';
import { FIRST_STEPS } from './firstSteps';
import { THEMES, WATER_LEVEL } from './themes';

type Cell = readonly [x: number, z: number];

/** Where the great squares lie; the first one has the way out in its south. */
const SHAPES: readonly (readonly Cell[])[] = [
  [
    [0, 0],
    [0, 1],
    [0, 2],
  ],
  [
    [0, 0],
    [0, 1],
    [1, 1],
  ],
  [
    [0, 0],
    [1, 0],
    [1, 1],
  ],
  [
    [0, 0],
    [-1, 0],
    [-1, 1],
  ],
];

/** Southwards, westwards, northwards, eastwards: the order in which a square is turned to the right. */
const SIDES: readonly Cell[] = [
  [0, -1],
  [-1, 0],
  [0, 1],
  [1, 0],
];

export function planDungeon(request: PlaceRequest): PlacePlan['dungeon'] {
  const type = request.dungeonType;
  if (request.startingDungeon)
    return { blocks: [{ name: FIRST_STEPS, x: 0, z: 0, start: true }], waterLevel: null };
  if (type === null) return null;
  const random = seededRandom(request.seed ^ 0x5eed);
  const great = SHAPES[Math.floor(random() * SHAPES.length)]!;
  const middle: Piece = random() < 0.5 ? 'HALLS' : 'CHASM';
  const at = (cells: readonly Cell[], x: number, z: number): number =>
    cells.findIndex((cell) => cell[0] === x && cell[1] === z);
  const blocks = great.map(([x, z], index) => {
    const piece: Piece = index === 0 ? 'START' : index === great.length - 1 ? 'DEEPS' : middle;
    return { name: blockName(type, piece), x, z, start: index === 0 };
  });
  // Every open side of a great square gets a smaller one that closes it.
  const edges = new Map<string, Cell>();
  great.forEach(([x, z], index) => {
    for (const [dx, dz] of SIDES) {
      if (index === 0 && dz === -1) continue;
      if (at(great, x + dx, z + dz) < 0) edges.set(`${x + dx},${z + dz}`, [x + dx, z + dz]);
    }
  });
  for (const [x, z] of edges.values()) {
    const open = SIDES.map(([dx, dz]) => {
      const beside = at(great, x + dx, z + dz);
      // The first square has no way through its south.
      return beside > 0 || (beside === 0 && dz !== 1);
    });
    blocks.push({ name: blockName(type, closing(open)), x, z, start: false });
  }
  return { blocks, waterLevel: THEMES[type].water ? WATER_LEVEL : null };
}

/** The square that opens exactly there; an end opens to the south, a bend to the south and the east. */
function closing(open: readonly boolean[]): Piece {
  const first = open.indexOf(true);
  const count = open.filter(Boolean).length;
  if (count === 1) return `ENDS${first as 0 | 1 | 2 | 3}`;
  // Turned to the right, south becomes west and east becomes south.
  const turns = [0, 1, 2, 3].find((turn) => open[turn] && open[(turn + 3) % 4]);
  if (count !== 2 || turns === undefined)
    throw new Error('[province] no dungeon square opens to these sides');
  return `BEND${turns as 0 | 1 | 2 | 3}`;
}
