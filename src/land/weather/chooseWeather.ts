/** Which weather lies over a point of the map: storms and showers that drift across the land, milder in dry climates. */

import { MINUTES_PER_DAY } from '../../core/clock';
import { CLIMATE, type Climate } from '../../core/codes/places';
import type { Season } from '../../core/codes/textures';
import { seededRandom } from '../../core/random';
import type { MapPixel } from '../../core/units';
import type { Weather } from './weather';
import { WEATHER_FEATURES, type WeatherFeatureKind, weatherFeatureAt } from './weatherMap';

/** Weather keeps for a quarter of a day. */
const SLOT_MINUTES = MINUTES_PER_DAY / 4;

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

function isUnder(kind: WeatherFeatureKind, slot: number, { x, y }: MapPixel, scale: number): boolean {
  if (scale === 0) return false;
  const { spacing } = WEATHER_FEATURES[kind];
  const cx = Math.floor(x / spacing);
  const cz = Math.floor(y / spacing);
  for (let row = cz - 1; row <= cz + 1; row++) {
    for (let column = cx - 1; column <= cx + 1; column++) {
      const feature = weatherFeatureAt(kind, slot, column, row);
      if (feature && Math.hypot(feature.x - x, feature.z - y) < feature.r * scale) return true;
    }
  }
  return false;
}

export function weatherAt(minutes: number, at: MapPixel, climate: Climate, season: Season): Weather {
  const slot = Math.floor(minutes / SLOT_MINUTES);
  const { wet, fog, snow } = SKIES[climate];
  const freezes = season === 'winter' && snow;
  if (freezes && isUnder('snow', slot, at, wet)) return 'snow';
  if (!freezes && isUnder('storm', slot, at, wet * 0.7)) return 'thunder';
  if (!freezes && isUnder('rain', slot, at, wet)) return 'rain';
  const hour = (minutes % MINUTES_PER_DAY) / 60;
  if (hour < 10 && isUnder('fog', slot, at, fog)) return 'fog';
  const random = seededRandom(slot * 31 + Math.floor(at.x / 12) * 7919 + Math.floor(at.y / 12) * 104_729);
  const clear = random() + (1 - wet) * 0.5;
  if (clear > 0.45) return 'sunny';
  return clear > 0.15 ? 'cloudy' : 'overcast';
}
