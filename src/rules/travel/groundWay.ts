/** Finds a way on foot over open land, tile by tile: around cliffs, steep mountains and deep water. */

import { lengthOf } from '../../core/maths/scalar';
import { MinHeap } from '../../core/minHeap';
import { TILE_METRES } from '../../core/units';
import type { Point } from './aroundPlace';

/** Effort per metre on the tile at a column and row; Infinity on tiles that block the way. Level open land has 1. */
export type Effort = (column: number, row: number) => number;

/** Tiles beyond both ends in which a detour is searched. */
const MARGIN_TILES = 128;
/** Tiles with at most this effort are crossed in a straight line. */
const EASY = 1.5;
const STEPS = [
  [0, 1, 1],
  [1, 1, Math.SQRT2],
  [1, 0, 1],
  [1, -1, Math.SQRT2],
  [0, -1, 1],
  [-1, -1, Math.SQRT2],
  [-1, 0, 1],
  [-1, 1, Math.SQRT2],
] as const;

const tileOf = (metres: number) => Math.floor(metres / TILE_METRES);

/** The corners to walk by, `to` included. Null if there is no way. */
export function groundWay(from: Point, to: Point, effort: Effort): readonly Point[] | null {
  const [fromColumn, fromRow, toColumn, toRow] = [
    tileOf(from[0]),
    tileOf(from[1]),
    tileOf(to[0]),
    tileOf(to[1]),
  ];
  const west = Math.min(fromColumn, toColumn) - MARGIN_TILES;
  const south = Math.min(fromRow, toRow) - MARGIN_TILES;
  const columns = Math.abs(fromColumn - toColumn) + 2 * MARGIN_TILES + 1;
  const rows = Math.abs(fromRow - toRow) + 2 * MARGIN_TILES + 1;
  const efforts = new Float32Array(columns * rows);
  const effortAt = (tile: number) => {
    efforts[tile] ||= Math.max(1, effort(west + (tile % columns), south + Math.floor(tile / columns)));
    return efforts[tile]!;
  };
  const here = (fromRow - south) * columns + fromColumn - west;
  const there = (toRow - south) * columns + toColumn - west;
  const spent = new Float32Array(efforts.length).fill(Infinity);
  const before = new Int32Array(efforts.length).fill(-1);
  const open = new MinHeap();
  const done = new Uint8Array(efforts.length);
  // Searched backwards: unreachable places are mostly small, such as a ledge or an islet.
  if (effortAt(there) === Infinity) return null;
  // The traveller stands here, so it is possible.
  efforts[here] = 1;
  spent[there] = 0;
  open.push(there, 0);
  for (let tile = open.pop(); tile !== here; tile = open.pop()) {
    if (tile < 0) return null;
    if (done[tile]) continue;
    done[tile] = 1;
    const column = tile % columns;
    const row = Math.floor(tile / columns);
    for (const [dx, dz, length] of STEPS) {
      const [x, z] = [column + dx, row + dz];
      if (x < 0 || z < 0 || x >= columns || z >= rows) continue;
      const next = tile + dx + dz * columns;
      // A step past the corner of a cliff is as hard as one over it. Along a road it is free.
      const isSide = dx !== 0 && dz !== 0 && effortAt(tile) + effortAt(next) > 2;
      const beside = isSide ? Math.max(effortAt(tile + dx), effortAt(tile + dz * columns)) : 0;
      const cost = spent[tile]! + length * Math.max(effortAt(next), beside);
      if (cost >= spent[next]!) continue;
      spent[next] = cost;
      before[next] = tile;
      open.push(next, cost + lengthOf(x + west - fromColumn, z + south - fromRow));
    }
  }
  const tiles: number[] = [];
  for (let tile = here; tile >= 0; tile = before[tile]!) tiles.push(tile);
  const middles = tiles.map(
    (tile): Point => [
      (west + (tile % columns) + 0.5) * TILE_METRES,
      (south + Math.floor(tile / columns) + 0.5) * TILE_METRES,
    ],
  );
  const isEasy = (x: number, z: number) => effortAt((tileOf(z) - south) * columns + tileOf(x) - west) <= EASY;
  const corners = straighten([...middles.slice(0, -1), to], isEasy);
  return corners.length > 1 ? corners.slice(1) : corners;
}

/** Leaves out points between which the land is easy. */
function straighten(points: readonly Point[], isEasy: (x: number, z: number) => boolean): readonly Point[] {
  const corners: Point[] = [];
  for (let at = 0; at < points.length; ) {
    const from = points[at]!;
    corners.push(from);
    let next = at + 1;
    while (next + 1 < points.length && isEasyLine(from, points[next + 1]!, isEasy)) next++;
    at = next;
  }
  return corners;
}

function isEasyLine([x, z]: Point, [toX, toZ]: Point, isEasy: (x: number, z: number) => boolean): boolean {
  const steps = Math.ceil((lengthOf(toX - x, toZ - z) / TILE_METRES) * 2);
  for (let step = 0; step <= steps; step++)
    if (!isEasy(x + ((toX - x) * step) / steps, z + ((toZ - z) * step) / steps)) return false;
  return true;
}
