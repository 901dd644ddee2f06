/** Kinds of weather, and their effects on sky, light and air. */

import { CLIMATE } from '../../core/codes/places';
import type { SongMood } from '../../core/codes/songs';
import { mix } from '../../core/maths/scalar';
import type { WeatherFeatureKind } from './weatherMap';

/** Kinds of precipitation: `Precipitation` draws each, `Soundscape` has its sound. */
export const FALLS = ['rain', 'snow'] as const;
export type Fall = (typeof FALLS)[number];

/**
 * State of the air as it is drawn. It changes slowly from one weather's values to the next. Precipitation is from 0
 * (none) to 1 (pouring).
 */
export interface Air extends Record<Fall, number> {
  /** Fraction of the sky that clouds hide. */
  cloudCover: number;
  /** 0 white and fluffy, 1 a dark lid. */
  cloudDarkness: number;
  /** Metres at which a dark object disappears in the haze. */
  visibility: number;
  /** Metres per second. */
  wind: number;
  /** Lightning strikes per hour of real time. */
  lightning: number;
  /** Pale sand in the air, from 0 to 1. */
  dust: number;
  /** White mist that brightens the sky, from 0 to 1. */
  damp: number;
}

interface WeatherRow {
  readonly air: Readonly<Air>;
  /** Outdoors; null leaves it to the place and the hour. */
  readonly song: SongMood | null;
  /** Whether it has four lines of ambient text, `ambient.<weather>.0` to `3`. */
  readonly told: boolean;
  readonly comes:
    | { readonly sky: 'dry' /** From 0 to 1. */; readonly clearFrom: number }
    /**
     * `days` is the fraction of the quarter days on which it comes, where one weather lies over a whole climate. With
     * `frost` it comes only while a climate has snow, or only while it has none.
     */
    | { readonly sky: WeatherFeatureKind; readonly days: number; readonly frost?: boolean };
}

const DRY = { rain: 0, snow: 0, lightning: 0, dust: 0, damp: 0 } as const;

/** If several are possible, the first one occurs. The menu shows each as `menu.test.weather.<weather>`. */
export const WEATHER = {
  sunny: {
    air: { ...DRY, cloudCover: 0.28, cloudDarkness: 0, visibility: 26000, wind: 2 },
    song: null,
    told: false,
    comes: { sky: 'dry', clearFrom: 0.45 },
  },
  cloudy: {
    air: { ...DRY, cloudCover: 0.58, cloudDarkness: 0.2, visibility: 19000, wind: 4 },
    song: null,
    told: false,
    comes: { sky: 'dry', clearFrom: 0.15 },
  },
  overcast: {
    air: { ...DRY, cloudCover: 1, cloudDarkness: 0.45, visibility: 9500, wind: 5 },
    song: null,
    told: false,
    comes: { sky: 'dry', clearFrom: -1 },
  },
  thunder: {
    air: { ...DRY, cloudCover: 1, cloudDarkness: 0.95, visibility: 2200, rain: 1, wind: 11, lightning: 240 },
    song: 'rain',
    told: true,
    comes: { sky: 'storm', days: 0.06, frost: false },
  },
  rain: {
    air: { ...DRY, cloudCover: 1, cloudDarkness: 0.52, visibility: 3000, rain: 0.7, wind: 6 },
    song: 'rain',
    told: true,
    comes: { sky: 'rain', days: 0.14, frost: false },
  },
  snow: {
    air: { ...DRY, cloudCover: 1, cloudDarkness: 0.35, visibility: 1400, snow: 0.8, wind: 2.5 },
    song: 'snow',
    told: true,
    comes: { sky: 'snow', days: 0.2, frost: true },
  },
  fog: {
    air: { ...DRY, cloudCover: 1, cloudDarkness: 0.12, visibility: 310, wind: 0.5 },
    song: null,
    told: true,
    comes: { sky: 'fog', days: 0.12 },
  },
} as const satisfies Readonly<Record<string, WeatherRow>>;
export type Weather = keyof typeof WEATHER;
export const WEATHERS = Object.keys(WEATHER) as readonly Weather[];

