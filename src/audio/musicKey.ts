/** Names the kind of music for a place: type of place and time of day, climate or weather. */

import { CLIMATE, DUNGEON, LOCATION } from '../core/codes/places';
import type { Weather } from '../land/weather/weather';

export interface MusicKeyInputs {
  readonly insideDungeon?: boolean;
  /** Null outside of dungeons. */
  readonly dungeonType?: number | null;
  readonly inLocationRect?: boolean;
  readonly locationType?: number | null;
  readonly isDay?: boolean;
  readonly climateIndex?: number;
  readonly weather?: Weather;
  readonly index?: number;
  /** 0 adds the climate, 1 day or night, other values also the weather. */
  readonly tail?: number;
}

function nameOf(table: Readonly<Record<string, number>>, value: number | null, otherwise: string): string {
  return Object.keys(table).find((name) => table[name] === value) ?? otherwise;
}

export function musicKey({
  insideDungeon = false,
  dungeonType = null,
  inLocationRect = false,
  locationType = null,
  isDay = true,
  climateIndex = CLIMATE.Sea,
  weather = 'sunny',
  index = 0,
  tail = 0,
}: MusicKeyInputs = {}): string {
  if (insideDungeon) return `${nameOf(DUNGEON, dungeonType, 'NoDungeon')}${index}`;
  const place = inLocationRect ? nameOf(LOCATION, locationType, 'None') : 'None';
  const half = isDay ? 'Day' : 'Night';
  const rest = tail === 0 ? nameOf(CLIMATE, climateIndex, 'None') : tail === 1 ? half : half + weather;
  return `${place}${rest}${index}`;
}
