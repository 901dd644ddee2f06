/** Blocks of villages, farms and single houses. */

import type { TownBlock } from '../../../../src/assets/records';
import { FACTION } from '../../../../src/core/codes/factions';
import { GROUND } from '../../../../src/core/codes/ground';
import type { Land } from '../houses/designs';
import { BlockBuilder } from './blockBuilder';
import { graves } from './districts';

/**
 * A block is 16 tiles of 6.4 m along each side, so 16 × 6.4 = 102.4. Positions are metres from the
 * south-western corner, with x growing eastwards and z northwards.
 */
const END = 102.4;

/** A block with crossing dirt roads, or with one road. `namesake` is the block whose houses have the same names. */
function country(
  land: Land,
  name: string,
  roads: 'cross' | 'through' | 'path' | 'none',
  namesake = name,
): BlockBuilder {
  // Without a fifth argument a block is its own namesake; the two farms pass one, so that they
  // share house names.
  const block = new BlockBuilder(land, name, 0, GROUND.Grass, namesake);
  // Tile ranges include both ends. Tile 7 spans 44.8 to 51.2 m, so the village rows put their
  // fronts at 44.2 and 51.9, just clear of the track on either side.
  if (roads === 'cross' || roads === 'through') block.pave(GROUND.Track, [0, 15], [7, 7]);
  if (roads === 'cross') block.pave(GROUND.Track, [7, 7], [0, 15]);
  // The path starts at the southern edge and ends at z 51.2. The chapel, the den and the manor
  // that use it stand north of that point and face south.
  if (roads === 'path') block.pave(GROUND.Track, [7, 7], [0, 7]);
  return block;
}

/** Trees around the edge, fewer towards the centre. */
function wood(block: BlockBuilder, trees: number): void {
  // The southern and northern strips run the full width. The western and eastern ones keep to z 14
  // to 88, so that the corners are not planted twice. Each strip gets the full number: wood(block,
  // 7) asks for 4 × 7 = 28 trees and 4 × 9 = 36 bushes.
  for (const [x, z] of [
    [
      [1, END - 1],
      [1, 12],
    ],
    [
      [1, END - 1],
      [90, END - 1],
    ],
    [
      [1, 12],
      [14, 88],
    ],
    [
      [90, END - 1],
      [14, 88],
    ],
  ] as const) {
    block.grow('tree', trees, x, z);
    block.grow('bush', trees + 2, x, z);
  }
  // The grass reaches over the whole inside of the block, which the four strips leave open.
  block.grow('grass', 24, [8, END - 8], [8, END - 8]);
}

/** A ploughed field behind a fence. */
function field(block: BlockBuilder, x: readonly [number, number], z: readonly [number, number]): void {
  // The ranges x and z are whole tiles here, while fences and pieces need metres.
  block.pave(GROUND.Field, x, z);
  // The last tile is included, hence the + 1. Tiles [1, 5] by [1, 3] give x 6.4 to 38.4 and z 6.4
  // to 25.6, with the scarecrow in the middle at (22.4, 16).
  const [x0, x1, z0, z1] = [x[0] * 6.4, (x[1] + 1) * 6.4, z[0] * 6.4, (z[1] + 1) * 6.4];
  // The southern, northern and western sides are fenced; the eastern side at x1 stays open.
  block.fence('fence', [x0, z0], [x1, z0]);
  block.fence('fence', [x0, z1], [x1, z1]);
  block.fence('fence', [x0, z0], [x0, z1]);
  block.piece('scarecrow', (x0 + x1) / 2, (z0 + z1) / 2, 0.3);
}

/**
 * Three quarters hold house rows or yards along the crossing tracks. The north-eastern one is the
 * green, closed on its eastern side by a row at x 92 that faces west, towards the well.
 */
