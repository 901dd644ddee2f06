/** Lowers the ground of a port where its blocks have water, so that ships can enter from the open sea. */

import { GROUND } from '../../core/codes/ground';
import { heightIndex, tileIndex } from '../../core/groundGrid';
import { clamp } from '../../core/maths/scalar';
import { HEIGHTS_PER_PIXEL, TILES_PER_PIXEL } from '../../core/units';
import type { LocationRect } from './flatten';

/** Height of quays above the sea. Models of ships and piers depend on it. */
export const QUAY_METRES = 1.6;
const HARBOUR_BED = -5;

/** Lowers the harbour bed. `natural` are the heights before the place was levelled. */
export function dredge(
  heights: Float32Array,
  natural: Float32Array,
  rect: LocationRect,
  tiles: Uint8Array,
): void {
  // Outside the place its outermost tiles continue.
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
