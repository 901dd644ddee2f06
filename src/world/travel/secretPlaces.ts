/** Undiscovered dungeons of a region. */

import { pick } from '../../core/random';
import { nameOfPlace } from '../../land/places/placeNames';
import type { WorldRuntime } from '../worldRuntime';

/** Returns a function that reveals a random one and returns its name, or null if all are known. */
export function secretPlace({ data, quests, streamer }: WorldRuntime): (() => string) | null {
  const { maps } = data;
  const { x, y } = streamer.current;
  const region = maps.getRegionIndex(x, y) ?? -1;
  const unknown = (maps.getRegion(region)?.mapTable ?? []).flatMap(
    ({ mapId, dungeonType, discovered }, place) =>
      dungeonType !== null && !discovered && !quests.knownPlaces.has(mapId) ? [{ mapId, place }] : [],
  );
  if (unknown.length === 0) return null;
  return () => {
    const { mapId, place } = pick(Math.random, unknown);
    quests.knownPlaces.add(mapId);
    return nameOfPlace(maps.getLocation(region, place));
  };
}
