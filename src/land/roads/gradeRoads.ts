/**
 * Shapes the ground under roads: level across their width, and dry where they cross water. An embankment carries them
 * through shallow water, a bridge over deep water.
 */

import { clamp, smoothstep } from '../../core/maths/scalar';
import { TILE_METRES, TILES_PER_PIXEL } from '../../core/units';
import type { Stroke } from './layRoads';
import type { WaysidePiece } from './wayside';

/** Tiles from a road's middle at which the ground has its natural height again. */
const SHOULDER_TILES = 4.5;
/**
 * Tiles before the pixel's edge over which the road returns to the natural height, as the neighbour continues from
 * there.
 */
const EDGE_TILES = 7;

/** Height above the sea in metres of embankments, and of bridges. */
const BANK_HEIGHT_M = 1.6;
const DECK_HEIGHT_M = 2.9;
/** Keeps the embankment below the ends of the deck. */
const ABOVE_BANK = 0.08;
/**
 * Half width of an embankment's top in tiles, metres that it falls per further tile, and half width of its foot in
 * tiles.
 */
const CREST = 1.05;
const FALL = 5;
const FOOT = 4.5;
/** The same for the end at the pixel's edge, where both neighbours build the same, slightly rounder embankment. */
const EXIT_CREST = 2.5;
/** Tiles from the pixel's edge from which the map pixel shapes embankments on its own. */
const OWN_MARGIN_TILES = 1;
/** Water deeper than BRIDGED_BELOW_M gets a bridge if it is at least MIN_SPANS tiles wide, with at most MAX_SPANS. */
const BRIDGED_BELOW_M = -1.1;
const MIN_SPANS = 3;
const MAX_SPANS = 11;
/** Wider roads are for carts; in tiles from the middle to the side. */
const CART_RADIUS_TILES = 0.5;
/** Tiles over which an embankment rises to a bridge, and minimum distance of a bridge from the pixel's edge. */
const RAMP = 4;
const FROM_EDGE = 8;

/** `heights` are column by column, `side` rows each, starting at (-1, -1). Returns the pieces of the bridges. */
export function gradeRoads(
  heights: Float32Array,
  side: number,
  strokes: readonly Stroke[],
  smooth = true,
): WaysidePiece[] {
  if (smooth) levelRoads(heights, side, strokes);
  const wet = heights.some((height) => height < BANK_HEIGHT_M);
  return wet ? strokes.flatMap((stroke) => leadThroughWater(heights, side, stroke)) : [];
}

/** Levels the ground across each road; along the road it still rises and falls. */
function levelRoads(heights: Float32Array, side: number, strokes: readonly Stroke[]): void {
  const nearest = new Float32Array(heights.length).fill(SHOULDER_TILES);
  const levels = new Float32Array(heights.length);
  const heightAt = (x: number, z: number) => {
    const column = clamp(Math.round(x) + 1, 0, side - 1);
    return heights[column * side + clamp(Math.round(z) + 1, 0, side - 1)]!;
  };
  for (const { points } of strokes) {
    for (let at = 0; at < points.length; at += 2) {
      const x = points[at]!;
      const z = points[at + 1]!;
      let level = 0;
      for (let beside = -8; beside <= 8; beside += 4) {
        const other = clamp(at + beside * 2, 0, points.length - 2);
        level += heightAt(points[other]!, points[other + 1]!) / 5;
      }
      for (let column = Math.max(0, Math.ceil(x - SHOULDER_TILES)); column <= x + SHOULDER_TILES; column++) {
        for (let row = Math.max(0, Math.ceil(z - SHOULDER_TILES)); row <= z + SHOULDER_TILES; row++) {
          if (column > TILES_PER_PIXEL || row > TILES_PER_PIXEL) break;
          const index = (column + 1) * side + row + 1;
          const far = Math.hypot(column - x, row - z);
          if (far >= nearest[index]!) continue;
          nearest[index] = far;
          levels[index] = level;
        }
      }
    }
  }
  for (let index = 0; index < heights.length; index++) {
    if (nearest[index]! >= SHOULDER_TILES) continue;
    const column = Math.floor(index / side) - 1;
    const row = (index % side) - 1;
    const inside = Math.min(column, row, TILES_PER_PIXEL - column, TILES_PER_PIXEL - row) / EDGE_TILES;
    const share =
      clamp((SHOULDER_TILES - nearest[index]!) / (SHOULDER_TILES - 1.5), 0, 1) * clamp(inside, 0, 1);
    heights[index]! += (levels[index]! - heights[index]!) * share * share * (3 - 2 * share);
  }
}

