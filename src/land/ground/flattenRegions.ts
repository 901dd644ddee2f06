/** Levels generated land around places that need flat ground. */

import { ramp } from './blobs';
import { SHORE_BYTE } from './elevation';

export interface LevelRegion {
  readonly x0: number;
  readonly x1: number;
  readonly y0: number;
  readonly y1: number;
  /** Distance beyond the rectangle over which the effect fades. */
  readonly reach: number;
  level(): number;
}

function outside(value: number, low: number, high: number): number {
  return Math.max(low - value, value - high, 0);
}

/** Returns the new height. `out[0]` is set to the remaining fraction of the given one. */
export function flattenTowardRegions(
  regions: readonly LevelRegion[],
  x: number,
  y: number,
  height: number,
  out: number[] | Float32Array,
): number {
  let keep = 1;
  let weights = 0;
  let levels = 0;
  for (const region of regions) {
    const dx = outside(x, region.x0, region.x1);
    const dy = outside(y, region.y0, region.y1);
    if (dx >= region.reach || dy >= region.reach) continue;
    const far = Math.hypot(dx, dy);
    if (far >= region.reach) continue;
    const pull = 1 - ramp(far / region.reach);
    keep *= 1 - pull;
    weights += pull ** 4;
    levels += pull ** 4 * region.level();
  }
  if (keep === 1 || weights <= 0) {
    out[0] = 1;
    return height;
  }
  const target = levels / weights;
  // Land near the water is not raised.
  const lift = target > height ? ramp((height - SHORE_BYTE) / (target - SHORE_BYTE)) : 1;
  const share = (1 - keep) * lift;
  out[0] = 1 - share;
  return height + (target - height) * share;
}
