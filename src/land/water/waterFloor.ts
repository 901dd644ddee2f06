/** The bed under the water of a map pixel: 65 x 65 heights, rows northwards. */

import { clamp } from '../../core/maths/scalar';
import { MAP_PIXEL_METRES } from '../../core/units';

export const FLOOR_QUADS = 64;
export const FLOOR_POINTS = FLOOR_QUADS + 1;

export interface WaterFloor {
  readonly vertexLocalY: Float32Array | null;
  /** Which quads are under water; all of them if it is missing. */
  readonly floorQuadWater?: Uint8Array;
}

/**
 * Height of the bed. Null outside the pixel, on dry quads and without a floor. Each quad is split from south-west to
 * north-east.
 */
export function waterFloorHeightAt(floor: WaterFloor | null, lx: number, lz: number): number | null {
  const heights = floor?.vertexLocalY;
  if (!heights) return null;
  const fx = lx / MAP_PIXEL_METRES;
  const fz = lz / MAP_PIXEL_METRES;
  if (!(fx >= 0 && fx <= 1 && fz >= 0 && fz <= 1)) return null;
  const column = clamp(Math.floor(fx * FLOOR_QUADS), 0, FLOOR_QUADS - 1);
  const row = clamp(Math.floor(fz * FLOOR_QUADS), 0, FLOOR_QUADS - 1);
  if (floor.floorQuadWater && !floor.floorQuadWater[row * FLOOR_QUADS + column]) return null;
  const a = clamp(fx * FLOOR_QUADS - column, 0, 1);
  const b = clamp(fz * FLOOR_QUADS - row, 0, 1);
  const at = row * FLOOR_POINTS + column;
  const southWest = heights[at]!;
  const northEast = heights[at + FLOOR_POINTS + 1]!;
  return a >= b
    ? southWest * (1 - a) + heights[at + 1]! * (a - b) + northEast * b
    : southWest * (1 - b) + heights[at + FLOOR_POINTS]! * (b - a) + northEast * a;
}
