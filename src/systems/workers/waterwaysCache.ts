/** Cache of rivers and streams, keyed by a hash of the land. Shared by workers, the map and later sessions. */

import { recordOf } from '../../core/loose';
import type { RainedMap, Waterways } from '../../land/water/waterways';
import { roadNetworkStore } from './roadNetworkStore';

/** All that the rivers depend on. */
type Land = Pick<RainedMap, 'heights' | 'climates' | 'places' | 'roads' | 'tracks'>;

const KEY = 'waterways';
/** Increase it when the same land gets other rivers. */
const CACHE_VERSION = 2;

function fingerprint({ heights, climates, places, roads, tracks }: Land): string {
  let hash = 0x811c9dc5;
  for (const plane of [heights, climates, places, roads, tracks])
    for (let at = 0; at < plane.length; at++) hash = Math.imul(hash ^ plane[at]!, 0x01000193);
  return `${CACHE_VERSION}:${(hash >>> 0).toString(16)}`;
}

export async function cachedWaterways(
  map: Land,
  lay: () => Waterways | Promise<Waterways>,
  networks = roadNetworkStore(),
): Promise<Waterways> {
  const land = fingerprint(map);
  const read = (kept: unknown): Waterways | null => {
    const { of, rivers, streams } = recordOf(kept);
    const isWhole = [rivers, streams].every(
      (plane) => plane instanceof Uint8Array && plane.length === map.heights.length,
    );
    return of === land && isWhole ? ({ rivers, streams } as Waterways) : null;
  };
  const known = read(await networks?.get(KEY));
  if (known) return known;
  const { rivers, streams } = await lay();
  // Another worker may have written it already.
  await networks?.update(KEY, (kept) => (read(kept) ? undefined : { of: land, rivers, streams }));
  return { rivers, streams };
}
