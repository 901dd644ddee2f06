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

/** World metres from the middle of the first map pixel to that of the last; straight through places. */
export function roadLine(
  planes: RoadPlanes,
  pixels: readonly MapPixel[],
  isPlace: (x: number, y: number) => boolean,
): readonly Point[] {
  return pixels.flatMap((pixel, index) => {
    const { x, y } = pixel;
    const before = pixels[index - 1];
    const next = pixels[index + 1];
    const masks = before && next && !isPlace(x, y) ? roadMasksAt(planes, x, y) : null;
    const points =
      masks && before && next
        ? through(planRoads(masks, null, x, y), sideOf(pixel, before), sideOf(pixel, next))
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
function through(strokes: readonly Stroke[], from: Point, to: Point): readonly Point[] {
  const whole = between(strokes, from, to);
  if (whole) return whole;
  return [...(between(strokes, from, MIDDLE) ?? [from]), ...(between(strokes, MIDDLE, to) ?? [MIDDLE, to])];
}

function between(strokes: readonly Stroke[], from: Point, to: Point): readonly Point[] | null {
  for (const { points } of strokes) {
    const last = points.length - 2;
    const forwards = isAt(points, 0, from) && isAt(points, last, to);
    if (!forwards && !(isAt(points, 0, to) && isAt(points, last, from))) continue;
    const line: Point[] = [];
    for (let at = 0; at < last; at += POINT_STEP * 2) line.push([points[at]!, points[at + 1]!]);
    line.push([points[last]!, points[last + 1]!]);
    return forwards ? line : line.reverse();
  }
  return null;
}

const isAt = (points: Float32Array, at: number, [x, z]: Point): boolean =>
  Math.abs(points[at]! - x) + Math.abs(points[at + 1]! - z) < 0.1;
