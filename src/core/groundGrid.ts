/** Height grid (129 x 129) and tile grid (128 x 128) of a map pixel, and the only way to index them. */

import { HEIGHTS_PER_PIXEL, MAP_PIXEL_METRES, TILES_PER_PIXEL } from './units';

export const HEIGHT_COUNT = HEIGHTS_PER_PIXEL * HEIGHTS_PER_PIXEL;
export const TILE_COUNT = TILES_PER_PIXEL * TILES_PER_PIXEL;

/** Index of the height at a column (eastwards) and row (northwards), both from 0 to 128. */
export function heightIndex(column: number, row: number): number {
  return column * HEIGHTS_PER_PIXEL + row;
}

/** Index of the tile at a column (eastwards) and row (northwards), both from 0 to 127. */
export function tileIndex(column: number, row: number): number {
  return row * TILES_PER_PIXEL + column;
}

/**
 * Ground height in metres. x and z are metres from the pixel's south-west corner, clamped to the pixel. Each tile is
 * two triangles that meet along its diagonal from south-west to north-east, so this is the same surface that is drawn
 * up close and walked on.
 */
export function groundHeightAt(heights: ArrayLike<number>, x: number, z: number): number {
  const scale = TILES_PER_PIXEL / MAP_PIXEL_METRES;
  const u = Math.min(Math.max(x * scale, 0), TILES_PER_PIXEL);
  const v = Math.min(Math.max(z * scale, 0), TILES_PER_PIXEL);
  const column = Math.min(Math.floor(u), TILES_PER_PIXEL - 1);
  const row = Math.min(Math.floor(v), TILES_PER_PIXEL - 1);
  const a = u - column;
  const b = v - row;
  const southWest = heights[heightIndex(column, row)]!;
  const northEast = heights[heightIndex(column + 1, row + 1)]!;
  if (a >= b) {
    const southEast = heights[heightIndex(column + 1, row)]!;
    return southWest * (1 - a) + southEast * (a - b) + northEast * b;
  }
  const northWest = heights[heightIndex(column, row + 1)]!;
  return southWest * (1 - b) + northWest * (b - a) + northEast * a;
}
