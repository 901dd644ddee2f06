/** Blocks above dungeons: caves, mines, ruins, keeps, crypts. */

import type { TownBlock } from '../../../../src/assets/records';
import { FACTION } from '../../../../src/core/codes/factions';
import { GROUND } from '../../../../src/core/codes/ground';
import { DUNGEON, type DungeonType } from '../../../../src/core/codes/places';
import type { StandingDecor } from '../dungeon/dungeonBuilder';
import { standOutside } from '../dungeon/rooms/landmarks';
import { THEMES } from '../dungeon/themes';
import type { Land } from '../houses/designs';
import { BlockBuilder } from './blockBuilder';
import { graves } from './districts';
import type { EntranceName } from './entrances';

/**
 * Half of 102.4 m, the line between tiles 7 and 8. Paving on tiles [7, 8] spans 44.8 to 57.6 and
 * is therefore centred on an entrance at this x.
 */
const MIDDLE = 51.2;

/** A dungeon entrance that faces south, with wilderness around it. */
function wild(land: Land, name: string, entrance: EntranceName, trees: number): BlockBuilder {
  // The caller gets an unfinished block and adds its own details; outsideOf calls finish after
  // adding the landmark.
  const block = new BlockBuilder(land, name);
  block.way(entrance, MIDDLE, 58, Math.PI);
  // Plants grow behind the entrance and on both sides of it. The strip from x 36 to 66 south of
  // the entrance stays free, so that the way to it is open. The numbers count for each area: cave
  // passes 9 and so asks for 27 trees, 27 bushes, 12 rocks and 30 tufts of grass.
  for (const [x, z] of [
    [
      [2, 100],
      [74, 100],
    ],
    [
      [2, 36],
      [4, 72],
    ],
    [
      [66, 100],
      [4, 72],
    ],
  ] as const) {
    block.grow('tree', trees, x, z);
    block.grow('bush', trees, x, z);
    block.grow('rock', 4, x, z);
    block.grow('grass', 10, x, z);
  }
  return block;
}

/**
 * The crate and the sack are offsets from the fire, so a camp moves as a whole. For a fire at (48,
 * 34) the crate lies at (50.2, 34.8).
 */
function camp(block: BlockBuilder, x: number, z: number): void {
  block.at([x, 0, z], 0, (stage) => {
    stage.lamp('campfire', [0, 0, 0]);
    stage.flat('decor', 'crate', [2.2, 0, 0.8]);
    stage.flat('decor', 'sack', [-1.8, 0, 1.4]);
  });
}

/**
 * The bones lie in the open strip before the entrance, where wild grows nothing.
 */
function cave(land: Land, name: string): BlockBuilder {
  const block = wild(land, name, 'caveMouth', 9);
  block.flat('decor', 'bonesHeap', 47, 44);
  block.flat('decor', 'skull', 55, 45.6);
  return block;
}

/**
 * The earth spans x 38.4 to 64 and z 25.6 to 51.2. The cart, the tools and the camp lie on it, so
 * a change to the tiles has to keep them inside.
 */
function mine(land: Land, name: string): BlockBuilder {
  const block = wild(land, name, 'mineShaft', 6);
  block.pave(GROUND.Earth, [6, 9], [4, 7]);
  block.piece('cart', 58, 42, 0.8);
  for (const [thing, x, z] of [
    ['crate', 44, 44],
    ['barrel', 43, 42],
    ['wheelbarrow', 56, 36],
    ['woodpile', 42, 38],
  ] as const) {
    block.flat('decor', thing, x, z);
  }
  camp(block, 48, 34);
  return block;
}

/**
 * The stone path runs from z 19.2 to 51.2 and is as wide as two tiles, centred on the entrance.
 */
function laboratory(land: Land, name: string): BlockBuilder {
  const block = wild(land, name, 'laboratory', 8);
  block.pave(GROUND.Stone, [7, 8], [3, 7]);
  return block;
}

/**
 * This block does not start from wild, because that would bring trees, bushes and grass. The
 * ground is earth and the only growth is rock.
 */
function volcano(land: Land, name: string): BlockBuilder {
  const block = new BlockBuilder(land, name, 0, GROUND.Earth);
  block.way('volcano', MIDDLE, 58, Math.PI);
  // The two bands of rock leave z 44 to 72 free around the entrance at z 58.
  block.grow('rock', 40, [3, 99], [3, 44]);
  block.grow('rock', 30, [3, 99], [72, 99]);
  for (const [x, z] of [
    [40, 40],
    [62, 42],
  ] as const) {
    block.at([x, 0, z], 0, (stage) => stage.lamp('lavaGlow', [0, 0, 0]));
  }
  return block;
}

/**
 * Only 3 trees and bushes for each area, and rocks take their place: 24 of them lie across the
 * approach between z 20 and 44.
 */
