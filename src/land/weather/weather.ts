/** Kinds of weather and what each does to sky, light and air. */

import { CLIMATE } from '../../core/codes/places';
import { mix } from '../../core/maths/scalar';

export const WEATHERS = ['sunny', 'cloudy', 'overcast', 'fog', 'rain', 'thunder', 'snow'] as const;
export type Weather = (typeof WEATHERS)[number];
/** Whoever can stays under a roof. */
export const isWet = (weather: Weather): boolean =>
  weather === 'rain' || weather === 'thunder' || weather === 'snow';

/** The air as it is drawn; the fields move slowly from one weather's values to the next. */
export interface Air {
  /** Share of the sky that clouds hide. */
  cloudCover: number;
  /** 0 white and fluffy, 1 a dark lid. */
  cloudDarkness: number;
  /** Metres at which a dark thing is lost in the haze. */
  visibility: number;
  /** 0 dry, 1 pouring. */
  rain: number;
  snow: number;
  /** Metres a second. */
  wind: number;
  /** Lightning strikes an hour of real time. */
  lightning: number;
}

export const AIR: Readonly<Record<Weather, Readonly<Air>>> = {
  sunny: { cloudCover: 0.28, cloudDarkness: 0, visibility: 26000, rain: 0, snow: 0, wind: 2, lightning: 0 },
  cloudy: {
    cloudCover: 0.58,
    cloudDarkness: 0.2,
    visibility: 19000,
    rain: 0,
    snow: 0,
    wind: 4,
    lightning: 0,
  },
  overcast: { cloudCover: 1, cloudDarkness: 0.45, visibility: 9500, rain: 0, snow: 0, wind: 5, lightning: 0 },
  fog: { cloudCover: 1, cloudDarkness: 0.3, visibility: 230, rain: 0, snow: 0, wind: 0.5, lightning: 0 },
  rain: { cloudCover: 1, cloudDarkness: 0.7, visibility: 3000, rain: 0.7, snow: 0, wind: 6, lightning: 0 },
  thunder: {
    cloudCover: 1,
    cloudDarkness: 0.95,
    visibility: 2200,
    rain: 1,
    snow: 0,
    wind: 11,
    lightning: 240,
  },
  snow: { cloudCover: 1, cloudDarkness: 0.35, visibility: 1400, rain: 0, snow: 0.8, wind: 2.5, lightning: 0 },
};

/** Metres that one sees over the fens on the clearest day, and in the light of a rift to another world. */
const FEN_MIST = 1500;
const OMEN_HAZE = 900;
/** Strikes an hour that one sees and hears of a storm at whose edge one stands. */
const FAR_LIGHTNING = 110;

/** What the land makes of the weather. `omen` is 1 where something tears the sky open. */
export function airOver(weather: Weather, climate: number, omen: number, into: Air): Air {
  Object.assign(into, AIR[weather]);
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
  air.wind += (AIR.thunder.wind - air.wind) * ahead * 0.6;
  air.lightning = FAR_LIGHTNING * ahead;
  return air;
}

/** Lets the air drift towards another; `seconds` of real time, settled for the eye after about a minute. */
export function driftAir(air: Air, target: Readonly<Air>, seconds: number): void {
  const share = 1 - Math.exp(-Math.max(0, seconds) / 15);
  air.cloudCover = mix(air.cloudCover, target.cloudCover, share);
  air.cloudDarkness = mix(air.cloudDarkness, target.cloudDarkness, share);
  air.visibility = mix(air.visibility, target.visibility, share);
  air.rain = mix(air.rain, target.rain, share);
  air.snow = mix(air.snow, target.snow, share);
  air.wind = mix(air.wind, target.wind, share);
  air.lightning = mix(air.lightning, target.lightning, share);
}