function villageGreen(land: Land): TownBlock {
  const block = country(land, 'VILLA001.RMB', 'cross');
  // A row takes the side it faces, the line of its fronts and its extent along that line. This one
  // ends at 45 and the next starts at 57, which keeps the crossing open.
  block.row('north', 44.2, 2, 45, ['alehouse', 'generalStore', 'cottage']);
  block.row('north', 44.2, 57, 100, ['weaponSmith', 'cottageForSale', 'logHouse']);
  block.row('south', 51.9, 2, 45, ['cottage', 'timberHouse', 'logHouse']);
  block.row('west', 92, 64, 98, ['timberHouse', 'cottageShed']);
  block.piece('well', 70, 68);
  block.piece('bench', 66, 66, 0.7);
  block.piece('trough', 62, 61, Math.PI / 2);
  block.plant('tree', 2, 76, 74);
  block.plant('tree', 6, 64, 80);
  block.grow('grass', 16, [60, 88], [60, 98]);
  block.piece('noticeBoard', 60, 59, 0.4);
  block.flat('decor', 'signpost', 58.6, 44.8);
  for (const [animal, x, z] of [
    ['hen', 67, 72],
    ['hen', 69, 73],
    ['goat', 80, 84],
    ['dog', 48, 60],
    ['pig', 20, 20],
  ] as const) {
    block.flat('animal', animal, x, z);
  }
  // The fields end at z 25.6, which leaves 18.6 m behind the fronts at 44.2 for the houses and
  // their yards.
  field(block, [1, 5], [1, 3]);
  field(block, [10, 14], [1, 3]);
  block.piece('haystack', 10, 88);
  block.piece('cart', 18, 84, 1.9);
  block.grow('tree', 6, [2, 40], [72, 100]);
  block.lamp(46, 57.4);
  block.lamp(56.6, 45.2);
  return block.finish();
}

/**
 * The chapel takes the north-eastern quarter, so the row along the north side of the track exists
 * only west of the crossing.
 */
function villageChapel(land: Land): TownBlock {
  const block = country(land, 'VILLA002.RMB', 'cross');
  block.house('templeMara', 76, 68, Math.PI);
  // These tiles span x 70.4 to 83.2 and lead to the chapel at x 76. The wall south of them is open
  // from 71 to 82 for the same reason.
  block.pave(GROUND.Stone, [11, 12], [9, 10]);
  graves(block, [88, 97], [66, 90]);
  block.fence('stoneWall', [58, 60], [71, 60]);
  block.fence('stoneWall', [82, 60], [100, 60]);
  block.row('north', 44.2, 2, 45, ['cottageShed', 'armorer', 'cottage']);
  block.row('north', 44.2, 57, 100, ['townHouse', 'alchemist', 'cottage']);
  block.row('south', 51.9, 2, 45, ['logHouse', 'houseForSale', 'timberHouse']);
  block.row('east', 44.2, 2, 33, ['cottage', 'logHouse', 'cottage']);
  field(block, [10, 15], [1, 3]);
  block.grow('tree', 8, [2, 40], [72, 100]);
  block.grow('tree', 4, [2, 30], [2, 30]);
  block.grow('bush', 12, [2, 40], [70, 100]);
  block.grow('grass', 18, [2, 42], [68, 100]);
  block.piece('haystack', 20, 18);
  block.flat('animal', 'cow', 74, 24);
  block.flat('animal', 'cow', 82, 20);
  block.flat('animal', 'cat', 48.2, 48);
  block.lamp(46, 57.4);
  block.lamp(56.6, 45.2);
  return block.finish();
}

/**
 * Houses and barns line the east-west track only, and a field lies behind each of the four rows.
 */
function villageFarms(land: Land): TownBlock {
  const block = country(land, 'VILLA003.RMB', 'cross');
  block.row('north', 44.2, 4, 44, ['cottageShed', 'barn']);
  block.row('north', 44.2, 60, 100, ['barn', 'logHouse', 'cottage']);
  block.row('south', 51.9, 4, 44, ['cottage', 'logHouse', 'cottageShed']);
  block.row('south', 51.9, 60, 100, ['cottage', 'barn']);
  field(block, [1, 6], [1, 3]);
  field(block, [9, 14], [1, 3]);
  field(block, [1, 6], [11, 14]);
  field(block, [9, 14], [12, 14]);
  for (const [animal, x, z] of [
    ['cow', 50, 78],
    ['horse', 88, 70],
    ['sheep', 20, 70],
    ['sheep', 23, 68],
    ['hen', 40, 60],
  ] as const) {
    block.flat('animal', animal, x, z);
  }
  block.piece('haystack', 56, 32);
  block.piece('cart', 57, 72, 0.3);
  block.piece('well', 58.6, 60);
  return block.finish();
}

