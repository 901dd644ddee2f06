/** Where a place lies: longitude counts eastwards, latitude northwards, both in 128ths of a map pixel. */

import { type MapPixel, TILES_PER_PIXEL, WORLD_HEIGHT } from '../../core/units';
import type { MapTableData } from '../records';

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

/** A region's directory of places, as patches may extend it. */
export interface MapTable {
  locationCount: number;
  readonly mapNames: string[];
  readonly mapTable: MapTableData[];
  /** Place in the lists by map id, and by name; of two alike the first counts. */
  readonly mapIdLookup: Map<number, number>;
  readonly mapNameLookup: Map<string, number>;
}

/** Takes over the places that a patched copy of a table has beyond this one's. */
export function appendMapTableLocations(source: MapTable, target: MapTable): void {
  for (let n = target.locationCount; n < source.locationCount; n++) {
    const name = source.mapNames[n];
    const row = source.mapTable[n];
    if (name === undefined || !row) return;
    target.mapNames.push(name);
    target.mapTable.push(row);
    if (!target.mapIdLookup.has(row.mapId)) target.mapIdLookup.set(row.mapId, n);
    if (!target.mapNameLookup.has(name)) target.mapNameLookup.set(name, n);
    target.locationCount = n + 1;
  }
}
