/** More home and craft blocks, for variety. */

import type { TownBlock } from '../../../../src/assets/records';
import { FACTION } from '../../../../src/core/codes/factions';
import { GROUND } from '../../../../src/core/codes/ground';
import type { Land } from '../houses/designs';
import { BlockBuilder, type Turns } from './blockBuilder';
import { backYard, crossroads, HOMES, HOVELS, lanes, lineStreets, streetLamps } from './districts';

/** Houses on three sides of a park. */
function parkQuarter(land: Land): TownBlock {
  // The north-eastern quarter is kept free for the park: `lanes` gets no 3, `lineStreets` gets no
  // north-eastern fronts and there is no yard there.
  const block = crossroads(land, 'HOMES004.RMB');
  lanes(block, HOMES, [0, 1, 2]);
  lineStreets(block, {
    southWestNorthwards: ['brickHouse', 'townHouse', 'timberHouse', 'narrowHouse'],
    southWestEastwards: ['townHouse', 'timberHouse', 'brickHouse'],
    southEastNorthwards: ['townHouse', 'houseForSale', 'timberHouse', 'narrowHouse'],
    southEastWestwards: ['timberHouse', 'narrowHouse', 'townHouse'],
    northWestSouthwards: ['tavern', 'bookseller', 'townHouse'],
    northWestEastwards: ['narrowHouse', 'brickHouse', 'timberHouse'],
  });
  // The two strips cross at tile (12, 12). A tile is 6.4 wide, a sixteenth of the block's 102.4,
  // so the middle of that tile is at (80, 80), where the fountain stands.
  block.pave(GROUND.Stone, [12, 12], [9, 14]);
  block.pave(GROUND.Stone, [9, 14], [12, 12]);
  block.piece('fountain', 80, 80);
  block.flat('decor', 'fountainFigure', 80, 80, 1.9);
  // The benches stand in pairs 6 to either side of x = 80, with opposite yaws, so that each pair
  // mirrors itself across the fountain.
  for (const [x, z, yaw] of [
    [74, 76, 0.8],
    [86, 76, -0.8],
    [74, 85, 2.4],
    [86, 85, -2.4],
  ] as const) {
    block.piece('bench', x, z, yaw);
  }
  for (const [x, z] of [
    [60, 60],
    [66, 70],
    [61, 92],
    [70, 96],
    [91, 62],
    [95, 73],
    [92, 92],
    [68, 61],
  ] as const) {
    // The remainder varies the trees without a random draw: x = 60 gives 4, 66 gives 2 and 95
    // gives 7. Keep x a whole number, or the remainder is a fraction.
    block.plant('tree', x % 8, x, z);
  }
  block.grow('bush', 22, [59, 95], [58, 95]);
  block.grow('grass', 26, [59, 95], [58, 95]);
  // The paved strip covers x from 76.8 to 83.2, so lamps at 76.5 and 83.5 stand just beside it.
  for (const [x, z] of [
    [76.5, 72],
    [83.5, 88],
    [76.5, 92],
  ] as const) {
    block.lamp(x, z);
  }
  // `at` sets the place and the yaw, so the person is at the origin of that stage.
  block.at([72, 0, 79], 1.4, (stage) => stage.person('bardMan', [0, 0, 0], 0, FACTION.Bards));
  block.at([87.4, 0, 83], -1.6, (stage) => stage.person('girl', [0, 0, 0], 0, FACTION.Children));
  streetLamps(block);
  backYard(block, 15, 16, 1);
  backYard(block, 68, 16, 0);
  backYard(block, 15, 70, 3);
  return block.finish();
}

