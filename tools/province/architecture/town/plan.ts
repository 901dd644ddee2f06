/** Lays out a town or other place from blocks. */

import { CLIMATE, DUNGEON, LOCATION } from '../../../../src/core/codes/places';
import { pick, type RandomSource, seededRandom } from '../../../../src/core/random';
import type { PlacePlan, PlaceRequest, Side } from '../../parts';
import { blockName } from './blockBuilder';
import { DELVES, FIRST_DOOR } from './delves';
import { marketBlock, palaceBlock, TEMPLES, templeBlock } from './districts';

/**
 * Read twice: cities in these climates take MARKET01 in place of marketBlock's choice, and
 * planTown names the blocks of places here in the southern manner.
 */
const SOUTHERN: readonly number[] = [CLIMATE.Desert, CLIMATE.Badlands, CLIMATE.Steppe];

/**
 * Both numbers count from 0, and row 0 is the southern edge. A cell's place in the flat list of
 * names is row * size + column.
 */
type Cell = readonly [column: number, row: number];

/** Places that consist of a single block. */
const SINGLE: Partial<Record<number, string>> = {
  [LOCATION.Farm]: 'FARMS001.RMB',
  [LOCATION.ReligionTemple]: 'CHAPE001.RMB',
  [LOCATION.Tavern]: 'INNNS001.RMB',
  [LOCATION.WealthyHome]: 'ESTAT001.RMB',
  [LOCATION.ReligionCult]: 'CULTS001.RMB',
  [LOCATION.PoorHome]: 'HOVEL001.RMB',
  [LOCATION.Keep]: DELVES[DUNGEON.HumanStronghold],
  [LOCATION.Ruin]: DELVES[DUNGEON.RuinedCastle],
  [LOCATION.Graveyard]: DELVES[DUNGEON.Cemetery],
  [LOCATION.Coven]: DELVES[DUNGEON.Coven],
  [LOCATION.Labyrinth]: DELVES[DUNGEON.NaturalCave],
};

/** Cells of a square, ordered from the centre outwards. The seed decides between equal ones. */
function fromTheMiddle(cells: readonly Cell[], size: number, random: RandomSource): Cell[] {
  // For an even size this falls between cells: size 4 gives 1.5, so the four inner cells are
  // equally near.
  const middle = (size - 1) / 2;
  // The larger of the column and row distances counts, so cells form square rings one step apart.
  // The random part stays below 0.6, less than a step, so it shuffles a ring without mixing it
  // with the next.
  return cells
    .map((cell) => ({ cell, far: Math.max(...cell.map((at) => Math.abs(at - middle))) + random() * 0.6 }))
    .sort((a, b) => a.far - b.far)
    .map(({ cell }) => cell);
}

/**
 * Cells row by row from the south-west, leaving out `margin` cells on each side. Size 4 with
 * margin 1 gives (1,1), (2,1), (1,2) and (2,2).
 */
function square(size: number, margin = 0): Cell[] {
  const side = size - 2 * margin;
  return Array.from({ length: side * side }, (_, i) => [margin + (i % side), margin + Math.floor(i / side)]);
}

/** Blocks of every city, most important first. The rest are homes. */
function cityBlocks(request: PlaceRequest, random: RandomSource): string[] {
  const temple = templeBlock(Math.floor(random() * TEMPLES.length));
  // Compared with null, so that a dungeon type of 0 would still count as a dungeon.
  const seat = request.capital || request.dungeonType !== null;
  return [
    SOUTHERN.includes(request.climate) ? 'MARKET01.RMB' : marketBlock(request.climate),
    ...(seat ? [palaceBlock(request.seed, request.dungeonType !== null)] : []),
    temple,
    'GUILDS01.RMB',
    'SHOPS001.RMB',
  ];
}

/** Home blocks; repeated ones are more frequent. Capitals have richer ones. */
const QUARTERS = [
  'HOMES001',
  'HOMES002',
  'HOMES003',
  'HOMES004',
  'HOMES005',
  'HOMES006',
  'HOMES007',
  'HOMES008',
  'HOMES009',
  'HOMES010',
  'SHOPS001',
];
const COURTLY = [...QUARTERS, 'HOMES003', 'HOMES004'];

/** The wall, gate or corner block for a cell at the edge. Turns are counted clockwise from the southern side. */
function rimBlock([column, row]: Cell, size: number): string {
  // The index of the matching corner becomes the digit in the block's name, so the order below
  // must stay clockwise: south-west, north-west, north-east, south-east.
  const last = size - 1;
  const corner = [
    [0, 0],
    [0, last],
    [last, last],
    [last, 0],
  ].findIndex(([x, z]) => x === column && z === row);
  if (corner >= 0) return `CORNE0${corner}.RMB`;
  // Expects a cell at the edge. Corners have returned already, so a cell lies on one side only,
  // and whatever fails the first three tests counts as the eastern side.
  const turns = row === 0 ? 0 : column === 0 ? 1 : row === last ? 2 : 3;
  const along = turns % 2 === 0 ? column : row;
  return `${along === Math.floor(size / 2) ? 'GATES' : 'WALLS'}0${turns}.RMB`;
}

