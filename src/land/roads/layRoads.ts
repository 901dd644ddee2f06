/**
 * Plans roads and paths of a map pixel: from its edges to the gates of the place on it, or through to the other side,
 * in gentle curves. Points are in tiles from the south-west corner.
 */

import { type GroundTile, isRoad } from '../../core/codes/ground';
import { RoadDirectionBits } from '../../core/codes/roads';
import { tileIndex } from '../../core/groundGrid';
import { TILES_PER_PIXEL } from '../../core/units';
import type { LocationRect } from '../ground/flatten';
import { noiseAt } from '../ground/noise';
import type { RoadMasks } from './roadMasks';

export interface Stroke {
  /** x, z of each point, at most half a tile apart. */
  readonly points: Float32Array;
  /** Tiles from the middle to the side. */
  readonly radius: number;
}

export interface RoadPlace {
  readonly rect: LocationRect;
  readonly tiles: Uint8Array;
}

const ROAD_RADIUS = 0.72;
const PATH_RADIUS = 0.36;
/** The paving in the middle of a road, which is missing in some parts. */
const PAVED_RADIUS = 0.4;
const PAVED_SHARE = 0.34;
const MIDDLE = TILES_PER_PIXEL / 2;
/** Maximum distance of a curve from the straight line, in tiles. */
const MAX_WANDER_TILES = 5;

export type Point = readonly [x: number, z: number];

/** Where a road in this direction leaves the pixel. Map rows run southwards, z northwards. */
export function exitOf({ dx, dy }: { readonly dx: number; readonly dy: number }): Point {
  return [MIDDLE + dx * MIDDLE, MIDDLE - dy * MIDDLE];
}

/** Where roads and tracks leave a map pixel or pass its corners. */
export const exitsOf = ({ roads, roadCorners, paths, pathCorners }: RoadMasks): readonly Point[] =>
  RoadDirectionBits.filter(({ bit }) => (roads | roadCorners | paths | pathCorners) & bit).map(exitOf);

/** The street at the side of a place where the road arrives, or the middle of that side. */
function gateOf({ rect, tiles }: RoadPlace, { dx, dy }: { readonly dx: number; readonly dy: number }): Point {
  const { xMin, xMax, yMin, yMax } = rect;
  const upright = dy === 0;
  const fixed = upright ? (dx > 0 ? xMax - 1 : xMin) : dy > 0 ? yMin : yMax - 1;
  const [low, high] = upright ? [yMin, yMax] : [xMin, xMax];
  const middle = (low + high) / 2;
  let best = middle;
  let least = Infinity;
  for (let along = low; along < high; along++) {
    const tile = tiles[upright ? tileIndex(fixed, along) : tileIndex(along, fixed)]!;
    const off = Math.abs(along + 0.5 - middle);
    if (!isRoad(tile & 0x3f) || off >= least) continue;
    least = off;
    best = along + 0.5;
  }
  return upright ? [dx > 0 ? xMax : xMin, best] : [best, dy > 0 ? yMin : yMax];
}

/**
 * A curve from one point to another with a third as control point. It does not wander at its ends, where other roads
 * continue.
 */
export function bend(from: Point, over: Point, to: Point, radius: number, salt: number): Stroke {
  const length =
    Math.hypot(over[0] - from[0], over[1] - from[1]) + Math.hypot(to[0] - over[0], to[1] - over[1]);
  const steps = Math.max(2, Math.ceil(length * 2));
  const points = new Float32Array((steps + 1) * 2);
  const across = [(to[1] - from[1]) / (length || 1), (from[0] - to[0]) / (length || 1)] as const;
  for (let step = 0; step <= steps; step++) {
    const t = step / steps;
    const a = (1 - t) * (1 - t);
    const b = 2 * t * (1 - t);
    const c = t * t;
    const ends = Math.sin(Math.PI * t) ** 2 * Math.min(1, length / 60);
    const aside = (noiseAt(t * length * 0.06, salt, 51) - 0.5) * 2 * MAX_WANDER_TILES * ends;
    points[step * 2] = a * from[0] + b * over[0] + c * to[0] + across[0] * aside;
    points[step * 2 + 1] = a * from[1] + b * over[1] + c * to[1] + across[1] * aside;
  }
  return { points, radius };
}

