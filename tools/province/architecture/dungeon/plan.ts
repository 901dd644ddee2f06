/** Lays the dungeon of a place out of squares. */

import { seededRandom } from '../../../../src/core/random';
import type { PlacePlan, PlaceRequest } from '../../parts';
import { blockName, type Part, PLANS } from './blocks';
import { FIRST_STEPS } from './firstSteps';
import { THEMES, WATER_LEVEL } from './themes';

/** The piece with the room that only its kind has. */
const GREAT = 'GREAT';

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
  const plans = PLANS[THEMES[type].made];
  const draw = (part: Part): string => {
    // The great room stands once in every dungeon, and not by chance.
    const pieces = Object.keys(plans[part]).filter((piece) => piece !== GREAT);
    return pieces[Math.floor(random() * pieces.length)]!;
  };
  const great = SHAPES[Math.floor(random() * SHAPES.length)]!;
  const at = (cells: readonly Cell[], x: number, z: number): number =>
    cells.findIndex((cell) => cell[0] === x && cell[1] === z);
  const blocks = great.map(([x, z], index) => {
    const part = index === 0 ? 'starts' : index === great.length - 1 ? 'deeps' : 'middles';
    return { name: blockName(type, draw(part)), x, z, start: index === 0 };
  });
  // Every open side of a great square gets a smaller one that closes it.
  const edges = new Map<string, Cell>();
  great.forEach(([x, z], index) => {
    for (const [dx, dz] of SIDES) {
      if (index === 0 && dz === -1) continue;
      if (at(great, x + dx, z + dz) < 0) edges.set(`${x + dx},${z + dz}`, [x + dx, z + dz]);
    }
  });
  let standsGreat = false;
  for (const [x, z] of edges.values()) {
    const open = SIDES.map(([dx, dz]) => {
      const beside = at(great, x + dx, z + dz);
      // The first square has no way through its south.
      return beside > 0 || (beside === 0 && dz !== 1);
    });
    const { part, turns } = closing(open);
    const isGreat: boolean = part === 'ends' && !standsGreat && Math.abs(x) + Math.abs(z) === 1;
    standsGreat ||= isGreat;
    blocks.push({
      name: blockName(type, `${isGreat ? GREAT : draw(part)}${turns}`),
      x,
      z,
      start: false,
    });
  }
  return { blocks, waterLevel: THEMES[type].water ? WATER_LEVEL : null };
}

/** What closes a square that opens exactly there; an end opens to the south, a bend to the south and the east. */
function closing(open: readonly boolean[]): { readonly part: Part; readonly turns: number } {
  const first = open.indexOf(true);
  const count = open.filter(Boolean).length;
  if (count === 1) return { part: 'ends', turns: first };
  // Turned to the right, south becomes west and east becomes south.
  const turns = [0, 1, 2, 3].find((turn) => open[turn] && open[(turn + 3) % 4]);
  if (count !== 2 || turns === undefined)
    throw new Error('[province] no dungeon square opens to these sides');
  return { part: 'bends', turns };
}
