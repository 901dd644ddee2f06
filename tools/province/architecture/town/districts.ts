/**
 * Blocks of towns and cities. Two streets cross in the centre of each block, so that they continue in its neighbours.
 */

import type { TownBlock } from '../../../../src/assets/records';
import { FACTION } from '../../../../src/core/codes/factions';
import { GROUND } from '../../../../src/core/codes/ground';
import { BUILT_MONUMENT } from '../../../../src/core/codes/models';
import { CLIMATE } from '../../../../src/core/codes/places';
import { TILE_METRES } from '../../../../src/core/units';
import type { DesignName, Land } from '../houses/designs';
import type { Decor, Person } from '../stage';
import { BlockBuilder, type Facing } from './blockBuilder';
import type { Scenery } from './scenery';

/** Lines of the house fronts on both sides of the two streets. */
export const SOUTH_SIDE = 47;
/**
 * The streets are paved on tiles 7 and 8, from 44.8 to 57.6. The fronts at 47 and 55.4 stand 2.2 m
 * inside the paving on both sides, which leaves a street 8.4 m wide, centred on 51.2. The same two
 * numbers serve as z for the east-west street and as x for the other.
 */
export const NORTH_SIDE = 55.4;
/**
 * The length of a block's side in metres: 16 tiles of 6.4.
 */
const END = 102.4;
/** House fronts are this far from the block's edge, which is the middle of a lane. */
const LANE = 3.2;

/** `namesake` is the block whose houses have the same names. */
export function crossroads(land: Land, name: string, namesake = name): BlockBuilder {
  // The caller gets an unfinished block. Later paving replaces these streets where it overlaps
  // them, as the yard of the temple quarter does.
  const block = new BlockBuilder(land, name, 0, GROUND.Grass, namesake);
  block.pave(GROUND.Cobbles, [7, 8], [0, 15]);
  block.pave(GROUND.Cobbles, [0, 15], [7, 8]);
  return block;
}

/** Tiles along each edge. */
const EDGES: Readonly<Record<Facing, readonly [x: readonly [number, number], z: readonly [number, number]]>> =
  {
    south: [
      [0, 15],
      [0, 0],
    ],
    north: [
      [0, 15],
      [15, 15],
    ],
    west: [
      [0, 0],
      [0, 15],
    ],
    east: [
      [15, 15],
      [0, 15],
    ],
  };

/**
 * Narrow lanes along the block's edges, each shared by two neighbours. Each corner has a house facing both lanes.
 * `gardens` replaces some lanes, so that towns do not look like a grid.
 */
export function lanes(
  block: BlockBuilder,
  names: readonly DesignName[],
  corners = [0, 1, 2, 3],
  gardens: readonly Facing[] = [],
): void {
  // Fronts on the northern and eastern lanes stand at 102.4 - 3.2 = 99.2. With the neighbour's
  // fronts at 3.2 from its own edge, the lane is 6.4 m wide between the houses.
  const last = END - LANE;
  // A garden removes both the paving and the houses that would face it, so the same test is used
  // in both loops.
  const hasLane = (side: Facing): boolean => !gardens.includes(side);
  for (const side of ['south', 'north', 'west', 'east'] as const) {
    const [x, z] = EDGES[side];
    if (hasLane(side)) block.pave(GROUND.Cobbles, x, z);
    else {
      // An edge is one tile deep and 16 long. The short direction becomes metres with a margin of
      // 0.8: tile 0 gives 0.8 to 5.6, tile 15 gives 96.8 to 101.6. The long direction becomes 6 to
      // 40, so the plants end before the crossing street at 44.8 and the other half of the edge
      // stays bare.
      const strip = (tiles: readonly [number, number]): readonly [number, number] =>
        tiles[0] === tiles[1] ? [tiles[0] * TILE_METRES + 0.8, tiles[0] * TILE_METRES + 5.6] : [6, 40];
      block.grow('tree', 3, strip(x), strip(z));
      block.grow('bush', 6, strip(x), strip(z));
    }
  }
  // The list is used in a circle, so any length but zero will do. An empty list is possible only
  // when no corner asks for a name, as with the rich quarter and the palace, which pass no
  // corners.
  const name = (index: number): DesignName => names[index % names.length]!;
  for (const corner of corners) {
    // Corners are numbered 0 south-west, 1 south-east, 2 north-west and 3 north-east: odd numbers
    // are east, numbers above 1 are north.
    const [east, north] = [corner % 2 === 1, corner > 1];
    const x = east ? ([68, END - 4] as const) : ([4, 34] as const);
    // This range starts 16 m from the edge, or ends as far from it, because the other row of the
    // corner has its houses there.
    const z = north ? ([68, 86] as const) : ([16, 34] as const);
    const [up, across] = [north ? 'north' : 'south', east ? 'east' : 'west'] as const;
    // Each corner starts at another place in the list, so that corners differ. With HOMES, corner
    // 3 takes entries 3 and 6, which is 1 after the wrap: a brick house and a timber house.
    if (hasLane(up)) block.row(up, north ? last : LANE, x[0], x[1], [name(corner), name(corner + 3)]);
    // The row on the other lane has one house. For corner 3 that is entry 8, which wraps to 3 in
    // HOMES.
    if (hasLane(across)) block.row(across, east ? last : LANE, z[0], z[1], [name(corner + 5)]);
  }
}

