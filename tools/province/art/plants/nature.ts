/** Plants and rocks of each climate: eight records each of low plants, bushes, rocks and trees, smallest first. */

import type { TextureRecord } from '../../../../src/assets/records';
import { CLIMATE, type Climate } from '../../../../src/core/codes/places';
import type { Season } from '../../../../src/core/codes/textures';
import { EVERGREENS, TREES } from '../../../../src/core/codes/trees';
import { seededRandom } from '../../../../src/core/random';
import { trimmed } from '../figures/materials';
import { RAMP, type Ramp } from '../palette';
import { noise3 } from '../solids/grains';
import type { Material } from '../solids/solid';
import type { Paint } from './canvas';
import { paintRock, type RockShape } from './rocks';
import { paintTree } from './trees';
import { type LowPlant, paintLowPlant } from './undergrowth';

/**
 * Chooses what to paint for a record number and hands it to the painters of low plants, bushes,
 * rocks and trees. The number splits into a group of eight and a place within it, and the place
 * sets size and variety. A table gives each climate its colours, plants and snow, mostly as
 * changes to the woodlands. Season matters only where the climate has snow: there leaves wither or
 * fall and the snow's thickness is passed on. Each picture has a random source of its own, so
 * records can be painted in any order.
 */
export const PLANTS_PER_CLIMATE = 32;

/**
 * What sets one climate apart from another. `low` is indexed by place and needs eight entries,
 * while `flowers` and `bushes` repeat and may be shorter, but not empty. A null among the bushes
 * stands for one without berries or blossoms.
 */
interface Flora {
  readonly leaf: Paint;
  readonly low: readonly LowPlant['kind'][];
  readonly flowers: readonly Ramp[];
  readonly bushes: readonly (Ramp | null)[];
  readonly rock: Ramp;
  readonly rockTone: number;
  readonly mossy?: boolean;
  /** Thickness of the snow in winter, in pixels. With 0 the plants look the same all year. */
  readonly snow: number;
}

/**
 * Also the base of the other climates: a field they leave out has the value given here, including
 * the snow.
 */
const WOODLANDS: Flora = {
  leaf: { ramp: RAMP.grass, tone: 6.8 },
  low: ['grass', 'grass', 'mushrooms', 'flowers', 'flowers', 'fern', 'flowers', 'fern'],
  flowers: [RAMP.cream, RAMP.blue, RAMP.red, RAMP.plum],
  bushes: [null, RAMP.red, null, RAMP.cream],
  rock: RAMP.stone,
  rockTone: 7.6,
  snow: 3,
};

/**
 * Each entry lists only its differences. The highlands, for example, replace just the low plants
 * and so keep the woodlands' rocks and a snow thickness of 3.
 */
const FLORA: Record<Climate, Flora> = {
  [CLIMATE.Sea]: {
    ...WOODLANDS,
    low: ['grass', 'grass', 'heather', 'flowers', 'reeds', 'flowers', 'reeds', 'reeds'],
  },
  [CLIMATE.Desert]: {
    ...WOODLANDS,
    leaf: { ramp: RAMP.olive, tone: 7.4 },
    low: ['grass', 'grass', 'agave', 'flowers', 'agave', 'grass', 'agave', 'agave'],
    flowers: [RAMP.gold, RAMP.red],
    bushes: [null, null, RAMP.gold, null],
    rock: RAMP.tan,
    rockTone: 8.6,
    snow: 0,
  },
  [CLIMATE.Badlands]: {
    ...WOODLANDS,
    leaf: { ramp: RAMP.olive, tone: 7 },
    low: ['grass', 'grass', 'heather', 'agave', 'grass', 'flowers', 'agave', 'grass'],
    flowers: [RAMP.gold, RAMP.cream],
    bushes: [null, null, null, RAMP.red],
    rock: RAMP.skin,
    rockTone: 6.6,
    snow: 0,
  },
  [CLIMATE.Mountains]: {
    ...WOODLANDS,
    leaf: { ramp: RAMP.grass, tone: 6 },
    low: ['grass', 'grass', 'heather', 'flowers', 'fern', 'flowers', 'heather', 'grass'],
    flowers: [RAMP.blue, RAMP.cream, RAMP.plum],
    bushes: [null, null, null, RAMP.blue],
    snow: 4,
  },
  [CLIMATE.Jungle]: {
    ...WOODLANDS,
    leaf: { ramp: RAMP.grass, tone: 6.2 },
    low: ['grass', 'mushrooms', 'fern', 'flowers', 'fern', 'fern', 'flowers', 'fern'],
    flowers: [RAMP.red, RAMP.plum, RAMP.gold],
    bushes: [RAMP.red, null, RAMP.plum, null],
    rockTone: 6,
    mossy: true,
    snow: 0,
  },
  [CLIMATE.Marsh]: {
    ...WOODLANDS,
    leaf: { ramp: RAMP.olive, tone: 6.4 },
    low: ['grass', 'mushrooms', 'reeds', 'reeds', 'fern', 'reeds', 'flowers', 'reeds'],
    flowers: [RAMP.gold, RAMP.plum],
    bushes: [null, null, null, RAMP.cream],
    rockTone: 6.4,
    mossy: true,
    snow: 1.6,
  },
  [CLIMATE.Steppe]: {
    ...WOODLANDS,
    leaf: { ramp: RAMP.olive, tone: 7.4 },
    low: ['grass', 'grass', 'grass', 'flowers', 'grass', 'heather', 'flowers', 'reeds'],
    flowers: [RAMP.gold, RAMP.blue, RAMP.red],
    bushes: [null, RAMP.gold, null, null],
    snow: 2.4,
  },
  [CLIMATE.Highlands]: {
    ...WOODLANDS,
    low: ['grass', 'heather', 'grass', 'flowers', 'heather', 'fern', 'flowers', 'fern'],
  },
  [CLIMATE.Woodlands]: WOODLANDS,
  [CLIMATE.Moor]: {
    ...WOODLANDS,
    leaf: { ramp: RAMP.olive, tone: 6.2 },
    low: ['heather', 'grass', 'heather', 'mushrooms', 'heather', 'reeds', 'fern', 'heather'],
    bushes: [null, RAMP.plum, null, RAMP.gold],
    rockTone: 6.8,
    snow: 2.4,
  },
};

