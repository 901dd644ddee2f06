/** Places of the world map, and searching them by name and kind. */

import type { MapPixel } from '../../core/units';
import { searchable } from '../../text/searchable';
import { t } from '../../text/textManager';

export type PlaceKind = 'dungeons' | 'temples' | 'homes' | 'towns' | 'spots' | 'mates';

export interface MapPlace {
  readonly name: string;
  /** The name in the data folder, if it has one. The search finds it too. */
  readonly storedName?: string;
  readonly region: string;
  readonly kind: PlaceKind;
  /** Size of a town: 1 for villages, 2 for hamlets, 3 for cities. */
  readonly rank: number;
  readonly pixel: MapPixel;
  /** What the player knows about the land there. */
  readonly about?: string;
  /** The goal of the tracked quest. */
  readonly isGoal?: true;
}

/** Leaves out towns with a quest mark: "Yarbridge (your errand)" already names them. */
export function withoutErrandTowns(places: readonly MapPlace[]): MapPlace[] {
  const marks = places.filter(({ kind }) => kind === 'spots');
  return places.filter(
    ({ name, pixel: { x, y } }) =>
      !marks.some(
        ({ pixel, name: label }) =>
          pixel.x === x && pixel.y === y && label === t('quest.onMap', { place: name }),
      ),
  );
}

const MAX_RESULTS = 12;
/** Matches below this fraction of the best relevance are left out. */
const MIN_RELEVANCE = 0.75;

/** First letters of words. */
const WORD_START = /(?<=^| )\S/g;

/** Edit distance: letters to change, add or remove. */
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

/** From 0 for no similarity to 1 for an exact match. */
function relevance(name: string, wanted: string): number {
  if (name === wanted) return 1;
  if (name.startsWith(wanted)) return 0.95;
  if (name.includes(` ${wanted}`)) return 0.9;
  if (name.includes(wanted)) return 0.8;
  // Tolerates typing errors, but not in short texts, which would match everything.
  if (wanted.length < 3) return 0;
  const errors = [...name.matchAll(WORD_START)].map(({ index }) =>
    distance(name.slice(index, index + wanted.length + 1), wanted),
  );
  return Math.max(0, 0.75 - Math.min(...errors) / wanted.length);
}

/**
 * Places that match a text, best first. `kindOf` returns the word for a place's kind, such as "Bank". Matching names come
 * before matching kinds.
 */
export function findPlaces<Place extends Pick<MapPlace, 'name' | 'storedName'>>(
  places: readonly Place[],
  text: string,
  kindOf: (place: Place) => string,
): readonly Place[] {
  const wanted = searchable(text.trim());
  if (!wanted) return [];
  const matches = places
    .map((place) => {
      const names = new Set([place.name, place.storedName ?? place.name]);
      const match = Math.max(...[...names].map((text) => relevance(searchable(text), wanted)));
      const isOfKind = searchable(kindOf(place)).includes(wanted);
      return { place, match: isOfKind ? Math.max(match, MIN_RELEVANCE) : match };
    })
    .filter(({ match }) => match > 0.3)
    .sort((a, b) => b.match - a.match);
  const best = matches[0]?.match ?? 0;
  return matches
    .filter(({ match }) => match >= best * MIN_RELEVANCE)
    .slice(0, MAX_RESULTS)
    .map(({ place }) => place);
}