/**
 * The designs for one row of houses, as lineStreets and lanes pass them to row.
 */
export type Fronts = readonly DesignName[];

/** Houses along both streets: eight rows, each named by its corner of the block and its direction. */
interface Rows {
  /**
   * The first part of each name is the corner, the last part the direction that the fronts face.
   * This row stands in the south-western corner and faces north, onto the east-west street. A row
   * that is left out is not built.
   */
  readonly southWestNorthwards?: Fronts;
  readonly southWestEastwards?: Fronts;
  readonly southEastNorthwards?: Fronts;
  readonly southEastWestwards?: Fronts;
  readonly northWestSouthwards?: Fronts;
  readonly northWestEastwards?: Fronts;
  readonly northEastSouthwards?: Fronts;
  readonly northEastWestwards?: Fronts;
}

/** Rows along the crossing street end where the back yards of the other rows begin. */
export function lineStreets(block: BlockBuilder, rows: Rows): void {
  // Leaves out rows without names, so that a plan lists only what it needs and a corner can stay
  // free for a square or a temple.
  const put = (
    facing: 'north' | 'south' | 'east' | 'west',
    front: number,
    from: number,
    to: number,
    names?: Fronts,
  ): void => {
    if (names) block.row(facing, front, from, to, names);
  };
  // The rows that face north or south own the street corners: they reach up to the front line of
  // the crossing street, here x 47.
  put('north', SOUTH_SIDE, 0.5, SOUTH_SIDE, rows.southWestNorthwards);
  // This row faces the other street and stops at z 34.5. The 12.5 m up to the front line at 47 are
  // left for the depth of the corner house; north of the crossing the rows start at 68 for the
  // same reason.
  put('east', SOUTH_SIDE, 0.5, 34.5, rows.southWestEastwards);
  put('north', SOUTH_SIDE, NORTH_SIDE, END - 0.5, rows.southEastNorthwards);
  put('west', NORTH_SIDE, 0.5, 34.5, rows.southEastWestwards);
  put('south', NORTH_SIDE, 0.5, SOUTH_SIDE, rows.northWestSouthwards);
  put('east', SOUTH_SIDE, 68, END - 0.5, rows.northWestEastwards);
  put('south', NORTH_SIDE, NORTH_SIDE, END - 0.5, rows.northEastSouthwards);
  put('west', NORTH_SIDE, 68, END - 0.5, rows.northEastWestwards);
}

/** Trees, sheds and washing behind the houses of one corner. */
export function backYard(block: BlockBuilder, x: number, z: number, kind: number): void {
  // Here x and z are the lowest corner of the yard. The number of trees is 2 for an even kind and
  // 3 for an odd one.
  block.grow('tree', 2 + (kind % 2), [x, x + 18], [z, z + 16]);
  block.grow('bush', 4, [x, x + 20], [z, z + 18]);
  block.grow('grass', 6, [x, x + 20], [z, z + 18]);
  const things = ['woodpile', 'barrel', 'hayBale', 'wheelbarrow', 'crate', 'bucket'] as const;
  for (let i = 0; i < 3; i++) {
    // Steps of 2 through six things never repeat within three: kind 0 gives woodpile, hay bale and
    // crate, kind 1 gives barrel, wheelbarrow and bucket. They stand in a slanting line, from (x +
    // 4, z + 15) to (x + 14, z + 9).
    block.flat('decor', things[(kind + i * 2) % 6]!, x + 4 + i * 5, z + 15 - i * 3);
  }
  // The remainder keeps larger kinds valid: the poor quarter passes 4 and gets a hen again.
  block.flat('animal', (['hen', 'cat', 'dog', 'goat'] as const)[kind % 4]!, x + 10, z + 9);
}

/**
 * The lamps stand 0.6 m in front of the house lines, at 47.6 and 54.8, and change sides along each
 * street. Changing SOUTH_SIDE or NORTH_SIDE does not move them.
 */
export function streetLamps(block: BlockBuilder): void {
  for (const [x, z] of [
    [47.6, 20],
    [54.8, 34],
    [47.6, 70],
    [54.8, 86],
    [20.2, 47.6],
    [36, 54.8],
    [70, 47.6],
    [88, 54.8],
  ] as const) {
    block.lamp(x, z);
  }
}