/** A single farm, or one in a village, whose tracks cross in front of it. */
function farm(land: Land, name: string, roads: 'path' | 'cross'): TownBlock {
  // The namesake is fixed, so the farm in the village and the single one have houses with the same
  // names. For FARMS001.RMB itself it changes nothing.
  const block = country(land, name, roads, 'FARMS001.RMB');
  block.house('cottageShed', 38, 44, 0);
  block.house('barn', 66, 58, -Math.PI / 2);
  // The earth yard spans x 44.8 to 64 and z 51.2 to 64. It joins the path where that ends, and the
  // barn at x 66 faces west into it.
  block.pave(GROUND.Earth, [7, 9], [8, 9]);
  block.piece('well', 52, 62);
  field(block, [1, 6], [10, 14]);
  field(block, [9, 14], [11, 14]);
  field(block, [10, 14], [2, 5]);
  block.grow('tree', 8, [3, 40], [3, 38]);
  block.grow('bush', 10, [3, 44], [3, 40]);
  block.grow('grass', 20, [4, 98], [4, 62]);
  block.piece('haystack', 80, 54);
  block.piece('haystack', 84.5, 56);
  block.piece('cart', 59.5, 42, 0.4);
  block.piece('trough', 60, 62, 0.2);
  for (const [animal, x, z] of [
    ['cow', 74, 44],
    ['cow', 80, 46],
    ['horse', 62, 66],
    ['hen', 49, 56],
    ['hen', 51, 54],
    ['pig', 38, 56],
    ['dog', 47, 54],
  ] as const) {
    block.flat('animal', animal, x, z);
  }
  // The callback places things relative to the given spot and turn, so [0, 0, 0] is the spot
  // itself, at x 50 and z 57.
  block.at([50, 0, 57], 2, (stage) => stage.person('farmerMan', [0, 0, 0], 0, FACTION.None));
  return block.finish();
}

/**
 * The road goes straight through from west to east, up to z 51.2. The tavern at z 53.4 faces south
 * onto it, with the trough, bench and barrels along its front.
 */
function inn(land: Land): TownBlock {
  const block = country(land, 'INNNS001.RMB', 'through');
  block.house('tavern', 51.2, 53.4, Math.PI);
  block.house('barn', 72, 58, Math.PI);
  wood(block, 7);
  block.piece('trough', 62, 54.4);
  block.piece('cart', 37, 59, 1.2);
  block.piece('well', 40, 68);
  block.piece('bench', 46.5, 52.4, Math.PI);
  block.flat('animal', 'horse', 63, 56.4);
  block.flat('decor', 'signpost', 58, 43.6);
  block.flat('decor', 'barrel', 59, 52.8);
  block.flat('decor', 'barrel', 59.8, 52.6);
  block.lamp(43.6, 52.4);
  block.lamp(60, 44);
  return block.finish();
}

/**
 * A wall encloses x 24 to 78 and z 40 to 80, with graves on both sides of the temple. The cottage
 * at z 30 stands outside it.
 */
function chapel(land: Land): TownBlock {
  const block = country(land, 'CHAPE001.RMB', 'path');
  block.house('templeMara', 48, 54, Math.PI);
  graves(block, [28, 42], [46, 74]);
  graves(block, [62, 74], [46, 74]);
  // The southern wall is open from x 44 to 52, because the path comes through there at 44.8 to
  // 51.2. Moving one means moving the other.
  block.fence('stoneWall', [24, 40], [44, 40]);
  block.fence('stoneWall', [52, 40], [78, 40]);
  block.fence('stoneWall', [24, 40], [24, 80]);
  block.fence('stoneWall', [78, 40], [78, 80]);
  block.fence('stoneWall', [24, 80], [78, 80]);
  block.house('cottage', 70, 30, -Math.PI / 2);
  wood(block, 8);
  block.lamp(46, 50);
  return block.finish();
}

/**
 * The ring is centred on x 48, the middle of the path, and the den behind it faces south over the
 * ring.
 */
