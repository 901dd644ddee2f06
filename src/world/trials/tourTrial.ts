/** Travels to named places, one after the other, to compare memory use with a page that stayed in place. */

import type { NamedPlaces } from '../namedPlaces';
import { moveToSpot } from '../placePlayer';
import type { WorldRuntime } from '../worldRuntime';

export async function tourTrial(
  world: WorldRuntime,
  places: NamedPlaces,
  names: readonly string[],
): Promise<Record<string, number>> {
  const begun = performance.now();
  for (const name of names) {
    const spot = places.find(name);
    if (!spot) throw new Error(`[trial] there is no place called ${name}`);
    await moveToSpot(world, spot);
    world.landIsAwaited = true;
    await world.until(() => world.streamer.isComplete);
    world.landIsAwaited = false;
    // The place is only drawn, and its textures only loaded, once the player sees it.
    await world.untilVisible();
  }
  return { visited: names.length, visitedMs: performance.now() - begun };
}