/**
 * The order matters, because lanes picks from this list by position.
 */
export const HOMES: Fronts = ['townHouse', 'timberHouse', 'narrowHouse', 'brickHouse', 'cottageShed'];
export const HOVELS: Fronts = ['cottage', 'logHouse', 'cottageShed'];

/**
 * Gardens replace the southern and eastern lanes, so the south-eastern corner has no houses on
 * lanes at all, and the south-western and north-eastern ones have them on one lane each.
 */
function shopsStreet(land: Land): TownBlock {
  const block = crossroads(land, 'SHOPS001.RMB');
  lanes(block, HOMES, [0, 1, 2, 3], ['south', 'east']);
  lineStreets(block, {
    southWestNorthwards: ['generalStore', 'townHouse', 'alchemist', 'tavern'],
    southWestEastwards: ['narrowHouse', 'timberHouse', 'pawnShop'],
    southEastNorthwards: ['weaponSmith', 'brickHouse', 'clothingStore', 'narrowHouse'],
    southEastWestwards: ['timberHouse', 'cottageForSale', 'townHouse'],
    northWestSouthwards: ['bookseller', 'timberHouse', 'furnitureStore', 'townHouse'],
    northWestEastwards: ['brickHouse', 'narrowHouse', 'houseForSale'],
    northEastSouthwards: ['armorer', 'gemStore', 'townHouse', 'timberHouse'],
    northEastWestwards: ['townHouse', 'thievesDen', 'narrowHouse'],
  });
  streetLamps(block);
  // The four corners get the kinds 0 to 3, so no two yards have the same animal.
  backYard(block, 15, 16, 0);
  backYard(block, 68, 16, 1);
  backYard(block, 15, 70, 2);
  backYard(block, 68, 70, 3);
  block.piece('noticeBoard', 47.4, 47.8, Math.PI / 4);
  block.piece('cart', 55.2, 41.5);
  return block.finish();
}

type Goods = readonly (readonly [thing: Decor, x: number, z: number])[];

/** What carts, animals and rain leave on the paving. */
const ON_PAVING: readonly (readonly [name: Scenery, x: number, z: number, yaw: number])[] = [
  ['cartRuts', 52.6, 60.2, 0.1],
  ['cartRuts', 52.9, 63.5, 0.1],
  ['cartRuts', 56.4, 56.9, 1.32],
  ['cartRuts', 59.7, 57.7, 1.34],
  ['cartRuts', 63, 58.3, 1.42],
  ['strawLitter', 58.6, 62.4, 0.4],
  ['strawLitter', 65.6, 59.6, 1.9],
  ['strawLitter', 64.2, 68.4, 2.6],
  ['strawLitter', 70.6, 59.2, 0.9],
];

/** Goods on the square, wherever the stalls are. */
const GOODS: Goods = [
  ['crate', 58.4, 64.7],
  ['basket', 58.4, 60.2],
  ['sack', 58.4, 69.2],
  ['sack', 58.5, 72.9],
  ['barrel', 58.5, 78.4],
  ['urn', 60.2, 84.3],
  ['hayBale', 69.6, 58.6],
  ['basket', 74.4, 58.4],
  ['sack', 81.6, 58.5],
  ['crate', 88.3, 59],
  ['barrel', 89.1, 60.1],
];

/**
 * A plan for market: the houses are the same for each plan, and only the stalls and what belongs
 * to them differ. The three lists that take turns may be shorter than the stalls, but not empty.
 */
interface Market {
  /**
   * Two plans may share a name only if no land builds both, as with the woods and the bazaar.
   */
  readonly block: string;
  readonly stalls: readonly (readonly [x: number, z: number, yaw: number])[];
  /** These take turns along the stalls. */
  readonly awnings: readonly Scenery[];
  /**
   * A list with another length than the awnings and wares makes the combinations vary. In the
   * woods, with six keepers and five pairs of wares, the stall at index 5 has the last keeper but
   * the first wares again.
   */
  readonly keepers: readonly Person[];
  /**
   * Left and right are as seen in the stall's own frame, where left has the negative x.
   */
  readonly wares: readonly (readonly [left: Decor, right: Decor])[];
  /** What hangs or lies beside the stalls. */
  readonly racks: readonly (readonly [name: Scenery, x: number, z: number, yaw: number])[];
}

/**
 * Yaw in radians: 0 faces north, a quarter turn east, a half turn south. Small amounts added to
 * these keep the stalls from standing in a perfect line.
 */
const EAST = Math.PI / 2;
const WEST = -EAST;
const SOUTH = Math.PI;