/** The middle of the side that faces the sea. A gate on the same side is placed beside it. */
function harbourAt(side: Side, size: number): [Cell, string] {
  const turns = (['south', 'west', 'north', 'east'] as const).indexOf(side);
  // One cell before the gate, which rimBlock puts at floor(size / 2). Size 5 gives 1 beside gate
  // 2, and size 4 also gives 1 beside gate 2.
  const along = Math.floor((size - 1) / 2) - (size % 2);
  const far = side === 'north' || side === 'east' ? size - 1 : 0;
  return [turns % 2 === 0 ? [along, far] : [far, along], `HARBO00${turns}.RMB`];
}

function city(request: PlaceRequest, random: RandomSource): string[] {
  const { size, walled } = request;
  const names = Array<string>(size * size).fill('');
  const put = ([column, row]: Cell, name: string): void => {
    names[row * size + column] = name;
  };
  const isFree = ([column, row]: Cell): boolean => names[row * size + column] === '';
  // A ring of walls takes one cell on each side, so a city of size 2 would have no cell left
  // inside. Below 3 the blocks reach the edge.
  const ring = walled && size >= 3;
  // The harbour goes first, because both loops below fill only free cells and so leave it in
  // place.
  if (request.waterSide) put(...harbourAt(request.waterSide, size));
  const needed = cityBlocks(request, random);
  const quarters = request.capital ? COURTLY : QUARTERS;
  let last = '';
  // Needed blocks are taken in order from the middle outwards. If cells run out, the last ones are
  // dropped: an unwalled seat of size 2 without a harbour has four cells for five blocks and goes
  // without SHOPS001 at the end.
  for (const cell of fromTheMiddle(square(size, ring ? 1 : 0), size, random).filter(isFree)) {
    const quarter = pick(
      random,
      quarters.filter((name) => name !== last),
    );
    // Must be tested before the shift below, which may empty the list. `last` then holds only
    // quarters that were really placed, and none follows itself in filling order.
    if (needed.length === 0) last = quarter;
    put(cell, needed.shift() ?? `${quarter}.RMB`);
  }
  if (ring) for (const cell of square(size).filter(isFree)) put(cell, rimBlock(cell, size));
  return names;
}

/**
 * The four needed blocks take the cells nearest the middle, and the others are houses or a green
 * with equal chance. A village of size 1 gets only VILLA001.
 */
function village({ size }: PlaceRequest, random: RandomSource): string[] {
  const names = Array<string>(size * size).fill('VILLA003.RMB');
  const cells = fromTheMiddle(square(size), size, random);
  const needed = ['VILLA001.RMB', 'VILLA002.RMB', 'VILLA003.RMB', 'VILLA004.RMB'];
  cells.forEach(([column, row], index) => {
    names[row * size + column] = needed[index] ?? (random() < 0.5 ? 'VILLA003.RMB' : 'GREEN001.RMB');
  });
  return names;
}

/**
 * All choices draw from one generator seeded by the request, so adding or moving a draw changes
 * what later draws give for the same seed.
 */
export function planTown(request: PlaceRequest): PlacePlan['exterior']['exteriorData'] {
  const random = seededRandom(request.seed);
  const { locationType, dungeonType, port, walled } = request;
  let blockNames: string[];
  let size = request.size;
  if (request.startingDungeon) blockNames = [FIRST_DOOR];
  else if (locationType === LOCATION.City) blockNames = city(request, random);
  else if (locationType === LOCATION.Hamlet || locationType === LOCATION.Village)
    blockNames = village(request, random);
  else {
    // One block is placed, so the returned width and height must be 1 whatever size was requested.
    // A dungeon's block wins over the one for the location type, and a green stands in when
    // neither table has an entry.
    size = 1;
    blockNames = [
      (dungeonType === null ? null : DELVES[dungeonType]) ?? SINGLE[locationType] ?? 'GREEN001.RMB',
    ];
  }
  const manner = SOUTHERN.includes(request.climate) ? 'southern' : 'northern';
  // These blocks keep their names in both manners. The test goes by name, so it also catches the
  // entries that SINGLE takes from DELVES.
  const shared = [FIRST_DOOR, ...Object.values(DELVES)];
  blockNames = blockNames.map((name) => (shared.includes(name) ? name : blockName(manner, name)));
  return { width: size, height: size, blockNames, port, walled };
}
