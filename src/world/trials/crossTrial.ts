/** Crosses map pixels eastwards and returns, to compare memory use with a page that stayed in place. */

import { MAP_PIXEL_METRES } from '../../core/units';
import type { WorldRuntime } from '../worldRuntime';

export async function crossTrial(world: WorldRuntime, pixels: number): Promise<Record<string, number>> {
  const begun = performance.now();
  world.skipsDrawing = true;
  world.landIsAwaited = true;
  // For 2 pixels the steps are 1, 1, -1, -1, which lead back to the first one.
  const steps = [...new Array<number>(pixels).fill(1), ...new Array<number>(pixels).fill(-1)];
  for (const step of steps) {
    const [x, y, z] = world.body.pos;
    world.body.place([x + step * MAP_PIXEL_METRES, y, z]);
    // The old height is kept until the land here is loaded, as the ground height is needed next.
    await world.until(() => world.groundIsLoaded && world.streamer.isComplete);
    const [east, , north] = world.body.pos;
    world.body.place([east, world.groundHeight(east, north) + 0.05, north]);
  }
  world.skipsDrawing = false;
  world.landIsAwaited = false;
  // Counts both directions, so twice `pixels`; the time includes the waits for land.
  return { crossed: steps.length, crossedMs: performance.now() - begun };
}
