/** Lowers the ground of the open sea, as the height file has no depths. */

import { clamp, smoothstep } from '../../core/maths/scalar';
import { MAP_PIXEL_METRES, TILE_METRES, TILES_PER_PIXEL, WORLD_HEIGHT, WORLD_WIDTH } from '../../core/units';
import { SHORE_BYTE } from '../ground/elevation';
import type { HeightSource } from '../ground/heightSource';
import { RING_SIDE } from '../ground/heights';
import { noiseAt } from '../ground/noise';
import { chamferDistanceField } from './chamfer';
import { deepWaterDepth } from './deepWaterDepth';

/** Depth of the deepest plains in metres. */
export const SEA_DEPTH = 200;
/** Heights of the file's own sea bed between which the calculated depth takes over. */
const SHELF_TOP = -9;
const SHELF_END = -24;
/** Depths change slowly: they are calculated at every eighth point and interpolated. */
const STEP = 8;
const GRID = TILES_PER_PIXEL / STEP + 3;

export class SeaBed {
  /** Distance to the nearest land in map pixels. */
  readonly #distance: Float32Array;
  readonly #depths = new Float32Array(GRID * GRID);

  constructor(heights: HeightSource) {
    const sea = new Uint8Array(WORLD_WIDTH * WORLD_HEIGHT);
    for (let y = 0; y < WORLD_HEIGHT; y++) {
      for (let x = 0; x < WORLD_WIDTH; x++) {
        sea[y * WORLD_WIDTH + x] = Number(heights.getHeightMapValue(x, y) < SHORE_BYTE);
      }
    }
    this.#distance = chamferDistanceField(sea, WORLD_WIDTH, WORLD_HEIGHT);
  }

  /** Metres from a point (in map pixels, y southwards) to the nearest land. */
  #shoreDistance(x: number, y: number): number {
    const left = clamp(Math.floor(x), 0, WORLD_WIDTH - 2);
    const top = clamp(Math.floor(y), 0, WORLD_HEIGHT - 2);
    const u = clamp(x - left, 0, 1);
    const v = clamp(y - top, 0, 1);
    const at = top * WORLD_WIDTH + left;
    const d = this.#distance;
    const upper = d[at]! * (1 - u) + d[at + 1]! * u;
    const lower = d[at + WORLD_WIDTH]! * (1 - u) + d[at + WORLD_WIDTH + 1]! * u;
    return (upper * (1 - v) + lower * v) * MAP_PIXEL_METRES;
  }

  /** `ringed` are the heights of the map pixel with their border. */
  lower(ringed: Float32Array, px: number, py: number, deepest = SEA_DEPTH): void {
    if (!ringed.some((height) => height < SHELF_TOP)) return;
    this.#fillDepths(px, py, deepest);
    for (let column = 0; column < RING_SIDE; column++) {
      const u = (column - 1) / STEP + 1;
      const left = Math.floor(u);
      for (let row = 0; row < RING_SIDE; row++) {
        const index = column * RING_SIDE + row;
        const height = ringed[index]!;
        if (height >= SHELF_TOP) continue;
        const v = (row - 1) / STEP + 1;
        const low = Math.floor(v);
        const at = left * GRID + low;
        const west = this.#depths[at]! + (this.#depths[at + 1]! - this.#depths[at]!) * (v - low);
        const east =
          this.#depths[at + GRID]! + (this.#depths[at + GRID + 1]! - this.#depths[at + GRID]!) * (v - low);
        const depth = west + (east - west) * (u - left);
        const share = smoothstep(SHELF_TOP, SHELF_END, height);
        ringed[index] = height + (Math.min(height, -depth) - height) * share;
      }
    }
  }

  #fillDepths(px: number, py: number, deepest: number): void {
    const west = px * MAP_PIXEL_METRES;
    const south = (WORLD_HEIGHT - 1 - py) * MAP_PIXEL_METRES;
    for (let column = 0; column < GRID; column++) {
      const x = west + (column - 1) * STEP * TILE_METRES;
      for (let row = 0; row < GRID; row++) {
        const z = south + (row - 1) * STEP * TILE_METRES;
        const distance = this.#shoreDistance(x / MAP_PIXEL_METRES, WORLD_HEIGHT - z / MAP_PIXEL_METRES - 1);
        const country = { roughness: noiseAt(x / 9000, z / 9000, 63), detail: 0.6 };
        this.#depths[column * GRID + row] = deepWaterDepth(x, z, { distance }, country, deepest);
      }
    }
  }
}