function nest(land: Land, name: string): BlockBuilder {
  const block = wild(land, name, 'nest', 3);
  block.grow('rock', 24, [20, 84], [20, 44]);
  for (const [x, z] of [
    [44, 42],
    [58, 40],
    [50, 34],
  ] as const) {
    block.flat('decor', 'bonesHeap', x, z);
  }
  return block;
}

/**
 * Plants grow over nearly the whole block here, also on the paving, while trees keep to the sides,
 * west of x 34 and east of x 70.
 */
function ruins(land: Land, name: string): BlockBuilder {
  const block = new BlockBuilder(land, name);
  block.way('ruinedGate', MIDDLE, 58, Math.PI);
  block.pave(GROUND.Stone, [7, 8], [4, 8]);
  for (const [x, z, height] of [
    [44, 30, 'menhirBroken'],
    [58, 34, 'menhirBroken'],
    [40, 44, 'menhirLeaning'],
  ] as const) {
    // The first value is the name of the stone, whatever the variable is called. The x position
    // also serves as the yaw in radians, which gives each stone a different turn: 44, 58 and 40
    // come to about 0.02, 1.45 and 2.30 after whole turns are taken off.
    block.piece(height, x, z, x);
  }
  block.grow('tree', 10, [2, 34], [4, 98]);
  block.grow('tree', 10, [70, 100], [4, 98]);
  block.grow('bush', 24, [4, 98], [4, 98]);
  block.grow('rock', 14, [20, 84], [20, 90]);
  block.grow('grass', 30, [10, 92], [10, 92]);
  return block;
}

/**
 * The first block that buildDelves returns has this name. It belongs to no dungeon type, so it is
 * not in DELVES.
 */
export const FIRST_DOOR = 'FIRST001.RMB';

/** The exit of the first dungeon: a ruin that faces west, with the nearest town in view. */
function firstDoor(land: Land): TownBlock {
  const block = new BlockBuilder(land, FIRST_DOOR);
  block.way('ruinedGate', 62, MIDDLE, -Math.PI / 2);
  // The track starts at the western edge and ends at x 57.6, just before the gate at x 62.
  block.pave(GROUND.Track, [0, 8], [7, 7]);
  block.flat('decor', 'signpost', 40, 52.4);
  camp(block, 48, 42);
  block.piece('cart', 44, 60, 2.2);
  block.flat('decor', 'barrel', 47, 61.4);
  block.piece('menhirBroken', 30, 40, 0.4);
  // No tall plants between the door and the town.
  block.grow('tree', 12, [70, 100], [2, 34]);
  block.grow('tree', 12, [70, 100], [68, 100]);
  // These two strips begin at x 30 and keep to the southern and northern edges. West of x 30 no
  // trees are grown, and between x 30 and 70 none from z 18 to 84.
  block.grow('tree', 5, [30, 68], [2, 18]);
  block.grow('tree', 5, [30, 68], [84, 100]);
  // The bushes leave z 30 to 70 free as well; only grass and some rocks grow in that band.
  block.grow('bush', 14, [4, 98], [2, 30]);
  block.grow('bush', 14, [4, 98], [70, 100]);
  block.grow('rock', 10, [50, 98], [20, 84]);
  block.grow('grass', 34, [2, 98], [4, 98]);
  return block.finish();
}

/**
 * Gate, walls and towers form one line along the north side of the approach, mirrored about the
 * middle: walls at x 32.2 and 70.2, towers at 18.2 and 84.2.
 */
function keep(land: Land, name: string): BlockBuilder {
  const block = new BlockBuilder(land, name);
  // The track reaches z 57.6 and so meets the gate at z 58.
  block.pave(GROUND.Track, [7, 8], [0, 8]);
  block.way('castleGate', MIDDLE, 58, Math.PI);
  block.piece('curtainWall', MIDDLE - 19, 61.5, Math.PI);
  block.piece('curtainWall', MIDDLE + 19, 61.5, Math.PI);
  for (const x of [MIDDLE - 33, MIDDLE + 33]) block.piece('watchTower', x, 62);
  block.at([47, 0, 54], Math.PI, (stage) => stage.person('guardMan', [0, 0, 0], 0, FACTION.None));
  block.piece('cart', 60, 46, 0.6);
  block.grow('tree', 8, [2, 42], [2, 48]);
  block.grow('tree', 8, [60, 100], [2, 44]);
  block.grow('bush', 16, [2, 100], [74, 100]);
  block.grow('grass', 24, [4, 98], [4, 98]);
  return block;
}

/**
 * The entrance lies further back than in the other blocks, at z 66, to make room for a fenced yard
 * with two camps and two tents.
 */
