/** What lies underfoot in the open. */

import { GROUND } from '../core/codes/ground';
import { tileIndex } from '../core/groundGrid';
import { facing, TILE_METRES, TILES_PER_PIXEL, type Vec3 } from '../core/units';
import type { Uses } from './uses';
import type { WorldRuntime } from './worldRuntime';

const TILE_INDEX_BITS = 0x3f;

/** The tile at a point of the scene: one of GROUND, or of the tiles between two of them; grass where no land stands yet. */
export function tileAt({ streamer }: WorldRuntime, x: number, z: number): number {
  const pixel = streamer.pixelAt(x, z);
  const corner = streamer.pixelTranslation(pixel.x, pixel.y);
  const tile = (metres: number) =>
    Math.min(TILES_PER_PIXEL - 1, Math.max(0, Math.floor(metres / TILE_METRES)));
  const tiles = streamer.at(pixel.x, pixel.y)?.ground?.tiles;
  return (tiles?.[tileIndex(tile(x - corner[0]), tile(z - corner[2]))] ?? GROUND.Grass) & TILE_INDEX_BITS;
}

/** The ground so many metres before the player; null where one would stand in water there, or on a deck. */
export function dryGroundAhead(
  world: Uses<'body' | 'control' | 'controller' | 'groundHeight'>,
  metres: number,
): Vec3 | null {
  const { body, control, controller } = world;
  const [east, , north] = facing(control.camera.yaw);
  const [x, z] = [body.pos[0] + east * metres, body.pos[2] + north * metres];
  const ground = world.groundHeight(x, z);
  return (controller.scene.waterAt(x, z) ?? -Infinity) > ground ? null : [x, ground, z];
}
