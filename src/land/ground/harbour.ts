/** Ports lie low, and where their blocks lay water, the ground sinks to let ships in from the open sea. */

import { GROUND } from '../../core/codes/ground';
import { heightIndex, tileIndex } from '../../core/groundGrid';
import { clamp } from '../../core/maths/scalar';
import { HEIGHTS_PER_PIXEL, TILES_PER_PIXEL } from '../../core/units';
import type { LocationRect } from './flatten';

/** Quays stand this far above the sea: whoever builds ships and piers counts on it. */
export const QUAY_METRES = 1.6;
const HARBOUR_BED = -5;

/** Sinks the harbour; `natural` are the heights from before the place was levelled. */
export function dredge(
  heights: Float32Array,
  natural: Float32Array,
  rect: LocationRect,
  tiles: Uint8Array,
): void {
  // Beyond the place goes on whatever its outermost tiles are.
  const isWater = (column: number, row: number): boolean =>
    tiles[tileIndex(clamp(column, rect.xMin, rect.xMax - 1), clamp(row, rect.yMin, rect.yMax - 1))] ===
    GROUND.Water;
  for (let column = 0; column < HEIGHTS_PER_PIXEL; column++) {
    for (let row = 0; row < HEIGHTS_PER_PIXEL; row++) {
      const [west, south] = [Math.max(0, column - 1), Math.max(0, row - 1)];
      const [east, north] = [Math.min(column, TILES_PER_PIXEL - 1), Math.min(row, TILES_PER_PIXEL - 1)];
      const afloat =
        isWater(west, south) && isWater(west, north) && isWater(east, south) && isWater(east, north);
      if (!afloat) continue;
      const index = heightIndex(column, row);
      heights[index] = Math.min(natural[index]!, HARBOUR_BED);
    }
  }
}
