/** Temperature, and how warm a character feels. */

import warmthSource from '../../../data/tables/warmth.csv?raw';
import type { Climate } from '../../core/codes/places';
import { readTable, whole } from '../../core/table';
import { isBornAgainst } from '../character/races';
import type { Entity } from '../entity';
import { templateOf } from '../items/templates';
import { wornItems } from '../items/worn';

const LANDS = new Map(
  readTable('warmth', warmthSource, { climate: whole, day: whole, night: whole, winter: whole }).map(
    (row) => [row.climate, row],
  ),
);

/** Surroundings of a character. */
export interface WeatherExposure {
  readonly climate: Climate;
  readonly winter: boolean;
  readonly hour: number;
  /** From 0, dry, to 1, heavy rain or snow. */
  readonly rain: number;
  /** Indoors or underground: never very cold or hot. */
  readonly sheltered: boolean;
  /** Outdoors: the sun does not reach the character. */
  readonly shaded?: boolean;
  readonly inWater: boolean;
  readonly byFire: boolean;
}

const [SHELTER_COLDEST, SHELTER_WARMEST] = [14, 24];
/** Low enough to recover from heat, with any clothes. */
const SHADE_WARMEST = 30;
const WARMEST_HOUR = 14;
const RAIN_COOLS = 4;
const WATER_COOLS = 8;
const WETNESS_COOLS = 8;

/** Air temperature in degrees, outdoors or indoors. */
export function temperatureOf({
  climate,
  winter,
  hour,
  rain,
  sheltered,
  shaded,
  byFire,
}: WeatherExposure): number {
  const land = LANDS.get(climate);
  if (!land) return SHELTER_WARMEST;
  const day = (1 + Math.cos(((hour - WARMEST_HOUR) / 12) * Math.PI)) / 2;
  const open = land.night + (land.day - land.night) * day - (winter ? land.winter : 0) - rain * RAIN_COOLS;
  const warmest = sheltered ? SHELTER_WARMEST : shaded ? SHADE_WARMEST : Number.POSITIVE_INFINITY;
  const coldest = sheltered || byFire ? SHELTER_COLDEST : Number.NEGATIVE_INFINITY;
  return Math.max(coldest, Math.min(warmest, open));
}

/** Degrees that each worn garment adds; armour adds little. */
const CLOTHES_WARM = 2.5;
const CLOAK_WARMS = 5;
const MAX_CLOTHES_WARMTH = 18;

function warmthOfClothes(entity: Entity): number {
  const warmth = wornItems(entity).reduce((sum, { group, templateIndex }) => {
    // An enchanted cloak can have any name.
    if (templateOf(templateIndex)?.worn === 'Cloak') return sum + CLOAK_WARMS;
    return sum + (group === 'MensClothing' || group === 'WomensClothing' ? CLOTHES_WARM : 0.5);
  }, 0);
  return Math.min(MAX_CLOTHES_WARMTH, warmth);
}

const COLD_BELOW = 10;
const HOT_ABOVE = 33;
/** Above this temperature clothes add only a small fraction of their warmth. */
const WARM_ENOUGH = 20;
const MIN_WARMTH_FACTOR = 0.15;

/** Temperature as the character feels it, with clothes and wetness. */
export function feltTemperature(entity: Entity, airs: WeatherExposure, wet: number): number {
  const air = temperatureOf(airs) - wet * WETNESS_COOLS - (airs.inWater ? WATER_COOLS : 0);
  const felt = Math.max(MIN_WARMTH_FACTOR, Math.min(1, (WARM_ENOUGH - air) / 10));
  return air + warmthOfClothes(entity) * felt;
}

/** Degrees more that races bear who resist frost or fire. */
const HARDY_DEGREES = 12;

/** Degrees too cold (negative) or too hot (positive) for an entity; 0 between its limits. */
export function discomfort(entity: Entity, felt: number): number {
  const coldest = COLD_BELOW - (isBornAgainst(entity, 'Frost') ? HARDY_DEGREES : 0);
  const hottest = HOT_ABOVE + (isBornAgainst(entity, 'Fire') ? HARDY_DEGREES : 0);
  return Math.min(0, felt - coldest) + Math.max(0, felt - hottest);
}
