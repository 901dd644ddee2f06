/** Places as the map of the land knows them, and how one finds them by name. */

import type { MapPixel } from '../../core/units';

export type PlaceKind = 'dungeons' | 'temples' | 'homes' | 'towns' | 'spots' | 'mates';

export interface MapPlace {
  readonly name: string;
  readonly region: string;
  readonly kind: PlaceKind;
  /** Towns: 1 a village, 2 a hamlet with a market, 3 a city. */
  readonly rank: number;
  readonly pixel: MapPixel;
  /** What the player knows of the ground there. */
  readonly about?: string;
  /** The quest that the player follows leads there. */
  readonly isGoal?: true;
}

const MOST_FOUND = 12;
/** A name that is so much less alike than the best one is not what was meant. */
const CUT_OFF = 0.75;

/** Steps from one word to another: letters to change, add or leave out. */
function distance(a: string, b: string): number {
  let before = Array.from({ length: b.length + 1 }, (_, index) => index);
  for (let i = 1; i <= a.length; i++) {
    const row = [i];
    for (let j = 1; j <= b.length; j++) {
      const swap = before[j - 1]! + (a[i - 1] === b[j - 1] ? 0 : 1);
      row.push(Math.min(swap, before[j]! + 1, row[j - 1]! + 1));
    }
    before = row;
  }
  return before[b.length]!;
}

/** From 0, nothing alike, to 1, the very name. */
function relevance(name: string, wanted: string): number {
  if (name === wanted) return 1;
  if (name.startsWith(wanted)) return 0.95;
  if (name.includes(` ${wanted}`)) return 0.9;
  if (name.includes(wanted)) return 0.8;
  // A slip of the fingers; a short text is like everything.
  if (wanted.length < 3) return 0;
  const start = name.slice(0, wanted.length + 1);
  return Math.max(0, 0.75 - distance(start, wanted) / wanted.length);
}

/** The places that a text may mean, the likeliest first. */
export function findPlaces<Place extends Pick<MapPlace, 'name'>>(
  places: readonly Place[],
  text: string,
  limit = MOST_FOUND,
): readonly Place[] {
  const wanted = text.trim().toLocaleLowerCase();
  if (!wanted) return [];
  const matches = places
    .map((place) => ({ place, match: relevance(place.name.toLocaleLowerCase(), wanted) }))
    .filter(({ match }) => match > 0.3)
    .sort((a, b) => b.match - a.match);
  const best = matches[0]?.match ?? 0;
  return matches
    .filter(({ match }) => match >= best * CUT_OFF)
    .slice(0, limit)
    .map(({ place }) => place);
}