/** Each land trades in its own way: around the monument, along the street, or in a narrow lane. */
const MARKETS = {
  woods: {
    block: 'MARKET01.RMB',
    stalls: [
      [61, 62, 0.2],
      [61, 71, 0.1],
      [61, 80, -0.1],
      [72, 61, EAST],
      [84, 61, EAST],
      [78, 60.6, EAST],
      [61.2, 66.6, 0.15],
    ],
    awnings: ['stallRed', 'stallGreen', 'stallBlue', 'stallGreen', 'stallRed', 'stallBlue', 'stallGreen'],
    keepers: ['shopkeeperWoman', 'farmerMan', 'shopkeeperMan', 'farmerWoman', 'sailorMan', 'oldWoman'],
    wares: [
      ['bread', 'cheese'],
      ['basket', 'sack'],
      ['urn', 'jug'],
      ['basket', 'hangingHerbs'],
      ['bottles', 'goblet'],
    ],
    racks: [],
  },
  cold: {
    block: 'MARKET02.RMB',
    stalls: [
      [60.4, 62.4, SOUTH],
      [65, 62.2, SOUTH - 0.06],
      [70.6, 62.4, SOUTH],
      [76.6, 62.2, SOUTH + 0.08],
      [82.4, 62.4, SOUTH],
      [60.6, 70, EAST],
      [60.6, 76, EAST + 0.1],
    ],
    awnings: ['stallHide', 'stallBlue', 'stallHide'],
    keepers: ['fighterMan', 'farmerWoman', 'shopkeeperMan', 'oldMan', 'shopkeeperWoman'],
    wares: [
      ['hangingMeat', 'cheese'],
      ['jug', 'bread'],
      ['basket', 'hangingHerbs'],
      ['hangingMeat', 'bottles'],
    ],
    racks: [
      ['furRack', 73.6, 61.6, SOUTH],
      ['furRack', 79.5, 61.6, SOUTH],
      ['furRack', 60.2, 73.1, EAST],
    ],
  },
  wet: {
    block: 'MARKET03.RMB',
    stalls: [
      [63, 61.4, SOUTH + 0.5],
      [60.8, 67.4, EAST + 0.2],
      [60.6, 73.4, EAST - 0.15],
      [61.6, 79.6, EAST - 0.4],
      [72, 61, SOUTH],
      [80, 60.6, SOUTH - 0.2],
    ],
    awnings: ['stallSail', 'stallGreen', 'stallSail'],
    keepers: ['sailorWoman', 'farmerMan', 'alchemistWoman', 'sailorMan', 'farmerWoman'],
    wares: [
      ['bucket', 'basket'],
      ['pottedPlant', 'hangingHerbs'],
      ['urn', 'bottles'],
      ['basket', 'bucket'],
    ],
    racks: [
      ['fishRack', 67.8, 60.4, SOUTH],
      ['fishRack', 76, 60.8, SOUTH],
    ],
  },
  /** For southern towns: two rows that face each other across a lane. */
  bazaar: {
    block: 'MARKET01.RMB',
    stalls: [
      [60.4, 60.8, EAST],
      [60.4, 65.2, EAST],
      [60.4, 69.6, EAST],
      [60.4, 74, EAST],
      [66.6, 61.8, WEST],
      [66.6, 70.4, WEST],
      [66.6, 75.2, WEST],
    ],
    awnings: ['stallWhite', 'stallRed', 'stallWhite', 'stallBlue'],
    keepers: ['shopkeeperMan', 'alchemistWoman', 'farmerMan', 'dancerWoman', 'bankerMan', 'shopkeeperWoman'],
    wares: [
      ['urn', 'jug'],
      ['basket', 'sack'],
      ['goblet', 'bottles'],
      ['sack', 'basket'],
    ],
    racks: [
      ['carpetRack', 72, 60.8, SOUTH],
      ['carpetRack', 76.4, 60.8, SOUTH],
      ['carpetRack', 60, 78.4, EAST],
    ],
  },
} as const satisfies Readonly<Record<string, Market>>;

/**
 * Typed as plain numbers so that includes accepts any climate code.
 */
const WET: readonly number[] = [CLIMATE.Sea, CLIMATE.Jungle, CLIMATE.Marsh];
const COLD: readonly number[] = [CLIMATE.Mountains, CLIMATE.Highlands, CLIMATE.Moor];

/** The market block for a northern town. Southern towns have only the first one. */
export function marketBlock(climate: number): string {
  // Wet is tested first, then cold; each other climate gets the woods. Jungle gives MARKET03.RMB
  // and Moor gives MARKET02.RMB.
  return MARKETS[WET.includes(climate) ? 'wet' : COLD.includes(climate) ? 'cold' : 'woods'].block;
}

