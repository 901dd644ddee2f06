/** Blocks at the edge of a walled city. Drawn with the open land in the south, then rotated. */

import type { TownBlock } from '../../../../src/assets/records';
import { FACTION } from '../../../../src/core/codes/factions';
import { GROUND } from '../../../../src/core/codes/ground';
import type { Land } from '../houses/designs';
import { BlockBuilder, type Turns } from './blockBuilder';
import { backYard, type Fronts, HOMES, NORTH_SIDE, SOUTH_SIDE } from './districts';
import { drawRampart, hangCityGate, type Rampart } from './ramparts';

/**
 * The middle of the wall, measured from the block's southern edge. The wall covers 26.4 to 29.6,
 * bastions reach out to 22.4 and the stairs reach in to 31.1, just short of the track that begins
 * at 32.
 */
const WALL_LINE = 28;
const END = 102.4;
const MIDDLE = 51.2;

/**
 * x, z and yaw place the wall's own origin in the block. Each name here belongs to one shape and
 * is used again for all four turns, so a wall with other measures needs another name.
 */
function rampart(block: BlockBuilder, name: string, wall: Rampart, x: number, z: number, yaw: number): void {
  block.at([x, 0, z], yaw, (stage) => {
    stage.model(
      stage.store.named(`rampart ${name}`, (b) => drawRampart(b, wall)),
      [0, 0, 0],
    );
    // Hung in the same stage as the wall, so the gate's x needs no conversion.
    if (wall.gate !== undefined) hangCityGate(stage, wall.gate);
  });
}

/** Houses between the lane along the wall and the block's northern edge. */
function quarter(
  block: BlockBuilder,
  rows: { readonly west: Fronts; readonly east: Fronts; readonly behind: Fronts },
): void {
  block.row('north', SOUTH_SIDE, 0.5, SOUTH_SIDE, rows.west);
  block.row('north', SOUTH_SIDE, NORTH_SIDE, END - 0.5, rows.east);
  block.row('south', NORTH_SIDE, 0.5, SOUTH_SIDE, rows.behind);
  // The eastern half repeats the western houses in reverse order. The copy matters because
  // `reverse` changes an array in place and the list belongs to the caller.
  block.row('south', NORTH_SIDE, NORTH_SIDE, END - 0.5, [...rows.behind].reverse());
  // The overlapping slices of HOMES start at different houses, so facing rows do not begin alike.
  block.row('east', SOUTH_SIDE, 67, END - 13, HOMES.slice(0, 2));
  block.row('west', NORTH_SIDE, 67, END - 13, HOMES.slice(1, 3));
  block.row('north', END - 3.2, 4, SOUTH_SIDE, HOMES.slice(0, 3));
  block.row('north', END - 3.2, NORTH_SIDE, END - 4, HOMES.slice(1, 4));
  backYard(block, 15, 67, 1);
  backYard(block, 68, 67, 2);
  for (const [x, z] of [
    [20, 47.6],
    [84, 47.6],
    [54.8, 78],
    [47.6, 92],
  ] as const) {
    block.lamp(x, z);
  }
}

/** Plants before the wall. `east` is where the trees east of the road begin. */
function outside(block: BlockBuilder, east: number): void {
  // The ranges stop at x = 44 and start again at 58 to keep clear of the road on tiles 7 and 8,
  // which is 44.8 to 57.6. None goes beyond z = 21, in front of the bastions.
  block.grow('tree', 7, [2, 42], [1, 17]);
  block.grow('tree', 6, [east, 100], [1, 17]);
  block.grow('bush', 10, [2, 44], [1, 21]);
  block.grow('grass', 16, [58, 100], [1, 21]);
  block.grow('rock', 3, [2, 44], [1, 20]);
}

function wallBlock(land: Land, turns: Turns): TownBlock {
  const block = new BlockBuilder(land, `WALLS0${turns}.RMB`, turns);
  block.pave(GROUND.Cobbles, [0, 15], [7, 8]);
  // Starts at the track along the wall, since there is no way through here. The gate's block
  // carries the street on to the outside.
  block.pave(GROUND.Cobbles, [7, 8], [5, 15]);
  block.pave(GROUND.Track, [0, 15], [5, 5]);
  block.pave(GROUND.Cobbles, [0, 15], [15, 15]);
  // Measured from the block's middle, so the wall fills the whole width and joins its neighbours.
  // The bastions are 51.2 apart, and two of these blocks side by side keep that distance across
  // their border.
  const wall = { from: -MIDDLE, to: MIDDLE, bastions: [-25.6, 25.6], stairs: 4 };
  rampart(block, 'side', wall, MIDDLE, WALL_LINE, 0);
  outside(block, 60);
  quarter(block, {
    west: ['timberHouse', 'townHouse', 'narrowHouse', 'brickHouse'],
    east: ['narrowHouse', 'alehouse', 'timberHouse'],
    behind: ['townHouse', 'cottageShed', 'timberHouse', 'narrowHouse'],
  });
  return block.finish();
}

