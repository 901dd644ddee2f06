/** Levels the ground under a place, with a slope from there to the edge of the map pixel. */

import { HEIGHTS_PER_PIXEL } from '../../core/units';

/** In tiles from the map pixel's south-west corner. */
export interface LocationRect {
  readonly xMin: number;
  readonly xMax: number;
  readonly yMin: number;
  readonly yMax: number;
}

/** Weight of the level at a position along one axis: 1 inside the place, 0 at the pixel's edge. */
function pull(at: number, low: number, high: number): number {
  if (at < low) return at / low;
  return at > high ? (1 - at) / (1 - high) : 1;
}

export function flattenLocationRect(
  samples: Float32Array,
  level: number,
  rect: LocationRect,
  dim = HEIGHTS_PER_PIXEL,
): void {
  const side = 128;
  const last = dim - 1;
  for (let column = 0; column < dim; column++) {
    const across = pull(column / last, rect.xMin / side, rect.xMax / side);
    for (let row = 0; row < dim; row++) {
      const strength = across * pull(row / last, rect.yMin / side, rect.yMax / side);
      const index = row + column * dim;
      samples[index]! += (level - samples[index]!) * strength;
    }
  }
}