function strokesOf(
  mask: number,
  corners: number,
  radius: number,
  place: RoadPlace | null,
  salt: number,
  isCrossing: boolean,
): Stroke[] {
  const ways = RoadDirectionBits.filter(({ bit }) => mask & bit);
  const strokes: Stroke[] = [];
  if (place) {
    for (const way of ways) {
      const gate = gateOf(place, way);
      const exit = exitOf(way);
      // The last part leads straight to the gate.
      const upright = way.dy === 0;
      const reach = 14 * Math.sign(upright ? way.dx : -way.dy);
      const over: Point = upright ? [gate[0] + reach, gate[1]] : [gate[0], gate[1] + reach];
      strokes.push(bend(exit, over, gate, radius, salt + way.bit));
    }
  } else if (ways.length === 2 && !isCrossing) {
    strokes.push(bend(exitOf(ways[0]!), [MIDDLE, MIDDLE], exitOf(ways[1]!), radius, salt));
  } else {
    for (const way of ways) {
      const exit = exitOf(way);
      const half: Point = [(exit[0] + MIDDLE) / 2, (exit[1] + MIDDLE) / 2];
      strokes.push(bend(exit, half, [MIDDLE, MIDDLE], radius, salt + way.bit));
    }
  }
  for (const way of RoadDirectionBits) {
    if (!(corners & way.bit)) continue;
    const [x, z] = exitOf(way);
    strokes.push({ points: Float32Array.of(x, z), radius });
  }
  return strokes;
}

export function planRoads(masks: RoadMasks, place: RoadPlace | null, px: number, py: number): Stroke[] {
  const salt = px * 31 + py * 17;
  // Tracks end at the middle of the map pixel, so the road that they join must pass there.
  const isCrossing = RoadDirectionBits.filter(({ bit }) => (masks.roads | masks.paths) & bit).length > 2;
  return [
    ...strokesOf(masks.roads, masks.roadCorners, ROAD_RADIUS, place, salt, isCrossing),
    ...strokesOf(masks.paths, masks.pathCorners, PATH_RADIUS, place, salt + 0.5, isCrossing),
  ];
}

/** The paved middle of roads; tracks have none. */
export const pavingOf = (ways: readonly Stroke[]): Stroke[] =>
  ways.filter(({ radius }) => radius === ROAD_RADIUS).map(({ points }) => ({ points, radius: PAVED_RADIUS }));

/** Whether a road is still paved at a tile. */
export const isPaved = (px: number, py: number, column: number, row: number): boolean =>
  noiseAt((px * TILES_PER_PIXEL + column) / 7, (row - py * TILES_PER_PIXEL) / 7, 53) > PAVED_SHARE;

/** Paints roads or water into quarter tiles, `side` to a side, where `isFree` allows it. */
export function paintStrokes(
  quarters: Uint8Array,
  side: number,
  strokes: readonly Stroke[],
  surface: GroundTile,
  isFree: (column: number, row: number) => boolean,
): void {
  for (const { points, radius } of strokes) {
    const reach = radius * 2;
    for (let at = 0; at < points.length; at += 2) {
      const x = points[at]! * 2;
      const z = points[at + 1]! * 2;
      for (let column = Math.max(0, Math.floor(x - reach)); column <= x + reach && column < side; column++) {
        for (let row = Math.max(0, Math.floor(z - reach)); row <= z + reach && row < side; row++) {
          if (Math.hypot(column + 0.5 - x, row + 0.5 - z) > reach) continue;
          if (isFree(column >> 1, row >> 1)) quarters[row * side + column] = surface;
        }
      }
    }
  }
}
