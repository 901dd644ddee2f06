/** Stands the player where a save, or a mark, has them: in the open, in rooms or in a dungeon. */

import type { SavedPlace } from './savedPlace';
import type { WorldRuntime } from './worldRuntime';

export async function comeBack(world: WorldRuntime, place: SavedPlace): Promise<void> {
  const { bootExterior } = await import('./bootExterior');
  await bootExterior(world, place);
  const { inside } = place;
  if (!inside) return;
  const { bootDungeon } = await import('./bootDungeon');
  await bootDungeon(world, {
    pixel: place.pixel,
    buildingKey: inside.buildingKey,
    arrive: (scene) => {
      const position = scene.toScene(inside.position);
      // A dungeon may have changed its size since.
      const isThere = Number.isFinite(scene.stage.collider.groundHeight(position[0], position[2]));
      return isThere ? { position, yaw: place.yaw } : scene.arrival(0);
    },
    outsideYaw: inside.outsideYaw,
  });
  world.control.camera.pitch = place.pitch;
}