function leadThroughWater(heights: Float32Array, side: number, stroke: Stroke): WaysidePiece[] {
  const { points } = stroke;
  const count = points.length / 2;
  const heightAt = (step: number) => {
    const [x, z] = [points[step * 2]! + 1, points[step * 2 + 1]! + 1];
    return heights[clamp(Math.round(x), 0, side - 1) * side + clamp(Math.round(z), 0, side - 1)]!;
  };
  const bridge = count > 1 ? bridgeOver(points, count, heightAt) : null;
  const banks = new Map<number, number>();
  for (let step = 0; step < count; step++) {
    const away = bridge ? Math.max(bridge.from - step, step - bridge.to) : Infinity;
    // The deck overlaps the embankment by one step at both ends.
    if (away >= -1)
      banks.set(step, BANK_HEIGHT_M + (DECK_HEIGHT_M - BANK_HEIGHT_M) * smoothstep(RAMP * 2, 0, away));
  }
  for (const [step, high] of banks) {
    const x = points[step * 2]!;
    const z = points[step * 2 + 1]!;
    if (isAtEdge(x, z)) heap(heights, side, x, z, high, EXIT_CREST, -1);
    else heap(heights, side, x, z, high, CREST, OWN_MARGIN_TILES);
  }
  return bridge ? spansOf(stroke, bridge) : [];
}

const isAtEdge = (x: number, z: number): boolean =>
  Math.min(x, z, TILES_PER_PIXEL - x, TILES_PER_PIXEL - z) < 0.01;

interface Steps {
  readonly from: number;
  readonly to: number;
}

/** The widest deep water on the road, up to the maximum length of a bridge. Steps are half a tile. */
function bridgeOver(points: Float32Array, count: number, heightAt: (step: number) => number): Steps | null {
  let widest: Steps | null = null;
  let from = -1;
  for (let step = 0; step <= count; step++) {
    const x = points[step * 2] ?? 0;
    const z = points[step * 2 + 1] ?? 0;
    const inside = Math.min(x, z, TILES_PER_PIXEL - x, TILES_PER_PIXEL - z) >= FROM_EDGE;
    if (step < count && inside && heightAt(step) < BRIDGED_BELOW_M) {
      if (from < 0) from = step;
      continue;
    }
    if (from >= 0 && (!widest || step - from > widest.to - widest.from)) widest = { from, to: step };
    from = -1;
  }
  if (!widest) return null;
  const spans = Math.min(MAX_SPANS, Math.floor((widest.to - widest.from) / 2));
  if (spans < MIN_SPANS) return null;
  const first = Math.floor((widest.from + widest.to) / 2) - spans;
  return { from: first, to: first + spans * 2 };
}

function spansOf({ points, radius }: Stroke, { from, to }: Steps): WaysidePiece[] {
  const spans: WaysidePiece[] = [];
  for (let step = from; step < to; step += 2) {
    const [x0, z0, x1, z1] = [
      points[step * 2]!,
      points[step * 2 + 1]!,
      points[step * 2 + 4]!,
      points[step * 2 + 5]!,
    ];
    spans.push({
      kind: radius > CART_RADIUS_TILES ? 'stoneBridge' : 'woodenBridge',
      position: [((x0 + x1) / 2) * TILE_METRES, DECK_HEIGHT_M + ABOVE_BANK, ((z0 + z1) / 2) * TILE_METRES],
      yaw: Math.atan2(x1 - x0, z1 - z0),
    });
  }
  return spans;
}

/** Raises an embankment around a point, no nearer than `from` tiles to the map pixel's edge. */
function heap(
  heights: Float32Array,
  side: number,
  x: number,
  z: number,
  high: number,
  crest: number,
  from: number,
): void {
  const last = TILES_PER_PIXEL - from;
  for (let column = Math.max(from, Math.ceil(x - FOOT)); column <= Math.min(last, x + FOOT); column++) {
    for (let row = Math.max(from, Math.ceil(z - FOOT)); row <= Math.min(last, z + FOOT); row++) {
      const index = (column + 1) * side + row + 1;
      const beyond = Math.max(0, Math.hypot(column - x, row - z) - crest);
      heights[index] = Math.max(heights[index]!, high - beyond * FALL);
    }
  }
}