/** Kinds of weather with ambient texts. */
export type WeatherWithTexts = {
  [Kind in Weather]: (typeof WEATHER)[Kind]['told'] extends true ? Kind : never;
}[Weather];
export const hasAmbientTexts = (weather: Weather): weather is WeatherWithTexts => WEATHER[weather].told;

export const airOf = (weather: Weather): Air => ({ ...WEATHER[weather].air });

/** Amount of precipitation of any kind, from 0 to 1. */
export const fallIn = ({ rain, snow }: Readonly<Air>): number => Math.max(rain, snow);

/** Whether people try to stay under a roof. */
export const isWet = (weather: Weather): boolean => fallIn(WEATHER[weather].air) > 0;

/** Each climate's own air: the least cloud cover, and the greatest visibility. Mountains have the clearest. */
const LAND_AIR: Readonly<Record<number, Partial<Readonly<Air>>>> = {
  [CLIMATE.Sea]: { visibility: 20000, damp: 0.15 },
  [CLIMATE.Desert]: { visibility: 11000, dust: 0.25, cloudCover: 0.42 },
  [CLIMATE.Badlands]: { visibility: 9500, dust: 0.75 },
  [CLIMATE.Jungle]: { visibility: 3200, damp: 0.3, cloudCover: 0.36 },
  [CLIMATE.Mountains]: { cloudCover: 0.36 },
  [CLIMATE.Marsh]: { visibility: 1500, damp: 1, cloudCover: 0.5 },
  [CLIMATE.Steppe]: { visibility: 14000, dust: 0.25, cloudCover: 0.4 },
  [CLIMATE.Highlands]: { visibility: 18000, damp: 0.15, cloudCover: 0.45 },
  [CLIMATE.Woodlands]: { visibility: 17000, damp: 0.12, cloudCover: 0.36 },
  [CLIMATE.Moor]: { visibility: 6500, damp: 0.55, cloudCover: 0.62 },
};
/** Maximum visibility in the light of a breach, in metres. */
const OMEN_VISIBILITY_M = 900;
/** Strikes per hour that are visible at the edge of a storm. */
const EDGE_STRIKES_PER_HOUR = 110;

/** Writes the air of a weather in a climate to `into`. `omen` is 1 at a breach. */
export function airOver(weather: Weather, climate: number, omen: number, into: Air): Air {
  Object.assign(into, WEATHER[weather].air);
  const { visibility = Infinity, cloudCover = 0, dust = 0, damp = 0 } = LAND_AIR[climate] ?? {};
  into.visibility = Math.min(into.visibility, visibility);
  into.cloudCover = Math.max(into.cloudCover, cloudCover);
  into.dust = dust;
  into.damp = damp;
  if (omen <= 0) return into;
  into.cloudCover += (1 - into.cloudCover) * omen;
  into.cloudDarkness += (1 - into.cloudDarkness) * omen;
  into.visibility += (Math.min(into.visibility, OMEN_VISIBILITY_M) - into.visibility) * omen;
  return into;
}

/** Changes the air when a storm approaches: more wind, a darker sky, and distant lightning. */
export function gatherStorm(air: Air, ahead: number): Air {
  if (ahead <= 0 || air.lightning > 0) return air;
  air.cloudCover += (1 - air.cloudCover) * ahead * 0.8;
  air.cloudDarkness += (0.7 - Math.min(0.7, air.cloudDarkness)) * ahead;
  air.wind += (WEATHER.thunder.air.wind - air.wind) * ahead * 0.6;
  air.lightning = EDGE_STRIKES_PER_HOUR * ahead;
  return air;
}

const AIR_FIELDS = Object.keys(WEATHER.sunny.air) as readonly (keyof Air)[];

/** Moves the air towards `target`; `seconds` of real time. The change is complete after about a minute. */
export function driftAir(air: Air, target: Readonly<Air>, seconds: number): void {
  const share = 1 - Math.exp(-Math.max(0, seconds) / 15);
  for (const field of AIR_FIELDS) air[field] = mix(air[field], target[field], share);
}