/**
 * The square is built from the outside inwards: streets and houses first, then the hall and the
 * monument, then the stalls from the plan, then goods and animals that are the same in each
 * market.
 */
function market(land: Land, plan: Market): TownBlock {
  // All markets have the same houses, with the same names.
  const block = crossroads(land, plan.block, MARKETS.woods.block);
  // Corner 3 is left out because the square lies there; the lanes along its edges are still paved.
  lanes(block, HOMES, [0, 1, 2]);
  // The market square is in the north-eastern corner, open to both streets.
  block.pave(GROUND.Cobbles, [9, 14], [9, 14]);
  // The two north-eastern rows are left out, since they would close the square towards the
  // streets.
  lineStreets(block, {
    southWestNorthwards: ['tavern', 'generalStore', 'manorForSale'],
    southWestEastwards: ['townHouse', 'narrowHouse', 'timberHouse'],
    southEastNorthwards: ['bank', 'alchemist', 'clothingStore', 'narrowHouse'],
    southEastWestwards: ['gemStore', 'townHouse', 'timberHouse'],
    northWestSouthwards: ['weaponSmith', 'bookseller', 'townHouse'],
    northWestEastwards: ['pawnShop', 'narrowHouse', 'timberHouse'],
  });
  // The hall faces south over the square, and the row after it closes the eastern side with fronts
  // at x 92.
  block.house('townHall', 78, 88, Math.PI);
  block.row('west', 92, 60, 88, ['furnitureStore', 'townHouse']);
  // The monument stands at (74, 72), and the ring of slabs has to share that centre.
  block.at([74, 0, 72], 0, (stage) => stage.model(BUILT_MONUMENT, [0, 0, 0]));
  block.piece('slabRing', 74, 72);
  for (const [name, x, z, yaw] of ON_PAVING) block.piece(name, x, z, yaw);
  plan.stalls.forEach(([x, z, yaw], index) => {
    const { awnings, keepers, wares } = plan;
    // The remainder lets a short list go round: with three awnings in the cold plan, the stall at
    // index 3 has the first one again.
    block.piece(awnings[index % awnings.length]!, x, z, yaw);
    // Goods and keeper are placed in the frame of the stall and so turn with it. The goods lie
    // 0.86 m up and 0.5 m to the front, the keeper stands 0.4 m behind the middle.
    block.at([x, 0, z], yaw, (stage) => {
      const [left, right] = wares[index % wares.length]!;
      stage.flat('decor', left, [-0.8, 0.86, 0.5]);
      stage.flat('decor', right, [0.7, 0.86, 0.5]);
      stage.person(keepers[index % keepers.length]!, [0, 0, -0.4], 0, FACTION.Merchants);
    });
  });
  for (const [name, x, z, yaw] of plan.racks) block.piece(name, x, z, yaw);
  for (const [x, z, yaw] of [
    [78, 68, -0.9],
    [70, 76, 2.2],
    [78, 76, -2.4],
  ] as const) {
    block.piece('bench', x, z, yaw);
  }
  for (const [x, z] of [
    [67, 66],
    [86, 66],
    [66, 84],
    [88, 84],
  ] as const) {
    block.lamp(x, z);
  }
  for (const [x, z] of [
    [89.5, 64],
    [67, 86.5],
    [89, 87],
  ] as const) {
    block.plant('tree', 3, x, z);
  }
  block.piece('noticeBoard', 68.6, 85.6, Math.PI);
  // Goods, carts and a trough for animals.
  for (const [thing, x, z] of GOODS) block.flat('decor', thing, x, z);
  block.piece('cart', 66.4, 57.6, 1.3);
  block.piece('trough', 88.6, 72, Math.PI / 2);
  block.flat('animal', 'goat', 87.4, 70.4);
  block.flat('animal', 'hen', 65, 81.4);
  block.flat('animal', 'hen', 58.2, 62.6);
  block.flat('animal', 'hen', 57.6, 61.6);
  block.flat('animal', 'dog', 61.6, 58.9);
  // Three yards only: a fourth would lie on the square.
  backYard(block, 15, 16, 1);
  backYard(block, 68, 16, 2);
  backYard(block, 15, 70, 0);
  streetLamps(block);
  return block.finish();
}

/**
 * Gardens replace the western and northern lanes, so the north-western corner has no houses on
 * lanes.
 */
