/** How warm it is, how it feels, and what it does to whoever is out in it. */

import warmthSource from '../../../data/tables/warmth.csv?raw';
import type { Climate } from '../../core/codes/places';
import { readTable, whole } from '../../core/table';
import type { Entity } from '../entity';
import { wornItems } from '../items/worn';

const LANDS = new Map(
  readTable('warmth', warmthSource, { climate: whole, day: whole, night: whole, winter: whole }).map(
    (row) => [row.climate, row],
  ),
);

/** The air around somebody. */
export interface Airs {
  readonly climate: Climate;
  readonly winter: boolean;
  readonly hour: number;
  /** 0 dry, 1 pouring; snow counts, too. */
  readonly rain: number;
  /** Under a roof, or under the ground: never very cold and never hot. */
  readonly sheltered: boolean;
  readonly inWater: boolean;
  readonly byFire: boolean;
}

const [SHELTER_COLDEST, SHELTER_WARMEST] = [14, 24];
const WARMEST_HOUR = 14;
const RAIN_COOLS = 4;
const WATER_COOLS = 8;
const WETNESS_COOLS = 8;

/** Degrees in the open, or between the walls that one is behind. */
export function temperatureOf({ climate, winter, hour, rain, sheltered, byFire }: Airs): number {
  const land = LANDS.get(climate);
  if (!land) return SHELTER_WARMEST;
  const day = (1 + Math.cos(((hour - WARMEST_HOUR) / 12) * Math.PI)) / 2;
  const open = land.night + (land.day - land.night) * day - (winter ? land.winter : 0) - rain * RAIN_COOLS;
  const air = sheltered ? Math.max(SHELTER_COLDEST, Math.min(SHELTER_WARMEST, open)) : open;
  return byFire ? Math.max(air, SHELTER_COLDEST) : air;
}

/** Degrees that clothes keep out of the cold; armour over bare skin keeps out little. */
const CLOTHES_WARM = 2.5;
const CLOAK_WARMS = 5;
const MOST_WARM = 18;

function warmthOfClothes(entity: Entity): number {
  const warmth = wornItems(entity).reduce((sum, { group, name }) => {
    if (/cloak|fur/i.test(name)) return sum + CLOAK_WARMS;
    return sum + (group === 'MensClothing' || group === 'WomensClothing' ? CLOTHES_WARM : 0.5);
  }, 0);
  return Math.min(MOST_WARM, warmth);
}

const COLD_BELOW = 10;
const HOT_ABOVE = 33;
/** Nobody needs the warmth of clothes above this; some of it one cannot help. */
const WARM_ENOUGH = 20;
const LEAST_FELT = 0.15;

/** The temperature as somebody feels it: by what they wear, and by how wet it is. */
export function feltTemperature(entity: Entity, airs: Airs, wet: number): number {
  const air = temperatureOf(airs) - wet * WETNESS_COOLS - (airs.inWater ? WATER_COOLS : 0);
  const felt = Math.max(LEAST_FELT, Math.min(1, (WARM_ENOUGH - air) / 10));
  return air + warmthOfClothes(entity) * felt;
}

/** Degrees too cold (below 0) or too hot for a body; 0 between the two. */
export function discomfort(felt: number): number {
  if (felt < COLD_BELOW) return felt - COLD_BELOW;
  return felt > HOT_ABOVE ? felt - HOT_ABOVE : 0;
}