/** Smiths, joiners and warehouses. */
function craftQuarter(land: Land): TownBlock {
  const block = crossroads(land, 'HOMES005.RMB');
  lanes(block, HOVELS, [0, 1, 2, 3], ['south', 'west']);
  // Fronts are given for all four quarters here. The park and the old quarter each leave one out
  // for an open space.
  lineStreets(block, {
    southWestNorthwards: ['weaponSmith', 'warehouse', 'cottageShed'],
    southWestEastwards: ['logHouse', 'timberHouse', 'cottage'],
    southEastNorthwards: ['furnitureStore', 'armorer', 'logHouse'],
    southEastWestwards: ['cottageShed', 'logHouse', 'cottage'],
    northWestSouthwards: ['warehouse', 'alehouse', 'cottageShed'],
    northWestEastwards: ['timberHouse', 'cottage', 'logHouse'],
    northEastSouthwards: ['clothingStore', 'warehouse', 'timberHouse'],
    northEastWestwards: ['logHouse', 'cottageShed', 'cottage'],
  });
  streetLamps(block);
  // Each yard gets a different last number, so no two are asked for alike. The woodpile and anvil
  // are offset from the yard's own x and z and move with it: the first yard's woodpile is at (27,
  // 18).
  for (const [x, z, kind] of [
    [15, 16, 0],
    [68, 16, 2],
    [15, 70, 1],
    [68, 70, 3],
  ] as const) {
    backYard(block, x, z, kind);
    block.flat('decor', 'woodpile', x + 12, z + 2);
    block.flat('decor', 'anvil', x + 8, z + 4);
  }
  block.piece('cart', 56.9, 59.6);
  block.piece('cart', 24, 22, 2);
  block.piece('trough', 46.9, 58.6, Math.PI / 2);
  return block.finish();
}

/** Narrow houses around a small square with a well. */
function oldQuarter(land: Land): TownBlock {
  const block = crossroads(land, 'HOMES006.RMB');
  // 0 is left out because the south-western quarter holds the square. Its houses are placed by the
  // two `row` calls below instead of `lineStreets`.
  lanes(block, HOMES, [1, 2, 3], ['north']);
  // Tiles 2 to 6 cover 12.8 to 44.8 both ways. The well at (29, 29) is near the middle, and the
  // rows at 12.4 have their fronts just outside the paving.
  block.pave(GROUND.Cobbles, [2, 6], [2, 6]);
  lineStreets(block, {
    southEastNorthwards: ['narrowHouse', 'pawnShop', 'timberHouse', 'townHouse'],
    southEastWestwards: ['townHouse', 'narrowHouse', 'timberHouse'],
    northWestSouthwards: ['timberHouse', 'narrowHouse', 'alchemist', 'townHouse'],
    northWestEastwards: ['narrowHouse', 'townHouse', 'thievesDen'],
    northEastSouthwards: ['brickHouse', 'narrowHouse', 'townHouse', 'timberHouse'],
    northEastWestwards: ['timberHouse', 'brotherhoodDen', 'narrowHouse'],
  });
  block.row('east', 12.4, 13, 44, ['narrowHouse', 'timberHouse', 'townHouse']);
  block.row('north', 12.4, 3.4, 41, ['townHouse', 'narrowHouse', 'houseForSale']);
  block.piece('well', 29, 29);
  block.piece('bench', 24, 33, 2.6);
  block.piece('stallGreen', 36, 22, -0.6);
  // Uses the stall's place and yaw, so the seller stays 0.4 off its middle along the stall's own z
  // axis. Move both together.
  block.at([36, 0, 22], -0.6, (stage) => stage.person('farmerWoman', [0, 0, -0.4], 0, FACTION.Merchants));
  block.plant('tree', 2, 22, 21);
  block.flat('animal', 'cat', 30.6, 31);
  block.flat('animal', 'dog', 40, 36);
  block.lamp(20, 40);
  block.lamp(40, 20);
  streetLamps(block);
  backYard(block, 68, 16, 2);
  backYard(block, 15, 70, 0);
  backYard(block, 68, 70, 1);
  return block.finish();
}