function guilds(land: Land): TownBlock {
  const block = crossroads(land, 'GUILDS01.RMB');
  lanes(block, HOMES, [0, 1, 2, 3], ['west', 'north']);
  lineStreets(block, {
    southWestNorthwards: ['magesGuild', 'library', 'townHouse'],
    southWestEastwards: ['brickHouse', 'timberHouse'],
    southEastNorthwards: ['fightersGuild', 'weaponSmith', 'armorer'],
    southEastWestwards: ['alehouse', 'narrowHouse'],
    northWestSouthwards: ['manor', 'bookseller', 'alchemist'],
    northWestEastwards: ['brickHouse', 'gemStore', 'townHouse'],
    northEastSouthwards: ['tavern', 'brickHouse', 'timberHouse', 'narrowHouse'],
    northEastWestwards: ['townHouse', 'brotherhoodDen', 'timberHouse'],
  });
  streetLamps(block);
  backYard(block, 15, 16, 3);
  backYard(block, 68, 16, 0);
  backYard(block, 15, 70, 1);
  backYard(block, 68, 70, 2);
  // The centre of the crossing is 102.4 / 2 = 51.2; plinth and statue have to share it.
  block.piece('plinth', 51.2, 51.2);
  block.flat('decor', 'statueKnight', 51.2, 51.2, 1.3);
  return block.finish();
}

/** One temple quarter for each god. */
export const TEMPLES = [
  'temple',
  'templeAkatosh',
  'templeDibella',
  'templeJulianos',
  'templeStendarr',
  'templeZen',
  'templeVidevuru',
] as const satisfies Fronts;

/**
 * Index 0 gives TEMPLE01.RMB. The zero is fixed, so the number keeps two digits only up to index
 * 8; TEMPLES ends at 6.
 */
export function templeBlock(index: number): string {
  return `TEMPLE0${index + 1}.RMB`;
}

/**
 * The index chooses both the name of the block and the temple, so the order of TEMPLES decides
 * which god has which block.
 */
function templeQuarter(land: Land, index: number): TownBlock {
  const block = crossroads(land, templeBlock(index));
  lanes(block, HOMES, [0, 1, 2]);
  lineStreets(block, {
    southWestNorthwards: ['townHouse', 'timberHouse', 'brickHouse', 'narrowHouse'],
    southWestEastwards: ['cottageShed', 'narrowHouse', 'timberHouse'],
    southEastNorthwards: ['alchemist', 'townHouse', 'houseForSale', 'narrowHouse'],
    southEastWestwards: ['timberHouse', 'townHouse', 'alehouse'],
    northWestSouthwards: ['brickHouse', 'townHouse', 'timberHouse', 'narrowHouse'],
    northWestEastwards: ['townHouse', 'narrowHouse', 'brickHouse'],
  });
  // The temple faces down the street, over its own yard, which also covers the lanes at this corner.
  block.pave(GROUND.Grass, [9, 15], [9, 15]);
  // The path spans x 70.4 to 83.2, centred on the temple at 76.8. The gap in the southern wall,
  // from 72 to 81.6, has the same centre.
  block.pave(GROUND.Stone, [11, 12], [9, 11]);
  block.house(TEMPLES[index]!, 76.8, 71, Math.PI);
  graves(block, [60, 66], [62, 92]);
  graves(block, [88, 98], [62, 90]);
  // Walls stand on the southern, western and eastern sides; the north is open.
  block.fence('stoneWall', [57, 57], [72, 57]);
  block.fence('stoneWall', [81.6, 57], [100.5, 57]);
  block.fence('stoneWall', [57, 57], [57, 101]);
  block.fence('stoneWall', [100.5, 57], [100.5, 101]);
  for (const [x, z] of [
    [70.5, 62],
    [83, 62],
    [69, 96],
    [96, 96],
  ] as const) {
    block.plant('tree', 5, x, z);
  }
  // One lamp on each side of the gap, 0.6 m in from the ends of the wall.
  block.lamp(72.6, 57.8);
  block.lamp(81, 57.8);
  streetLamps(block);
  backYard(block, 15, 16, 2);
  backYard(block, 68, 16, 3);
  backYard(block, 15, 70, 1);
  return block.finish();
}

/** Rows of graves with some variation. */
export function graves(
  block: BlockBuilder,
  x: readonly [number, number],
  z: readonly [number, number],
): void {
  // Counts places, not graves, and runs on from row to row. With four columns, the first gap is
  // the first place of the second row, so the gaps shift instead of forming a line.
  let index = 0;
  // Rows are 3.4 m apart and columns 2.6 m, and both ends of a range may hold a grave. The range
  // [88, 97] gives columns at 88, 90.6, 93.2 and 95.8.
  for (let row = z[0]; row <= z[1]; row += 3.4) {
    for (let column = x[0]; column <= x[1]; column += 2.6) {
      index++;
      // Each fifth place stays empty. This test comes first, so place 35 is a gap although it is
      // also a multiple of 7.
      if (index % 5 === 0) continue;
      // The yaw is -0.1, 0 or 0.1: place 7 gives 0, place 14 gives 0.1 and place 21 gives -0.1.
      if (index % 7 === 0) block.piece('tomb', column, row, 0.1 * (index % 3) - 0.1);
      else
        block.flat('decor', index % 3 === 0 ? 'graveCross' : 'gravestone', column + (index % 2) * 0.2, row);
    }
  }
  block.grow('grass', 8, x, z);
}