/**
 * Shape and size in metres for each of the eight places, so the list must not become shorter.
 */
const ROCKS: readonly (readonly [RockShape, number])[] = [
  ['heap', 0.5],
  ['boulder', 0.6],
  ['slab', 0.9],
  ['heap', 1.2],
  ['boulder', 1.4],
  ['slab', 1.9],
  ['spire', 2.6],
  ['boulder', 2.6],
];

/**
 * Expects a record from 0 to 31: 0 to 7 are low plants, 8 to 15 bushes, 16 to 23 rocks and the
 * rest trees.
 */
export function paintNature(climate: Climate, season: Season, record: number): TextureRecord {
  const flora = FLORA[climate];
  // Winter in a climate without snow counts as any other season, so nothing there withers or loses
  // its leaves.
  const winter = season === 'winter' && flora.snow > 0;
  const snow = winter ? flora.snow : 0;
  // The same seed in both seasons, so that each tree keeps its shape in winter.
  const random = seededRandom(climate * 97 + record);
  // Place within the group of eight: record 21 is place 5 of the rocks.
  const place = record % 8;
  const withered: Paint = { ramp: RAMP.cream, tone: 7 };
  // Low plants get half the snow, as a full layer would bury much of such a small picture.
  if (record < 8)
    return paintLowPlant(lowPlant(flora, place, winter ? withered : flora.leaf), snow * 0.5, random);
  if (record < 16) {
    // With four entries each is used twice: in the woodlands, places 1 and 5 are red.
    const berries = flora.bushes[place % flora.bushes.length] ?? null;
    // Bushes grow from 0.7 m at place 0 to 1.89 m at place 7. Odd places are a little darker, and
    // in a snowy winter only places 0, 3 and 6 keep their leaves. Without berries `head` is left
    // out altogether.
    const plant: LowPlant = {
      kind: 'bush',
      metres: 0.7 + place * 0.17,
      leaf: place & 1 ? { ...flora.leaf, tone: flora.leaf.tone - 0.6 } : flora.leaf,
      bare: winter && place % 3 !== 0,
      ...(berries === null ? {} : { head: { ramp: berries, tone: 9 } }),
    };
    return paintLowPlant(plant, snow, random);
  }
  if (record < 24) {
    const [shape, metres] = ROCKS[place]!;
    const bare: Material = { ramp: flora.rock, tone: flora.rockTone, grain: 'stone' };
    // Moss grows where the sum of two noises exceeds 0.1: the coarse one makes patches, the fine
    // one at half strength frays their borders.
    const material = flora.mossy
      ? trimmed(
          bare,
          RAMP.olive,
          6,
          (x, y, z) => noise3(x * 3.1, y * 3.1, z * 3.1) + noise3(x * 13, y * 13, z * 13) * 0.5 > 0.1,
        )
      : bare;
    return paintRock(shape, metres, material, snow, random);
  }
  const [kind, metres] = TREES[climate][place]!;
  // Evergreens keep their leaves under the snow; the other trees are drawn as bare branches.
  const bare = winter && !EVERGREENS.includes(kind);
  // Evergreens are half a shade darker than the climate's other leaves, in every season.
  const leaf = EVERGREENS.includes(kind) ? { ...flora.leaf, tone: flora.leaf.tone - 0.5 } : flora.leaf;
  return paintTree({ kind, metres, leaf, bare }, snow, random);
}

function lowPlant(flora: Flora, place: number, leaf: Paint): LowPlant {
  const kind = flora.low[place]!;
  // From 0.34 m at place 0 to 0.725 m at place 7. Some kinds scale this further: reeds at place 7
  // are about 1.6 m high.
  const metres = 0.34 + place * 0.055;
  // Flower colours repeat along the places: with four of them, place 6 has the third.
  const head: Paint = { ramp: flora.flowers[place % flora.flowers.length]!, tone: 10 };
  switch (kind) {
    case 'mushrooms':
      return { kind, metres: metres * 0.7, head: { ramp: place & 1 ? RAMP.red : RAMP.tan, tone: 7.5 } };
    case 'reeds':
      return { kind, metres: metres * 2.2, leaf, head: { ramp: RAMP.wood, tone: 5 } };
    case 'heather':
      return { kind, metres, leaf, head: { ramp: RAMP.plum, tone: 7.5 } };
    case 'agave':
      // Ignores the leaf that was passed in, so an agave has the same colour in every climate and
      // season.
      return { kind, metres: metres * 1.2, leaf: { ramp: RAMP.teal, tone: 8 } };
    case 'flowers':
      return { kind, metres, leaf, head };
    default:
      // Grass and ferns, the kinds with leaves but no head.
      return { kind, metres, leaf } as LowPlant;
  }
}
