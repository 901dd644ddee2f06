/** Where there is water: coarse for the whole map, and fine for loaded map pixels. */

import { MAP_PIXEL_METRES, pixelKey } from '../../core/units';
import { SHORE_BYTE } from '../ground/elevation';
import type { CoarseSource } from '../ground/heightSource';

/** Cells along one side of a map pixel. */
export const WATER_CELLS = 64;
const CELL_METRES = MAP_PIXEL_METRES / WATER_CELLS;

/** Fine water mask of one map pixel; rows northwards. */
export interface WaterPlane {
  /** Frame of the world to which it belongs; that of the map if undefined. */
  readonly f?: string;
  readonly px: number;
  readonly py: number;
  /** 0 dry, 1 water, 2 water over a carved bed. */
  readonly cells: Uint8Array;
  /** Metres to the nearest land, as far as known; 0 on land. */
  readonly distance: Float32Array;
}

export class WaterMask {
  readonly loaded = true;
  readonly hasFineWaterMask = true;
  readonly #heights: CoarseSource;
  readonly #planes = new Map<string, WaterPlane>();

  constructor(heights: CoarseSource) {
    this.#heights = heights;
  }

  /** Whether the map has open sea here. */
  holdsSea(x: number, y: number): boolean {
    return this.#heights.getHeightMapValue(x, y) < SHORE_BYTE;
  }

  mapPixelHasFineWaterCells(x: number, y: number): boolean {
    return this.#planes.get(pixelKey(x, y))?.cells.some((cell) => cell !== 0) ?? false;
  }

  mapPixelHasWaterCells(x: number, y: number): boolean {
    return this.#planes.has(pixelKey(x, y)) ? this.mapPixelHasFineWaterCells(x, y) : this.holdsSea(x, y);
  }

  mapPixelOrCardinalNeighborHasWaterCells(x: number, y: number): boolean {
    return (
      this.mapPixelHasWaterCells(x, y) ||
      this.mapPixelHasWaterCells(x + 1, y) ||
      this.mapPixelHasWaterCells(x - 1, y) ||
      this.mapPixelHasWaterCells(x, y + 1) ||
      this.mapPixelHasWaterCells(x, y - 1)
    );
  }

  mapPixelHasLandCells(x: number, y: number): boolean {
    const plane = this.#planes.get(pixelKey(x, y));
    return plane ? plane.cells.some((cell) => cell === 0) : !this.holdsSea(x, y);
  }

  /** Metres from a point to the nearest land: from the fine mask if it knows it, else from the map. */
  sampleDistanceMeters(x: number, y: number, lx: number, lz: number): number {
    const plane = this.#planes.get(pixelKey(x, y));
    const near = plane?.distance[cellAt(lx, lz)] ?? 0;
    if (plane && near < MAP_PIXEL_METRES / 4) return near;
    return this.holdsSea(x, y) ? Math.max(near, this.#coarseDistance(x, y)) : near;
  }

  /** Signed distance to the nearest shore in metres; positive on water. */
  sampleEdgeDistanceMeters(x: number, y: number, lx: number, lz: number): number {
    return this.isWaterAt(x, y, lx, lz)
      ? this.sampleDistanceMeters(x, y, lx, lz)
      : -this.#landDistance(x, y, lx, lz);
  }

  /** As `sampleEdgeDistanceMeters`, within this map pixel only. */
  sampleLocalEdgeDistanceMeters(x: number, y: number, lx: number, lz: number): number {
    const plane = this.#planes.get(pixelKey(x, y));
    const cell = cellAt(lx, lz);
    return plane?.cells[cell] ? plane.distance[cell]! : -this.#landDistance(x, y, lx, lz);
  }

  isWaterAt(x: number, y: number, lx: number, lz: number): boolean {
    const plane = this.#planes.get(pixelKey(x, y));
    return plane ? plane.cells[cellAt(lx, lz)] !== 0 : this.holdsSea(x, y);
  }

  isCarvedWater(x: number, y: number, lx: number, lz: number): boolean {
    return this.#planes.get(pixelKey(x, y))?.cells[cellAt(lx, lz)] === 2;
  }

  #landDistance(x: number, y: number, lx: number, lz: number): number {
    const cells = this.#planes.get(pixelKey(x, y))?.cells;
    if (!cells) return MAP_PIXEL_METRES;
    let nearest = MAP_PIXEL_METRES;
    for (const [cell, kind] of cells.entries()) {
      if (kind === 0) continue;
      const dx = ((cell % WATER_CELLS) + 0.5) * CELL_METRES - lx;
      const dz = (Math.floor(cell / WATER_CELLS) + 0.5) * CELL_METRES - lz;
      nearest = Math.min(nearest, Math.hypot(dx, dz));
    }
    return nearest;
  }

  /** Distance to land in metres, counted in map pixels of sea; searches up to ten map pixels away. */
  #coarseDistance(x: number, y: number): number {
    for (let reach = 1; reach <= 10; reach++) {
      for (let step = -reach; step <= reach; step++) {
        const ring = [
          [x + step, y - reach],
          [x + step, y + reach],
          [x - reach, y + step],
          [x + reach, y + step],
        ] as const;
        if (ring.some(([px, py]) => !this.holdsSea(px, py))) return (reach - 0.5) * MAP_PIXEL_METRES;
      }
    }
    return 10 * MAP_PIXEL_METRES;
  }

  /** Part of WaterBakeContext. Nothing to prepare: the coarse map is always available. */
  prepare(_x: number, _y: number): void {}

  exportPlanes(x: number, y: number): WaterPlane[] {
    const plane = this.#planes.get(pixelKey(x, y));
    return plane ? [plane] : [];
  }

  adoptPlanes(planes: readonly WaterPlane[] = []): void {
    for (const plane of planes) this.#planes.set(pixelKey(plane.px, plane.py), plane);
  }

  /** Removes planes that are further than `reach` map pixels from (x, y). */
  evictOutside(x: number, y: number, reach: number): void {
    for (const [key, { px, py }] of this.#planes) {
      if (Math.max(Math.abs(px - x), Math.abs(py - y)) > reach) this.#planes.delete(key);
    }
  }
}

function cellAt(lx: number, lz: number): number {
  const column = Math.min(Math.max(Math.floor(lx / CELL_METRES), 0), WATER_CELLS - 1);
  const row = Math.min(Math.max(Math.floor(lz / CELL_METRES), 0), WATER_CELLS - 1);
  return row * WATER_CELLS + column;
}

/** Frame of the waters outside the map. */
export const OUTER_FRAME = 'ether';
