/** Lays out a dungeon from blocks. */

import { seededRandom } from '../../../../src/core/random';
import { individualsAt } from '../../../../src/quests/individuals';
import type { PlacePlan, PlaceRequest } from '../../parts';
import { blockName, type Part, PLANS } from './blocks';
import { FIRST_STEPS } from './firstSteps';
import { THEMES, WATER_LEVEL } from './themes';

/** The block with the theme's great room, and the one for a person of the story. */
const GREAT = 'GREAT';
const ABODE = 'ABODE';

type Cell = readonly [x: number, z: number];

/** Arrangements of the large blocks. The first block has the exit in its south. */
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

/** South, west, north, east: the order of clockwise rotation. */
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
    // These two are not picked at random.
    const pieces = Object.keys(plans[part]).filter((piece) => piece !== GREAT && piece !== ABODE);
    return pieces[Math.floor(random() * pieces.length)]!;
  };
  const great = SHAPES[Math.floor(random() * SHAPES.length)]!;
  const at = (cells: readonly Cell[], x: number, z: number): number =>
    cells.findIndex((cell) => cell[0] === x && cell[1] === z);
  const blocks = great.map(([x, z], index) => {
    const part = index === 0 ? 'starts' : index === great.length - 1 ? 'deeps' : 'middles';
    return { name: blockName(type, draw(part)), x, z, start: index === 0 };
  });
  // Every open side of a large block is closed by a smaller block.
  const edges = new Map<string, Cell>();
  great.forEach(([x, z], index) => {
    for (const [dx, dz] of SIDES) {
      if (index === 0 && dz === -1) continue;
      if (at(great, x + dx, z + dz) < 0) edges.set(`${x + dx},${z + dz}`, [x + dx, z + dz]);
    }
  });
  let standsGreat = false;
  let lastEnd = -1;
  for (const [x, z] of edges.values()) {
    const open = SIDES.map(([dx, dz]) => {
      const beside = at(great, x + dx, z + dz);
      // The first block is closed in the south, where the exit is.
      return beside > 0 || (beside === 0 && dz !== 1);
    });
    const { part, turns } = closing(open);
    const isGreat: boolean = part === 'ends' && !standsGreat && Math.abs(x) + Math.abs(z) === 1;
    standsGreat ||= isGreat;
    if (part === 'ends' && !isGreat) lastEnd = blocks.length;
    blocks.push({
      name: blockName(type, `${isGreat ? GREAT : draw(part)}${turns}`),
      x,
      z,
      start: false,
    });
  }
  // People of the story live behind the last marker.
  if (lastEnd >= 0 && individualsAt(request.seed, true).length > 0) {
    const [end] = blocks.splice(lastEnd, 1);
    const turns = end!.name.slice(0, -'.RDB'.length).at(-1);
    blocks.push({ ...end!, name: blockName(type, `${ABODE}${turns}`) });
  }
  return { blocks, waterLevel: THEMES[type].water ? WATER_LEVEL : null };
}

/**
 * The block and rotation that fit these open sides. Unrotated, an end opens to the south, a bend to the south and east.
 */
function closing(open: readonly boolean[]): { readonly part: Part; readonly turns: number } {
  const first = open.indexOf(true);
  const count = open.filter(Boolean).length;
  if (count === 1) return { part: 'ends', turns: first };
  // Rotated clockwise, south becomes west and east becomes south.
  const turns = [0, 1, 2, 3].find((turn) => open[turn] && open[(turn + 3) % 4]);
  if (count !== 2 || turns === undefined)
    throw new Error('[province] no dungeon square opens to these sides');
  return { part: 'bends', turns };
}
