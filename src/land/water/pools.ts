/** Pools in marshes, each with its own level surface. */

import { clamp, mix } from '../../core/maths/scalar';
import { TILES_PER_PIXEL } from '../../core/units';
import { hashPoint } from '../ground/noise';
import type { Stroke } from '../roads/layRoads';

/** Number of positions tried on a map pixel; slopes have no pools. */
const HOLLOWS = 150;
/** Smallest and largest radius of a pool in tiles, and width of its shore. */
const [SMALLEST, LARGEST, SHORE] = [1, 3.8, 2.5];
/**
 * Maximum difference in height of the ground across a pool, and depth of the water below its lowest point, in metres.
 */
const [STEEP, LOWER] = [2.6, 0.2];
/** Tiles from the map pixel's edge, where the land must stay as its neighbours have it. */
const MARGIN = LARGEST * 2 + SHORE + 1;
/** A pool is drawn as this many overlapping circles, which gives it bays. */
const BAYS = 4;

/**
 * `heights` are column by column, `side` rows each, starting at (-1, -1). Returns the pools, to be painted as water.
 */
export function layPools(heights: Float32Array, side: number, px: number, py: number): Stroke[] {
  const pools: Stroke[] = [];
  for (let hollow = 0; hollow < HOLLOWS; hollow++) {
    const dice = (salt: number) => hashPoint(px * 64 + hollow, py, 780 + salt);
    const radius = mix(SMALLEST, LARGEST, dice(0) ** 1.5);
    const [x, z] = [dice(1), dice(2)].map((share) => mix(MARGIN, TILES_PER_PIXEL - MARGIN, share));
    const points = Float32Array.from({ length: BAYS * 2 }, (_, at) => {
      const off = (dice(3 + at) - 0.5) * radius * 2;
      return (at % 2 === 0 ? x! : z!) + off;
    });
    const pool = { points, radius };
    if (settle(heights, side, pool)) pools.push(pool);
  }
  return pools;
}

/** Levels the ground under a pool. Returns false if it is too steep. */
function settle(heights: Float32Array, side: number, { points, radius }: Stroke): boolean {
  const reach = radius + SHORE;
  const under: { readonly index: number; readonly off: number }[] = [];
  const across = [0, 1].map((axis) => points.filter((_, at) => at % 2 === axis));
  const [[west, east], [south, north]] = across.map((along) => [
    Math.ceil(Math.min(...along) - reach),
    Math.floor(Math.max(...along) + reach),
  ]) as [[number, number], [number, number]];
  let lowest = Number.POSITIVE_INFINITY;
  let highest = Number.NEGATIVE_INFINITY;
  for (let column = west; column <= east; column++) {
    for (let row = south; row <= north; row++) {
      let away = Number.POSITIVE_INFINITY;
      for (let at = 0; at < points.length; at += 2)
        away = Math.min(away, Math.hypot(column - points[at]!, row - points[at + 1]!));
      if (away >= reach) continue;
      const index = (column + 1) * side + row + 1;
      under.push({ index, off: clamp((away - radius) / SHORE, 0, 1) });
      if (away > radius) continue;
      lowest = Math.min(lowest, heights[index]!);
      highest = Math.max(highest, heights[index]!);
    }
  }
  if (!(highest - lowest < STEEP) || lowest < LOWER * 2) return false;
  for (const { index, off } of under) {
    heights[index] = mix(lowest - LOWER, heights[index]!, off * off * (3 - 2 * off));
  }
  return true;
}
