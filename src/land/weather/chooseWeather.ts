/** The weather at a point of the map: storms and showers that move across the land, milder in dry climates. */

import { MINUTES_PER_DAY } from '../../core/clock';
import { CLIMATE, type Climate } from '../../core/codes/places';
import type { Season } from '../../core/codes/textures';
import { smoothstep } from '../../core/maths/scalar';
import { seededRandom } from '../../core/random';
import type { MapPixel } from '../../core/units';
import { WEATHER, WEATHERS, type Weather } from './weather';
import { WEATHER_FEATURES, type WeatherFeatureKind, weatherFeatureAt } from './weatherMap';
import { PREVAILING } from './wind';

/** New storms and showers begin every quarter of a day, and last for LIFE_SLOTS quarters. */
const SLOT_MINUTES = MINUTES_PER_DAY / 4;
const LIFE_SLOTS = 2;
/** Map pixels that a storm moves during its life; fog does not move. */
const JOURNEY_PIXELS = 28;
/** Distance in map pixels from a storm's edge at which it can be seen and heard. */
const STORM_RANGE_PIXELS = 9;

interface Skies {
  /** Size of storms and showers relative to the normal one. */
  readonly wet: number;
  readonly fog: number;
  /** Whether it snows in winter. */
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
/** Whether a climate has snow in winter. */
export const hasSnow = (climate: Climate): boolean => SKIES[climate].snow;

/** Size of a storm, shower or fog bank in a climate, relative to the normal one. */
const sizeOf = (kind: WeatherFeatureKind, { wet, fog }: Skies): number =>
  kind === 'fog' ? fog : kind === 'storm' ? wet * 0.7 : wet;

const KINDS = WEATHERS.map((weather) => ({ weather, comes: WEATHER[weather].comes }));

/** The kinds of weather that are possible in a season and at an hour: fog only at night and in the morning. */
function* mayCome(minutes: number, { snow }: Skies, season: Season) {
  const freezes = season === 'winter' && snow;
  const isFogHour = minutes % MINUTES_PER_DAY < 600;
  for (const { weather, comes } of KINDS) {
    if (comes.sky === 'dry' || (comes.sky === 'fog' && !isFogHour)) continue;
    if (!('frost' in comes) || comes.frost === freezes) yield { weather, ...comes };
  }
}

/** Map pixels to the edge of the nearest storm, shower or fog bank; negative inside it, Infinity if none is near. */
function awayFrom(kind: WeatherFeatureKind, minutes: number, { x, y }: MapPixel, scale: number): number {
  if (scale === 0) return Infinity;
  const { spacing } = WEATHER_FEATURES[kind];
  const journey = kind === 'fog' ? 0 : JOURNEY_PIXELS;
  const now = minutes / SLOT_MINUTES;
  const cx = Math.floor(x / spacing);
  const cz = Math.floor(y / spacing);
  let nearest = Infinity;
  for (let born = Math.floor(now) - LIFE_SLOTS + 1; born <= now; born++) {
    const age = (now - born) / LIFE_SLOTS;
    // It grows at first and shrinks at the end.
    const size = scale * smoothstep(0, 0.3, age) * smoothstep(1, 0.7, age);
    for (let cell = 0; cell < 9; cell++) {
      const feature = weatherFeatureAt(kind, born, cx - 1 + (cell % 3), cz - 1 + Math.floor(cell / 3));
      if (!feature) continue;
      // Map rows count southwards.
      const east = feature.x + PREVAILING.east * journey * (age - 0.5);
      const south = feature.z - PREVAILING.north * journey * (age - 0.5);
      nearest = Math.min(nearest, Math.hypot(east - x, south - y) - feature.r * size);
    }
  }
  return nearest;
}

/** The weather at a map pixel, where storms and showers have positions and move with the wind. */
export function weatherAt(minutes: number, at: MapPixel, climate: Climate, season: Season): Weather {
  const skies = SKIES[climate];
  for (const { weather, sky } of mayCome(minutes, skies, season))
    if (awayFrom(sky, minutes, at, sizeOf(sky, skies)) < 0) return weather;
  const slot = Math.floor(minutes / SLOT_MINUTES);
  return dryWeather(
    seededRandom(slot * 31 + Math.floor(at.x / 12) * 7919 + Math.floor(at.y / 12) * 104_729)(),
    skies.wet,
  );
}

/** The weather of a whole climate zone: the same everywhere in it for a quarter of a day. */
export function weatherOfClimate(minutes: number, climate: Climate, season: Season): Weather {
  const random = seededRandom(Math.floor(minutes / SLOT_MINUTES) * 6151 + climate * 104_729);
  const skies = SKIES[climate];
  let dice = random();
  for (const { weather, sky, days } of mayCome(minutes, skies, season)) {
    dice -= days * (sky === 'fog' ? skies.fog : skies.wet);
    if (dice < 0) return weather;
  }
  return dryWeather(random(), skies.wet);
}

function dryWeather(dice: number, wet: number): Weather {
  const clear = dice + (1 - wet) * 0.5;
  return KINDS.find(({ comes }) => comes.sky === 'dry' && clear > comes.clearFrom)?.weather ?? 'overcast';
}

/** How near a thunderstorm is to a point outside of it: 0 out of range, 1 at its edge. */
export function stormAhead(minutes: number, at: MapPixel, climate: Climate, season: Season): number {
  const skies = SKIES[climate];
  if (season === 'winter' && skies.snow) return 0;
  return Math.min(
    1,
    Math.max(0, 1 - awayFrom('storm', minutes, at, sizeOf('storm', skies)) / STORM_RANGE_PIXELS),
  );
}
