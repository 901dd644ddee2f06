/** What lies underfoot in the open: the tile of the land at a point of the scene. */

import { GROUND } from '../core/codes/ground';
import { tileIndex } from '../core/groundGrid';
import { TILE_METRES, TILES_PER_PIXEL } from '../core/units';
import type { WorldRuntime } from './worldRuntime';

const TILE_INDEX_BITS = 0x3f;

/** One of GROUND, or of the tiles between two of them; grass where no land stands yet. */
export function tileAt({ streamer }: WorldRuntime, x: number, z: number): number {
  const pixel = streamer.pixelAt(x, z);
  const corner = streamer.pixelTranslation(pixel.x, pixel.y);
  const tile = (metres: number) =>
    Math.min(TILES_PER_PIXEL - 1, Math.max(0, Math.floor(metres / TILE_METRES)));
  const tiles = streamer.at(pixel.x, pixel.y)?.ground?.tiles;
  return (tiles?.[tileIndex(tile(x - corner[0]), tile(z - corner[2]))] ?? GROUND.Grass) & TILE_INDEX_BITS;
}
