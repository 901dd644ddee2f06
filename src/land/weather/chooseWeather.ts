/** Which weather lies over a point of the map: storms and showers that drift across the land, milder in dry climates. */

import { MINUTES_PER_DAY } from '../../core/clock';
import { CLIMATE, type Climate } from '../../core/codes/places';
import type { Season } from '../../core/codes/textures';
import { smoothstep } from '../../core/maths/scalar';
import { seededRandom } from '../../core/random';
import type { MapPixel } from '../../core/units';
import type { Weather } from './weather';
import { WEATHER_FEATURES, type WeatherFeatureKind, weatherFeatureAt } from './weatherMap';
import { PREVAILING } from './wind';

/** New weather is born every quarter of a day, and lives for two of them. */
const SLOT_MINUTES = MINUTES_PER_DAY / 4;
const LIFE = 2;
/** Map pixels that a storm travels within its life; fog stays where it rose. */
const JOURNEY = 28;
/** Map pixels from its edge at which a storm is seen and heard. */
const STORM_HEARD = 9;

interface Skies {
  /** Size of its storms and showers beside the usual one. */
  readonly wet: number;
  readonly fog: number;
  /** Whether winter brings snow. */
  readonly snow: boolean;
}

const SKIES: Readonly<Record<Climate, Skies>> = {
  [CLIMATE.Sea]: { wet: 1, fog: 1, snow: false },
  [CLIMATE.Desert]: { wet: 0.2, fog: 0, snow: false },
  [CLIMATE.Badlands]: { wet: 0.3, fog: 0.3, snow: false },
  [CLIMATE.Mountains]: { wet: 1, fog: 0.9, snow: true },
  [CLIMATE.Jungle]: { wet: 1.3, fog: 0.8, snow: false },
  [CLIMATE.Marsh]: { wet: 1.2, fog: 1.4, snow: false },
  [CLIMATE.Steppe]: { wet: 0.6, fog: 0.4, snow: true },
  [CLIMATE.Highlands]: { wet: 1, fog: 1, snow: true },
  [CLIMATE.Woodlands]: { wet: 0.9, fog: 0.8, snow: true },
  [CLIMATE.Moor]: { wet: 1.1, fog: 1.4, snow: true },
};
/** Share of the quarter days with a kind of weather, where it has no place of its own and lies over a whole climate. */
const DAYS = { storm: 0.06, wet: 0.2, fog: 0.12 } as const;

/** Map pixels to the edge of the nearest storm, shower or bank of fog; below 0 under it, Infinity when none is near. */
function awayFrom(kind: WeatherFeatureKind, minutes: number, { x, y }: MapPixel, scale: number): number {
  if (scale === 0) return Infinity;
  const { spacing } = WEATHER_FEATURES[kind];
  const journey = kind === 'fog' ? 0 : JOURNEY;
  const now = minutes / SLOT_MINUTES;
  const cx = Math.floor(x / spacing);
  const cz = Math.floor(y / spacing);
  let nearest = Infinity;
  for (let born = Math.floor(now) - LIFE + 1; born <= now; born++) {
    const age = (now - born) / LIFE;
    // It gathers, and rains itself out.
    const size = scale * smoothstep(0, 0.3, age) * smoothstep(1, 0.7, age);
    for (let cell = 0; cell < 9; cell++) {
      const feature = weatherFeatureAt(kind, born, cx - 1 + (cell % 3), cz - 1 + Math.floor(cell / 3));
      if (!feature) continue;
      // Rows of the map count southwards.
      const east = feature.x + PREVAILING.east * journey * (age - 0.5);
      const south = feature.z - PREVAILING.north * journey * (age - 0.5);
      nearest = Math.min(nearest, Math.hypot(east - x, south - y) - feature.r * size);
    }
  }
  return nearest;
}

/** The weather over a map pixel, where storms and showers are places that the wind carries across the land. */
export function weatherAt(minutes: number, at: MapPixel, climate: Climate, season: Season): Weather {
  const { wet, fog, snow } = SKIES[climate];
  const freezes = season === 'winter' && snow;
  const isUnder = (kind: WeatherFeatureKind, scale: number) => awayFrom(kind, minutes, at, scale) < 0;
  if (freezes && isUnder('snow', wet)) return 'snow';
  if (!freezes && isUnder('storm', wet * 0.7)) return 'thunder';
  if (!freezes && isUnder('rain', wet)) return 'rain';
  if (isFogHour(minutes) && isUnder('fog', fog)) return 'fog';
  const slot = Math.floor(minutes / SLOT_MINUTES);
  return dryWeather(
    seededRandom(slot * 31 + Math.floor(at.x / 12) * 7919 + Math.floor(at.y / 12) * 104_729)(),
    wet,
  );
}

/** The weather of a whole climate: the same from one end of it to the other until the quarter of the day is over. */
export function weatherOfClimate(minutes: number, climate: Climate, season: Season): Weather {
  const random = seededRandom(Math.floor(minutes / SLOT_MINUTES) * 6151 + climate * 104_729);
  const { wet, fog, snow } = SKIES[climate];
  const dice = random();
  const falls = DAYS.wet * wet;
  if (season === 'winter' && snow) return dice < falls ? 'snow' : dryWeather(random(), wet);
  if (dice < DAYS.storm * wet) return 'thunder';
  if (dice < falls) return 'rain';
  return isFogHour(minutes) && dice > 1 - DAYS.fog * fog ? 'fog' : dryWeather(random(), wet);
}

const isFogHour = (minutes: number): boolean => minutes % MINUTES_PER_DAY < 600;

function dryWeather(dice: number, wet: number): Weather {
  const clear = dice + (1 - wet) * 0.5;
  if (clear > 0.45) return 'sunny';
  return clear > 0.15 ? 'cloudy' : 'overcast';
}

/** How near a thunderstorm is to a place that it has not reached: 0 out of hearing, 1 at its edge. */
export function stormAhead(minutes: number, at: MapPixel, climate: Climate, season: Season): number {
  const { wet, snow } = SKIES[climate];
  if (season === 'winter' && snow) return 0;
  return Math.min(1, Math.max(0, 1 - awayFrom('storm', minutes, at, wet * 0.7) / STORM_HEARD));
}
