/** Rivers and streams of a map pixel, and their beds. */

import { RoadDirectionBits } from '../../core/codes/roads';
import { clamp } from '../../core/maths/scalar';
import { TILES_PER_PIXEL } from '../../core/units';
import { bend, type Point, type Stroke } from '../roads/layRoads';

/** Each field is a mask of RoadDirectionBits. */
export interface WaterMasks {
  readonly rivers: number;
  readonly streams: number;
}

/** Roads cross in the middle of a map pixel, so rivers keep away from it. In tiles from the south and west. */
const COURSE = TILES_PER_PIXEL / 2 + 27;
/** Tiles from the middle to the bank. */
const RIVER_RADIUS = 1.6;
const STREAM_RADIUS = 0.6;
/** Width of the valley beside a river in tiles, and its increase per metre of depth. */
const VALLEY_TILES = 3;
const VALLEY_TILES_PER_METRE = 0.35;
/** Depth of the bed in metres, and tiles from the map pixel's edge over which it reaches that depth. */
const BED_DEPTH_M = 1.2;
const BORDER_TILES = 3;

export function planWaters({ rivers, streams }: WaterMasks, px: number, py: number): Stroke[] {
  const salt = px * 37 + py * 13;
  return [...coursesOf(rivers, RIVER_RADIUS, salt), ...coursesOf(streams, STREAM_RADIUS, salt)];
}

const MEETING: Point = [COURSE, COURSE];

function coursesOf(mask: number, radius: number, salt: number): Stroke[] {
  const outlets = RoadDirectionBits.filter(({ bit }) => mask & bit).map(
    ({ dx, dy }): Point => [
      dx === 0 ? COURSE : (dx + 1) * (TILES_PER_PIXEL / 2),
      dy === 0 ? COURSE : (1 - dy) * (TILES_PER_PIXEL / 2),
    ],
  );
  const [one, other, ...more] = outlets;
  if (one && other && more.length === 0) return [bend(one, MEETING, other, radius, salt)];
  return outlets.map((outlet, index) => {
    const half: Point = [(outlet[0] + COURSE) / 2, (outlet[1] + COURSE) / 2];
    return bend(outlet, half, MEETING, radius, salt + index);
  });
}

/**
 * Digs the beds. `heights` are column by column, `side` rows each, starting at (-1, -1). A river falls evenly between
 * the heights of its ends, and cuts through higher land. At the pixel's edges the land stays as its neighbours have it.
 */
export function digBeds(heights: Float32Array, side: number, strokes: readonly Stroke[]): void {
  const depths = new Float32Array(strokes.length > 0 ? heights.length : 0);
  const heightAt = (points: Float32Array, at: number) =>
    heights[(Math.round(points[at]!) + 1) * side + Math.round(points[at + 1]!) + 1]!;
  for (const { points, radius } of strokes) {
    const last = points.length - 2;
    const [from, to] = [heightAt(points, 0), heightAt(points, last)];
    for (let at = 0; at <= last; at += 2) {
      const level = from + ((to - from) * at) / last;
      const cut = BED_DEPTH_M + Math.max(0, heightAt(points, at) - level);
      dig(depths, side, points[at]!, points[at + 1]!, cut, radius);
    }
  }
  for (let index = 0; index < depths.length; index++) {
    if (depths[index] === 0) continue;
    const column = Math.floor(index / side) - 1;
    const row = (index % side) - 1;
    const inside = Math.min(column, row, TILES_PER_PIXEL - column, TILES_PER_PIXEL - row);
    heights[index]! -= depths[index]! * clamp(inside / BORDER_TILES, 0, 1);
  }
}

/** Deeper beds have wider valleys. */
function dig(depths: Float32Array, side: number, x: number, z: number, cut: number, radius: number): void {
  const valley = VALLEY_TILES + cut * VALLEY_TILES_PER_METRE;
  const reach = radius + valley;
  for (let column = Math.max(0, Math.ceil(x - reach)); column <= x + reach; column++) {
    for (let row = Math.max(0, Math.ceil(z - reach)); row <= z + reach; row++) {
      if (column > TILES_PER_PIXEL || row > TILES_PER_PIXEL) break;
      const far = Math.max(0, Math.hypot(column - x, row - z) - radius) / valley;
      if (far >= 1) continue;
      const index = (column + 1) * side + row + 1;
      depths[index] = Math.max(depths[index]!, cut * (1 - far) * (1 - far));
    }
  }
}
