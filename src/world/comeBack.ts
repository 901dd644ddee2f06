/** Stands the player where a save, or a mark, has them: in the open, in rooms or in a dungeon. */

import type { SavedPlace } from './savedPlace';
import type { WorldRuntime } from './worldRuntime';

const DOWN = [0, -1, 0] as const;
const DEEPEST = 300;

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
      const [x, y, z] = position;
      const isThere = scene.stage.collider.raycast([x, y + 1, z], DOWN, DEEPEST) < Infinity;
      return isThere ? { position, yaw: place.yaw } : scene.arrival(0);
    },
    outsideYaw: inside.outsideYaw,
  });
  world.control.camera.pitch = place.pitch;
}
