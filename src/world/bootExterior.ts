/** Starts in the open: loaded when the player comes into the world there, by its one export. */

import { MAP_PIXEL_METRES } from '../core/units';
import type { Spot } from './namedPlaces';
import type { SavedPlace } from './savedPlace';
import type { WorldRuntime } from './worldRuntime';

/** Stands the player at a named spot, or where a save left them. */
export async function bootExterior(world: WorldRuntime, start: Spot | SavedPlace): Promise<void> {
  if ('outside' in start) {
    const [east, up, north] = start.outside;
    await world.arrive(start.pixel, ([x, y, z]) => [x + east, y + up, z + north], start.yaw, true);
    world.control.camera.pitch = start.pitch;
    return;
  }
  const middle = MAP_PIXEL_METRES / 2;
  await world.arrive(
    start.pixel,
    ([x, y, z]) => [x + middle + start.east, y, z + middle + start.north],
    start.yaw,
  );
}