/**
 * The position in the list of yards is also their kind, 0 to 3. The well stands in the
 * south-western yard.
 */
function homes(land: Land): TownBlock {
  const block = crossroads(land, 'HOMES001.RMB');
  lanes(block, HOMES, [0, 1, 2, 3], ['north', 'west']);
  lineStreets(block, {
    southWestNorthwards: ['townHouse', 'narrowHouse', 'timberHouse', 'townHouse'],
    southWestEastwards: ['timberHouse', 'townHouse', 'narrowHouse'],
    southEastNorthwards: ['timberHouse', 'townHouse', 'brickHouse', 'narrowHouse'],
    southEastWestwards: ['narrowHouse', 'houseForSale', 'timberHouse'],
    northWestSouthwards: ['narrowHouse', 'timberHouse', 'townHouse', 'brickHouse'],
    northWestEastwards: ['townHouse', 'timberHouse', 'narrowHouse'],
    northEastSouthwards: ['townHouse', 'alehouse', 'narrowHouse', 'timberHouse'],
    northEastWestwards: ['timberHouse', 'townHouse', 'thievesDen'],
  });
  streetLamps(block);
  [
    [15, 16],
    [68, 16],
    [15, 70],
    [68, 70],
  ].forEach(([x, z], index) => {
    backYard(block, x!, z!, index);
  });
  block.piece('well', 24, 24);
  block.piece('trough', 55.4, 43.6, Math.PI / 2);
  return block.finish();
}

/**
 * Like homes, but with the poorer list for the lanes, only the eastern lane replaced by a garden,
 * and three lamps instead of the eight of streetLamps.
 */
function poorQuarter(land: Land): TownBlock {
  const block = crossroads(land, 'HOMES002.RMB');
  lanes(block, HOVELS, [0, 1, 2, 3], ['east']);
  lineStreets(block, {
    southWestNorthwards: ['logHouse', 'cottage', 'alehouse', 'cottage'],
    southWestEastwards: ['cottageShed', 'logHouse', 'cottage'],
    southEastNorthwards: ['cottage', 'pawnShop', 'logHouse', 'cottageShed'],
    southEastWestwards: ['logHouse', 'cottage', 'cottage'],
    northWestSouthwards: ['cottageShed', 'logHouse', 'narrowHouse', 'cottage'],
    northWestEastwards: ['thievesDen', 'cottage', 'logHouse'],
    northEastSouthwards: ['cottage', 'logHouse', 'cottageShed', 'cottage'],
    northEastWestwards: ['cottage', 'cottageShed', 'logHouse'],
  });
  block.lamp(47.6, 47.6);
  block.lamp(54.8, 70);
  block.lamp(36, 54.8);
  [
    [15, 16],
    [68, 16],
    [15, 70],
    [68, 70],
  ].forEach(([x, z], index) => {
    // Kinds 1 to 4 give each corner other things than the same corner in homes.
    backYard(block, x!, z!, index + 1);
  });
  block.piece('well', 74.5, 27);
  // A yaw of -2.4 faces south-west, from the corner towards the middle of the crossing.
  block.at([56, 0, 57.5], -2.4, (stage) => stage.person('beggarMan', [0, 0, 0], 0, FACTION.None));
  return block.finish();
}

function richQuarter(land: Land): TownBlock {
  const block = crossroads(land, 'HOMES003.RMB');
  // No corners are asked for, so the empty list of names is never read. With gardens on four
  // sides, no lane is paved.
  lanes(block, [], [], ['south', 'north', 'east', 'west']);
  // Houses face only the east-west street. Along the other street the garden walls take their
  // place.
  lineStreets(block, {
    southWestNorthwards: ['manor', 'brickHouse', 'gemStore'],
    southEastNorthwards: ['brickHouse', 'manor', 'brickHouse'],
    northWestSouthwards: ['brickHouse', 'manor', 'clothingStore'],
    northEastSouthwards: ['manor', 'brickHouse', 'brickHouse'],
  });
  // Gardens behind hedges and walls.
  for (const [x, z] of [
    [4, 4],
    [60, 4],
    [4, 72],
    [60, 72],
  ] as const) {
    block.grow('tree', 6, [x + 2, x + 36], [z + 2, z + 24]);
    block.grow('bush', 12, [x, x + 38], [z, z + 26]);
    block.grow('grass', 10, [x, x + 38], [z, z + 26]);
    block.piece('bench', x + 18, z + 12, 0.6);
    block.flat('decor', 'statueGoddess', x + 20, z + 15);
    // The walls stand 1.2 m behind the lines that house fronts would have: 47 - 1.2 = 45.8 and
    // 55.4 + 1.2 = 56.6.
    const street = x < 50 ? 45.8 : 56.6;
    block.fence('stoneWall', [street, z], [street, z + 30]);
  }
  streetLamps(block);
  return block.finish();
}

