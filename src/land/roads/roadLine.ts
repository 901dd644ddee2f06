/** The line of a road over several map pixels, for travellers who walk along it. */

import {
  type MapPixel,
  mapPixelOrigin,
  metresFromUnits,
  TILE_METRES,
  TILES_PER_PIXEL,
} from '../../core/units';
import { exitOf, planRoads, type Stroke } from './layRoads';
import { type RoadPlanes, roadMasksAt } from './roadMasks';

type Point = readonly [x: number, z: number];

/** Uses every eighth point of a stroke. */
const POINT_STEP = 8;
const MIDDLE: Point = [TILES_PER_PIXEL / 2, TILES_PER_PIXEL / 2];

/**
 * World metres along the road through map pixels; straight through places. It begins where the road enters the first map
 * pixel, so that travellers can join it where they are, and ends in the middle of the last. `first` and `end` limit the
 * answer to a part of it.
 */
export function roadLine(
  planes: RoadPlanes,
  pixels: readonly MapPixel[],
  isPlace: (x: number, y: number) => boolean,
  first = 0,
  end = pixels.length,
): readonly Point[] {
  return pixels.slice(first, end).flatMap((pixel, place) => {
    const { x, y } = pixel;
    const index = first + place;
    const before = pixels[index - 1];
    const next = pixels[index + 1];
    const masks = (before ?? next) && !isPlace(x, y) ? roadMasksAt(planes, x, y) : null;
    const points = masks
      ? through(
          planRoads(masks, null, x, y),
          before ? sideOf(pixel, before) : null,
          next ? sideOf(pixel, next) : null,
        )
      : [MIDDLE];
    const corner = mapPixelOrigin(x, y);
    return points.map(
      ([east, north]): Point => [
        metresFromUnits(corner.x) + east * TILE_METRES,
        metresFromUnits(corner.z) + north * TILE_METRES,
      ],
    );
  });
}

const sideOf = (at: MapPixel, other: MapPixel): Point => exitOf({ dx: other.x - at.x, dy: other.y - at.y });

/** In tiles: either one stroke leads from side to side, or two meet in the middle. */
function through(strokes: readonly Stroke[], from: Point | null, to: Point | null): readonly Point[] {
  if (!from) return to ? [...(lineFrom(strokes, to) ?? [to, MIDDLE])].reverse() : [MIDDLE];
  if (!to) return [...upToMiddle(lineFrom(strokes, from) ?? [from]), MIDDLE];
  const whole = between(strokes, from, to);
  if (whole) return whole;
  return [...(between(strokes, from, MIDDLE) ?? [from]), ...(between(strokes, MIDDLE, to) ?? [MIDDLE, to])];
}

/** The road from a side of the map pixel up to its other end. */
function lineFrom(strokes: readonly Stroke[], side: Point): readonly Point[] | null {
  for (const { points } of strokes) {
    const last = points.length - 2;
    if (last > 0 && isAt(points, 0, side)) return pointsOf(points);
    if (last > 0 && isAt(points, last, side)) return pointsOf(points).reverse();
  }
  return null;
}

function upToMiddle(line: readonly Point[]): readonly Point[] {
  const away = line.map(([x, z]) => Math.hypot(x - MIDDLE[0], z - MIDDLE[1]));
  return line.slice(0, away.indexOf(Math.min(...away)));
}

function between(strokes: readonly Stroke[], from: Point, to: Point): readonly Point[] | null {
  for (const { points } of strokes) {
    const last = points.length - 2;
    if (isAt(points, 0, from) && isAt(points, last, to)) return pointsOf(points);
    if (isAt(points, 0, to) && isAt(points, last, from)) return pointsOf(points).reverse();
  }
  return null;
}

function pointsOf(points: Float32Array): Point[] {
  const last = points.length - 2;
  const line: Point[] = [];
  for (let at = 0; at < last; at += POINT_STEP * 2) line.push([points[at]!, points[at + 1]!]);
  return [...line, [points[last]!, points[last + 1]!]];
}

const isAt = (points: Float32Array, at: number, [x, z]: Point): boolean =>
  Math.abs(points[at]! - x) + Math.abs(points[at + 1]! - z) < 0.1;
