/** Returns the player to a saved place or a recall mark, outdoors or inside. */

import type { Vec3 } from '../core/units';
import { isEnclosed } from '../physics/isEnclosed';
import type { SolidWorld } from '../physics/solidWorld';
import { beforeTown, movedTo } from './landings';
import type { SavedPlace } from './savedPlace';
import type { WorldRuntime } from './worldRuntime';

const DOWN = [0, -1, 0] as const;
const MAX_DEPTH_M = 300;

/**
 * `name` is what `placeName` returned there. In old saves, it finds places that have been moved to another map pixel
 * since.
 */
export async function returnToPlace(world: WorldRuntime, place: SavedPlace, name: string): Promise<void> {
  const { inside } = place;
  const moved = inside && movedTo(world.data.maps, place.pixel, inside.town ?? name.split(', ').at(-1)!);
  if (moved) {
    await world.moveTo(beforeTown(world.data, moved));
    return;
  }
  const [{ bootExterior }, { bootDungeon }] = await Promise.all([
    import('./bootExterior'),
    import('./bootDungeon'),
  ]);
  const goInside = inside
    ? () =>
        bootDungeon(world, {
          pixel: place.pixel,
          buildingKey: inside.buildingKey,
          arrive: (scene) => {
            const position = scene.toScene(inside.position);
            return isInRoom(scene.stage.collider, position) ? { position, yaw: place.yaw } : scene.arrival(0);
          },
          outsideYaw: inside.outsideYaw,
        })
    : undefined;
  await bootExterior(world, place, goInside);
  if (place.holds) world.control.climber.holdAgain(place.yaw);
}

/**
 * The rooms may have changed since the save. Inside rock, a ray downwards hits nothing or the back of a
 * ceiling.
 */
function isInRoom(collider: SolidWorld, at: Vec3): boolean {
  const { dist, back } = collider.raycastHit([at[0], at[1] + 1, at[2]], DOWN, MAX_DEPTH_M);
  return dist < Infinity && !back && !isEnclosed(collider, at);
}