/** Palaces with a named court, by the number of their town. */
const COURTS: ReadonlyMap<number, DesignName> = new Map([
  [0xc36a, 'palaceOfCorvelline'],
  [0xc36c, 'palaceOfWayrest'],
  [0xc370, 'palaceOfSentinel'],
  [0xc35e, 'palaceOfVidadadi'],
]);

/** The palace block for a town. `dungeon` is set if there is a dungeon below. */
export function palaceBlock(town: number, dungeon: boolean): string {
  // The position in COURTS becomes part of the name, so a new town belongs at the end; a change of
  // order would rename blocks.
  const court = [...COURTS.keys()].indexOf(town);
  // A town without a named court gives -1 here and gets PALACE01.RMB, or PALACE02.RMB with a
  // dungeon. Named courts start at 3: 0xc36a gives PALACE03.RMB and 0xc35e PALACE06.RMB, whatever
  // the value of dungeon.
  return `PALACE0${court < 0 ? 1 + Number(dungeon) : court + 3}.RMB`;
}

/**
 * The northern half belongs to the palace and its gardens, so houses stand only south of the
 * crossing.
 */
function palaceQuarter(land: Land, name: string, dungeon: boolean, palace: DesignName = 'palace'): TownBlock {
  const block = crossroads(land, name);
  // The lanes are paved on four sides, but no corner gets houses on them.
  lanes(block, [], []);
  lineStreets(block, {
    southWestNorthwards: ['manor', 'brickHouse', 'bookseller'],
    southWestEastwards: ['townHouse', 'knightsHall'],
    southEastNorthwards: ['bank', 'manor', 'brickHouse'],
    southEastWestwards: ['townHouse', 'brickHouse'],
  });
  // The palace faces down the middle street, which ends in its forecourt.
  block.pave(GROUND.Cobbles, [5, 10], [9, 10]);
  // Grass replaces the last tile of the middle street and the lane there, at z 96 to 102.4, behind
  // the palace.
  block.pave(GROUND.Grass, [7, 8], [15, 15]);
  block.house(palace, 51.2, 69, Math.PI);
  // Lamps and statues stand 17.2 m to each side of the middle at 51.2; the guards stand 4.2 m from
  // it.
  for (const x of [34, 68.4]) {
    block.lamp(x, 62);
    block.flat('decor', 'statueKnight', x, 66);
  }
  block.at([47, 0, 67], Math.PI, (stage) => stage.person('guardMan', [0, 0, 0], 0, FACTION.None));
  block.at([55.4, 0, 67], Math.PI, (stage) => stage.person('guardWoman', [0, 0, 0], 0, FACTION.None));
  for (const [x, z] of [
    [4, 58],
    [74, 58],
  ] as const) {
    block.grow('tree', 9, [x, x + 24], [z, z + 40]);
    block.grow('bush', 14, [x, x + 26], [z, z + 42]);
    block.grow('grass', 10, [x, x + 26], [z, z + 42]);
    block.piece('fountain', x + 12, z + 16);
    block.piece('bench', x + 12, z + 21, Math.PI);
  }
  // The second entrance stands in the north-western garden and exists only in blocks for towns
  // with a dungeon.
  if (dungeon) block.way('castleGate', 20, 92, Math.PI);
  streetLamps(block);
  return block.finish();
}

/**
 * The bazaar takes the place of the woods market under the same block name, so a land never gets
 * both. This matches marketBlock, whose three names are meant for the other lands.
 */
function marketsOf({ manner }: Land): readonly Market[] {
  return manner === 'southern' ? [MARKETS.bazaar] : [MARKETS.woods, MARKETS.cold, MARKETS.wet];
}

/**
 * Collects the finished blocks for one land; each is built on its own.
 */
export function buildDistricts(land: Land): TownBlock[] {
  return [
    ...marketsOf(land).map((plan) => market(land, plan)),
    shopsStreet(land),
    guilds(land),
    ...TEMPLES.map((_, index) => templeQuarter(land, index)),
    homes(land),
    poorQuarter(land),
    richQuarter(land),
    ...[false, true].map((dungeon) => palaceQuarter(land, palaceBlock(0, dungeon), dungeon)),
    ...[...COURTS].map(([town, palace]) => palaceQuarter(land, palaceBlock(town, true), true, palace)),
  ];
}