function gateBlock(land: Land, turns: Turns): TownBlock {
  const block = new BlockBuilder(land, `GATES0${turns}.RMB`, turns);
  block.pave(GROUND.Cobbles, [0, 15], [7, 8]);
  block.pave(GROUND.Cobbles, [7, 8], [2, 15]);
  block.pave(GROUND.Track, [7, 8], [0, 1]);
  block.pave(GROUND.Track, [0, 15], [5, 5]);
  block.pave(GROUND.Cobbles, [0, 15], [15, 15]);
  // The stairs begin at 12, well east of the opening, which reaches only 2.4 from the middle.
  const wall = { from: -MIDDLE, to: MIDDLE, bastions: [-28, 28], gate: 0, stairs: 12 };
  rampart(block, 'gate', wall, MIDDLE, WALL_LINE, 0);
  // Beside the road stands a carriage.
  outside(block, 76);
  quarter(block, {
    west: ['tavern', 'generalStore', 'townHouse'],
    east: ['weaponSmith', 'armorer', 'timberHouse'],
    behind: ['brickHouse', 'furnitureStore', 'narrowHouse'],
  });
  // The guards stand behind the wall, 5 to either side of the road's middle at x = 51.2, level
  // with the gate's towers.
  block.at([46.2, 0, 32.4], 2.6, (stage) => stage.person('guardMan', [0, 0, 0], 0, FACTION.None));
  block.at([56.2, 0, 32.4], -2.6, (stage) => stage.person('guardWoman', [0, 0, 0], 0, FACTION.None));
  // Away from the wall, where the night watch stands.
  block.lamp(46.4, 18.4);
  block.lamp(56, 18.4);
  block.piece('noticeBoard', 45, 35, 0.8);
  block.flat('decor', 'signpost', 56.4, 12);
  // A carriage driver outside the gate.
  block.piece('cart', 65.5, 13, 1.4);
  block.flat('animal', 'horse', 69, 14.4);
  block.at([62, 0, 12], -1.2, (stage) => stage.person('farmerMan', [0, 0, 0], 0, FACTION.CarriageDrivers));
  return block.finish();
}

/** The open land is in the south and west. */
function cornerBlock(land: Land, turns: Turns): TownBlock {
  const block = new BlockBuilder(land, `CORNE0${turns}.RMB`, turns);
  // From the corner of the two walls to the block's edge, 74.4.
  const length = END - WALL_LINE;
  // The paving starts at tile 5 or later, because the tiles to the south and west of it are wall
  // or open land.
  block.pave(GROUND.Cobbles, [5, 15], [7, 8]);
  block.pave(GROUND.Cobbles, [7, 8], [5, 15]);
  block.pave(GROUND.Track, [5, 15], [5, 5]);
  block.pave(GROUND.Track, [5, 5], [5, 15]);
  block.pave(GROUND.Cobbles, [6, 15], [15, 15]);
  block.pave(GROUND.Cobbles, [15, 15], [6, 15]);
  rampart(
    block,
    'corner south',
    { from: 0, to: length, bastions: [37], stairs: 50 },
    WALL_LINE,
    WALL_LINE,
    0,
  );
  // The quarter turn lays the wall's x axis from north to south, so -length falls on the northern
  // edge and 0 on the corner. Its outer side then looks west. Counting from 0 to length would run
  // the wall south, out of the block.
  rampart(block, 'corner west', { from: -length, to: 0, bastions: [-37] }, WALL_LINE, WALL_LINE, Math.PI / 2);
  // Stands at the point where the two walls end, which is the origin of both.
  block.piece('cornerTower', WALL_LINE, WALL_LINE);
  // The first two ranges make an L outside the walls, one arm along the south and one along the
  // west.
  block.grow('tree', 9, [2, 98], [1, 16]);
  block.grow('tree', 6, [1, 17], [24, 98]);
  block.grow('bush', 14, [2, 100], [1, 21]);
  block.grow('grass', 12, [1, 20], [22, 100]);
  block.row('north', SOUTH_SIDE, NORTH_SIDE, END - 0.5, [
    'narrowHouse',
    'cottageShed',
    'timberHouse',
    'townHouse',
  ]);
  block.row('south', NORTH_SIDE, NORTH_SIDE, END - 4, ['townHouse', 'timberHouse', 'alehouse']);
  block.row('west', NORTH_SIDE, 67, 89, ['timberHouse', 'narrowHouse']);
  block.row('north', END - 3.2, NORTH_SIDE, END - 14, ['townHouse', 'narrowHouse']);
  block.row('east', END - 3.2, 67, END - 4, ['timberHouse', 'brickHouse', 'narrowHouse']);
  backYard(block, 67, 67, turns);
  block.lamp(54.8, 47.8);
  block.lamp(80, 54.8);
  return block.finish();
}

/**
 * Twelve blocks. The digit in each name is the number of turns, and rimBlock in plan.ts relies on
 * the same clockwise count: an unturned corner, open to the south and west, belongs in cell (0,
 * 0).
 */
export function buildRim(land: Land): TownBlock[] {
  return ([0, 1, 2, 3] as const).flatMap((turns) => [
    wallBlock(land, turns),
    gateBlock(land, turns),
    cornerBlock(land, turns),
  ]);
}