/** A winding street between gardens, without lanes along the edge. Placed in all four rotations for variety. */
function crookedQuarter(land: Land, turns: Turns): TownBlock {
  // Everything below is drawn in unturned coordinates. `turns` selects the name and is handed to
  // the builder, so the four blocks share one street plan.
  const block = new BlockBuilder(land, CROOKED[turns], turns);
  // The street leaves the block on tiles 7 and 8 of each side. That is the middle pair of 0 to 15,
  // so the exits stay on the same tiles in every rotation and meet those of a neighbour.
  block.pave(GROUND.Cobbles, [0, 15], [7, 8]);
  block.pave(GROUND.Cobbles, [7, 8], [0, 5]);
  block.pave(GROUND.Cobbles, [7, 11], [4, 5]);
  block.pave(GROUND.Cobbles, [10, 11], [4, 12]);
  block.pave(GROUND.Cobbles, [7, 11], [11, 12]);
  block.pave(GROUND.Cobbles, [7, 8], [11, 15]);
  // Fills the tiles between the bend at 4 to 5 and the cross street at 7 to 8, which gives the
  // small square its ground.
  block.pave(GROUND.Cobbles, [7, 10], [6, 6]);

  // Each front line lies 2.2 inside the edge of its paving: 47 is 44.8 + 2.2, 55.4 is 57.6 - 2.2
  // and 74.6 is 76.8 - 2.2. When a strip of the street moves, its rows must move with it.
  block.row('east', 47, 0.5, 37, ['townHouse', 'narrowHouse', 'timberHouse']);
  block.row('north', 47, 0.5, 46.5, ['brickHouse', 'cottageShed', 'narrowHouse', 'timberHouse']);
  block.row('west', 55.4, 0.5, 27, ['timberHouse', 'townHouse']);
  block.row('north', 27.8, 65.5, 86, ['narrowHouse', 'townHouse']);
  block.row('west', 74.6, 29, 46, ['alehouse']);
  block.row('north', 47, 85.5, 102, ['cottageShed']);
  block.row('south', 55.4, 0.5, 46.5, ['townHouse', 'timberHouse', 'narrowHouse', 'pawnShop']);
  block.row('south', 55.4, 84.5, 102, ['narrowHouse', 'cottage']);
  block.row('west', 74.6, 56, 81, ['townHouse', 'narrowHouse']);
  block.row('south', 81, 57, 78, ['timberHouse', 'narrowHouse']);
  block.row('east', 47, 66, 101.5, ['narrowHouse', 'townHouse', 'timberHouse']);

  // A small square at the bend of the street.
  block.piece('well', 51.5, 41.5);
  block.plant('tree', 4, 61, 41);
  block.piece('bench', 57, 42, Math.PI);
  block.piece('noticeBoard', 62.6, 58.6, 0.6);
  for (const [x, z] of [
    [58.5, 60.5],
    [56, 66],
  ] as const) {
    block.plant('tree', 5, x, z);
  }
  for (const [x, z] of [
    [47.8, 24],
    [73.8, 50],
    [65, 40],
    [47.8, 74],
    [22, 47.8],
    [92, 54.6],
  ] as const) {
    block.lamp(x, z);
  }
  // The last number depends on `turns`, so the rotations differ in their yards and not only in
  // direction. It reaches 5 for the third yard of the last rotation.
  backYard(block, 8, 10, turns);
  backYard(block, 8, 72, turns + 1);
  backYard(block, 84, 72, turns + 2);
  // These plants fill the south-eastern corner, east of the houses that end at x = 86.
  block.grow('tree', 7, [88, 101], [3, 34]);
  block.grow('bush', 10, [66, 101], [2, 16]);
  return block.finish();
}

/**
 * The index is the number of turns. The names must also be listed among the home blocks in plan.ts
 * for a city to use them.
 */
const CROOKED = ['HOMES007.RMB', 'HOMES008.RMB', 'HOMES009.RMB', 'HOMES010.RMB'] as const;

/**
 * Seven blocks, HOMES004 to HOMES010, with the winding one built once for each rotation.
 */
export function buildQuarters(land: Land): TownBlock[] {
  const crooked = ([0, 1, 2, 3] as const).map((turns) => crookedQuarter(land, turns));
  return [parkQuarter(land), craftQuarter(land), oldQuarter(land), ...crooked];
}
