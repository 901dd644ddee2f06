/** The ground outdoors. */

import { GROUND } from '../core/codes/ground';
import { tileIndex } from '../core/groundGrid';
import { facing, TILE_METRES, TILES_PER_PIXEL, type Vec3 } from '../core/units';
import type { Uses } from './uses';

const TILE_INDEX_BITS = 0x3f;

/**
 * Ground tile at a scene position: one of GROUND or a transition between two. Grass if no land is loaded
 * there.
 */
export function tileAt({ streamer }: Uses<'streamer'>, x: number, z: number): number {
  const pixel = streamer.pixelAt(x, z);
  const corner = streamer.pixelTranslation(pixel.x, pixel.y);
  const tile = (metres: number) =>
    Math.min(TILES_PER_PIXEL - 1, Math.max(0, Math.floor(metres / TILE_METRES)));
  const tiles = streamer.at(pixel.x, pixel.y)?.ground?.tiles;
  return (tiles?.[tileIndex(tile(x - corner[0]), tile(z - corner[2]))] ?? GROUND.Grass) & TILE_INDEX_BITS;
}

/** The ground `metres` in front of the player. Null if it is under water. */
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