function palisade(land: Land, name: string): BlockBuilder {
  const block = new BlockBuilder(land, name);
  block.way('mineShaft', MIDDLE, 66, Math.PI);
  block.pave(GROUND.Earth, [4, 11], [5, 9]);
  // Neighbouring pieces are 12 m apart, but x 42 and 60.4 are 18.4 m apart. The wider gap is
  // centred on 51.2, in line with the entrance, and is the way in. The side pieces are turned by a
  // quarter.
  for (const [x, z, yaw] of [
    [30, 30, 0],
    [42, 30, 0],
    [60.4, 30, 0],
    [72.4, 30, 0],
    [24, 36, Math.PI / 2],
    [24, 48, Math.PI / 2],
    [78.4, 36, Math.PI / 2],
    [78.4, 48, Math.PI / 2],
  ] as const) {
    block.piece('palisade', x, z, yaw);
  }
  camp(block, 44, 42);
  camp(block, 60, 44);
  for (const [x, z] of [
    [34, 38],
    [68, 38],
  ] as const) {
    // The tents are turned by opposite angles, so that both face inwards.
    block.piece('tent', x, z, x < 50 ? 1.2 : -1.2);
    block.flat('decor', 'skull', x + 4, z - 2);
  }
  block.flat('decor', 'weaponRack', 52, 50);
  block.grow('tree', 12, [2, 20], [2, 98]);
  block.grow('tree', 12, [82, 100], [2, 98]);
  block.grow('bush', 14, [2, 100], [2, 24]);
  return block;
}

/**
 * The ring lies south of the barrow, in the strip that wild leaves open, with its centre at (51.2,
 * 28).
 */
function coven(land: Land, name: string): BlockBuilder {
  const block = wild(land, name, 'barrow', 11);
  for (let i = 0; i < 9; i++) {
    // Nine steps of 40 degrees on a radius of 9 m; i = 0 gives (51.2, 37), the stone nearest to
    // the barrow.
    const angle = (i / 9) * 2 * Math.PI;
    // The remainder is 0, 1 or 2, so the index always finds a name, and each kind of stone appears
    // three times.
    const stone = (['menhirTall', 'menhirLeaning', 'menhirBroken'] as const)[i % 3]!;
    block.piece(stone, MIDDLE + Math.sin(angle) * 9, 28 + Math.cos(angle) * 9, angle);
  }
  block.at([MIDDLE, 0, 28], 0, (stage) => stage.lamp('campfire', [0, 0, 0]));
  block.flat('decor', 'cauldron', MIDDLE + 1.6, 29);
  // Both witches are placed relative to one spot beside the fire; the second one's offset is not a
  // position in the block.
  block.at([MIDDLE - 2.4, 0, 29.6], 2, (stage) => {
    stage.person('witch', [0, 0, 0], 0, FACTION.GlenmorilWitches);
    stage.person('witch', [3.4, 0, -3.2], 1.6, FACTION.GlenmorilWitches);
  });
  return block;
}

/**
 * The wall encloses x 20 to 82 and z 18 to 88. The path divides the graves into two halves and
 * leads to the crypt, with the mausoleums behind.
 */
function graveyard(land: Land, name: string): BlockBuilder {
  const block = new BlockBuilder(land, name);
  block.pave(GROUND.Stone, [7, 8], [2, 8]);
  block.way('crypt', MIDDLE, 60, Math.PI);
  graves(block, [24, 42], [24, 74]);
  graves(block, [60, 78], [24, 74]);
  for (const [x, z] of [
    [34, 80],
    [68, 80],
  ] as const) {
    block.piece('mausoleum', x, z, Math.PI);
  }
  // The wall is open from x 45 to 57, where the stone path enters.
  block.fence('stoneWall', [20, 18], [45, 18]);
  block.fence('stoneWall', [57, 18], [82, 18]);
  block.fence('stoneWall', [20, 18], [20, 88]);
  block.fence('stoneWall', [82, 18], [82, 88]);
  block.fence('stoneWall', [20, 88], [82, 88]);
  // These few trees stand inside the wall at the back; the next two groups grow outside it, west
  // of x 18 and east of x 85.
  block.grow('tree', 5, [22, 80], [62, 86]);
  block.grow('tree', 8, [2, 18], [2, 98]);
  block.grow('tree', 8, [85, 100], [2, 98]);
  block.flat('animal', 'crow', 44, 30);
  return block;
}

/**
 * One recipe for a block above a dungeon. The table below is a Record over DungeonType, so a new
 * type does not compile until it has an entry.
 */
interface Outside {
  /**
   * Must return the block unfinished, because outsideOf still adds to it.
   */
  readonly base: (land: Land, name: string) => BlockBuilder;
  /** Where the landmark of the dungeon's first hall stands; null for none. */
  readonly landmark: readonly [x: number, z: number] | null;
  /**
   * Small things in a ring around the landmark. They are placed without a landmark too, around
   * BY_THE_WAY.
   */
  readonly around?: readonly StandingDecor[];
}

