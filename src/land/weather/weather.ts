/** Kinds of weather and what each does to sky, light and air. */

import { CLIMATE } from '../../core/codes/places';
import type { SongMood } from '../../core/codes/songs';
import { mix } from '../../core/maths/scalar';
import type { WeatherFeatureKind } from './weatherMap';

/** What falls from the sky: `Precipitation` draws each, `Soundscape` knows its sound. */
export const FALLS = ['rain', 'snow'] as const;
export type Fall = (typeof FALLS)[number];

/** The air as it is drawn; the fields move slowly from one weather's values to the next. What falls: 0 none, 1 pouring. */
export interface Air extends Record<Fall, number> {
  /** Fraction of the sky that clouds hide. */
  cloudCover: number;
  /** 0 white and fluffy, 1 a dark lid. */
  cloudDarkness: number;
  /** Metres at which a dark thing is lost in the haze. */
  visibility: number;
  /** Metres a second. */
  wind: number;
  /** Lightning strikes an hour of real time. */
  lightning: number;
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

const DRY = { rain: 0, snow: 0, lightning: 0 } as const;

/** Where several could come, the first does. Each is `menu.test.weather.<weather>` in the menu. */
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
    air: { ...DRY, cloudCover: 1, cloudDarkness: 0.7, visibility: 3000, rain: 0.7, wind: 6 },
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
    air: { ...DRY, cloudCover: 1, cloudDarkness: 0.3, visibility: 230, wind: 0.5 },
    song: null,
    told: true,
    comes: { sky: 'fog', days: 0.12 },
  },
} as const satisfies Readonly<Record<string, WeatherRow>>;
export type Weather = keyof typeof WEATHER;
export const WEATHERS = Object.keys(WEATHER) as readonly Weather[];

/** The weathers that have lines of ambient text. */
export type ToldWeather = {
  [Kind in Weather]: (typeof WEATHER)[Kind]['told'] extends true ? Kind : never;
}[Weather];
export const isTold = (weather: Weather): weather is ToldWeather => WEATHER[weather].told;

export const airOf = (weather: Weather): Air => ({ ...WEATHER[weather].air });

/** How much falls, whatever it is: 0 to 1. */
export const fallIn = (air: Readonly<Air>): number =>
  FALLS.reduce((most, fall) => Math.max(most, air[fall]), 0);

/** People stay under a roof if they can. */
export const isWet = (weather: Weather): boolean => fallIn(WEATHER[weather].air) > 0;

/** Metres that one sees over the fens on the clearest day, and in the light of a rift to another world. */
const FEN_MIST = 1500;
const OMEN_HAZE = 900;
/** Strikes an hour that one sees and hears of a storm at whose edge one stands. */
const FAR_LIGHTNING = 110;

/** What the land makes of the weather. `omen` is 1 where something tears the sky open. */
export function airOver(weather: Weather, climate: number, omen: number, into: Air): Air {
  Object.assign(into, WEATHER[weather].air);
  if (climate === CLIMATE.Marsh) into.visibility = Math.min(into.visibility, FEN_MIST);
  if (omen <= 0) return into;
  into.cloudCover += (1 - into.cloudCover) * omen;
  into.cloudDarkness += (1 - into.cloudDarkness) * omen;
  into.visibility += (Math.min(into.visibility, OMEN_HAZE) - into.visibility) * omen;
  return into;
}

/** A storm that comes nearer: the wind rises, the sky darkens, and far off it strikes. */
export function gatherStorm(air: Air, ahead: number): Air {
  if (ahead <= 0 || air.lightning > 0) return air;
  air.cloudCover += (1 - air.cloudCover) * ahead * 0.8;
  air.cloudDarkness += (0.7 - Math.min(0.7, air.cloudDarkness)) * ahead;
  air.wind += (WEATHER.thunder.air.wind - air.wind) * ahead * 0.6;
  air.lightning = FAR_LIGHTNING * ahead;
  return air;
}

const AIR_FIELDS = Object.keys(WEATHER.sunny.air) as readonly (keyof Air)[];

/** Lets the air drift towards another; `seconds` of real time, settled for the eye after about a minute. */
export function driftAir(air: Air, target: Readonly<Air>, seconds: number): void {
  const share = 1 - Math.exp(-Math.max(0, seconds) / 15);
  for (const field of AIR_FIELDS) air[field] = mix(air[field], target[field], share);
}