function cult(land: Land): TownBlock {
  const block = country(land, 'CULTS001.RMB', 'path');
  block.house('brotherhoodDen', 48, 70, Math.PI);
  for (let i = 0; i < 8; i++) {
    // Eight steps of 45 degrees on a radius of 12 m: i = 0 gives (48, 58), i = 2 gives (60, 46).
    // The angle is also the yaw, so each obelisk turns its front outwards.
    const angle = (i / 8) * 2 * Math.PI;
    block.piece('obelisk', 48 + Math.sin(angle) * 12, 46 + Math.cos(angle) * 12, angle);
  }
  block.at([48, 0, 46], 0, (stage) => stage.lamp('campfire', [0, 0, 0]));
  wood(block, 12);
  return block.finish();
}

function estate(land: Land): TownBlock {
  const block = country(land, 'ESTAT001.RMB', 'path');
  // Later paving replaces earlier paving, so the dirt path turns to cobbles from tile 4 on, at z
  // 25.6, just inside the wall at z 24.
  block.pave(GROUND.Cobbles, [7, 7], [4, 8]);
  block.house('manor', 48, 58, Math.PI);
  block.house('barn', 75, 66, -Math.PI / 2);
  block.fence('stoneWall', [18, 24], [44, 24]);
  block.fence('stoneWall', [52, 24], [86, 24]);
  block.fence('stoneWall', [18, 24], [18, 84]);
  block.fence('stoneWall', [86, 24], [86, 84]);
  block.fence('stoneWall', [18, 84], [86, 84]);
  // The forecourt widens to x 38.4 to 57.6 around the fountain.
  block.pave(GROUND.Cobbles, [6, 8], [5, 7]);
  block.piece('fountain', 48, 42);
  block.flat('decor', 'statueGoddess', 38, 46);
  block.flat('decor', 'statueGoddess', 64.4, 46);
  // Two rows of five trees, at z 28, 33, 38, 43 and 48. Both stand 2 m outside the forecourt: 38.4
  // - 2 = 36.4 and 57.6 + 2 = 59.6.
  for (let i = 0; i < 5; i++) {
    block.plant('tree', 1, 36.4, 28 + i * 5);
    block.plant('tree', 1, 59.6, 28 + i * 5);
  }
  block.grow('bush', 16, [20, 42], [28, 56]);
  block.grow('bush', 12, [62, 84], [28, 54]);
  block.grow('grass', 20, [20, 84], [26, 56]);
  wood(block, 5);
  block.piece('bench', 36, 40, Math.PI / 2);
  block.lamp(43, 55);
  block.lamp(53, 55);
  block.lamp(43.6, 23);
  return block.finish();
}

/**
 * The extra trees keep to x 14 to 40 and 64 to 88, so a clearing 24 m wide remains for the house
 * and its fire.
 */
function hovel(land: Land): TownBlock {
  const block = country(land, 'HOVEL001.RMB', 'none');
  block.house('logHouse', 50, 52, Math.PI);
  wood(block, 13);
  block.grow('tree', 10, [14, 40], [14, 88]);
  block.grow('tree', 8, [64, 88], [14, 88]);
  block.flat('decor', 'woodpile', 57, 52);
  block.flat('decor', 'bucket', 46, 50.4);
  block.flat('animal', 'goat', 60, 44);
  block.at([52, 0, 44], 0, (stage) => stage.lamp('campfire', [0, 0, 0]));
  return block.finish();
}

/**
 * Roads and plants without houses; wood with 5 asks for 20 trees around the edge.
 */
function openLand(land: Land): TownBlock {
  const block = country(land, 'GREEN001.RMB', 'cross');
  wood(block, 5);
  block.grow('rock', 6, [10, 90], [10, 90]);
  return block.finish();
}

/**
 * The farms are called separately because they need a name and a road plan besides the land. Each
 * function makes its own block and finishes it last, so the blocks do not depend on each other.
 */
export function buildCountryside(land: Land): TownBlock[] {
  return [
    ...[villageGreen, villageChapel, villageFarms, inn, chapel, cult, estate, hovel, openLand].map((build) =>
      build(land),
    ),
    farm(land, 'FARMS001.RMB', 'path'),
    farm(land, 'VILLA004.RMB', 'cross'),
  ];
}