/**
 * Just west of the middle approach, whose paving starts at x 44.8. It is the landmark's place for
 * some types and the centre of the ring for those without one.
 */
const BY_THE_WAY = [43.5, 37] as const;

/** What stands above each kind of dungeon. */
const OUTSIDES: Readonly<Record<DungeonType, Outside>> = {
  [DUNGEON.Crypt]: { base: graveyard, landmark: [46.4, 46], around: ['urn', 'altarCandles'] },
  [DUNGEON.OrcStronghold]: { base: palisade, landmark: [41, 50], around: ['bonesHeap', 'skull'] },
  [DUNGEON.HumanStronghold]: { base: keep, landmark: [44.2, 43], around: ['weaponRack', 'armourStand'] },
  [DUNGEON.Prison]: { base: keep, landmark: [44.2, 43], around: ['cage', 'bucket', 'cage'] },
  [DUNGEON.DesecratedTemple]: { base: ruins, landmark: [61, 46], around: ['altarCandles', 'statueGoddess'] },
  [DUNGEON.Mine]: { base: mine, landmark: null },
  [DUNGEON.NaturalCave]: { base: cave, landmark: null, around: ['mushroomsCave', 'mushroomsCave'] },
  [DUNGEON.Coven]: { base: coven, landmark: null },
  [DUNGEON.VampireHaunt]: { base: ruins, landmark: [61, 46], around: ['bonesHeap', 'skull', 'urn'] },
  [DUNGEON.Laboratory]: { base: laboratory, landmark: BY_THE_WAY, around: ['bottles', 'cage', 'telescope'] },
  [DUNGEON.HarpyNest]: { base: nest, landmark: BY_THE_WAY, around: ['hayBale', 'bonesHeap'] },
  [DUNGEON.RuinedCastle]: { base: ruins, landmark: [61, 46], around: ['statueKnight', 'banner'] },
  [DUNGEON.SpiderNest]: {
    base: cave,
    landmark: null,
    around: ['skull', 'bonesHeap', 'skull', 'bonesHeap'],
  },
  [DUNGEON.GiantStronghold]: { base: palisade, landmark: [41, 50], around: ['bonesHeap', 'barrel'] },
  [DUNGEON.DragonsDen]: {
    base: cave,
    landmark: null,
    around: ['armourStand', 'bonesHeap', 'skull', 'bonesHeap'],
  },
  [DUNGEON.BarbarianStronghold]: { base: palisade, landmark: [41, 50], around: ['woodpile', 'barrel'] },
  [DUNGEON.VolcanicCaves]: { base: volcano, landmark: [58, 34], around: ['skull'] },
  [DUNGEON.ScorpionNest]: { base: nest, landmark: BY_THE_WAY, around: ['skull', 'bonesHeap'] },
  [DUNGEON.Cemetery]: { base: graveyard, landmark: [46.4, 46], around: ['gravestone', 'graveCross'] },
};

/** The block above each kind of dungeon. */
export const DELVES = Object.fromEntries(
  Object.entries(THEMES).map(([type, { code }]) => [type, `${code}S001.RMB`]),
) as Readonly<Record<DungeonType, string>>;

/**
 * The base comes first, then the landmark in the style of the dungeon's theme, then the small
 * things; finish comes last. The name comes from DELVES, so the base functions serve several
 * types.
 */
function outsideOf(land: Land, type: DungeonType): TownBlock {
  const { base, landmark, around = [] } = OUTSIDES[type];
  const block = base(land, DELVES[type]);
  const [x, z] = landmark ?? BY_THE_WAY;
  // Without a landmark this step is skipped, although x and z still have values for the loop
  // below.
  if (landmark) block.at([x, 0, z], Math.PI, (stage) => standOutside(stage, THEMES[type]));
  for (const [index, thing] of around.entries()) {
    // The things stand 2.6 m from the centre, 1.5 radians apart. For the crypt at (46.4, 46), the
    // urn at 2.4 radians comes to about (48.2, 44.1) and the candles at 3.9 to about (44.6, 44.1).
    // Four things fit: a fifth at 8.4 would be only 0.28 radians short of a full turn and stand
    // less than a metre from the first.
    const angle = 2.4 + index * 1.5;
    block.flat('decor', thing, x + Math.sin(angle) * 2.6, z + Math.cos(angle) * 2.6);
  }
  return block.finish();
}

/**
 * Object.keys returns strings, so the codes are turned back into numbers. Integer keys come in
 * ascending order, not in the order in which the table lists them.
 */
export function buildDelves(land: Land): TownBlock[] {
  const types = Object.keys(OUTSIDES).map((type) => Number(type) as DungeonType);
  return [firstDoor(land), ...types.map((type) => outsideOf(land, type))];
}
