/** The map pixel of a place. Longitude counts eastwards and latitude northwards, both in 128ths of a map pixel. */

import { type MapPixel, TILES_PER_PIXEL, WORLD_HEIGHT } from '../../core/units';

export function mapPixelOf(row: { readonly longitude: number; readonly latitude: number }): MapPixel {
  return {
    x: Math.floor(row.longitude / TILES_PER_PIXEL),
    y: WORLD_HEIGHT - 1 - Math.floor(row.latitude / TILES_PER_PIXEL),
  };
}

/** Longitude and latitude of the middle of a map pixel. */
export function coordinatesOf({ x, y }: MapPixel): { readonly longitude: number; readonly latitude: number } {
  return {
    longitude: x * TILES_PER_PIXEL + TILES_PER_PIXEL / 2,
    latitude: (WORLD_HEIGHT - 1 - y) * TILES_PER_PIXEL + TILES_PER_PIXEL / 2,
  };
}
