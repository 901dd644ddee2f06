/** Which ways cross a map pixel. */

import { RoadDirectionBits } from '../../core/codes/roads';
import { WORLD_HEIGHT, WORLD_WIDTH } from '../../core/units';

/** Each field is a mask of RoadDirectionBits. */
export interface RoadMasks {
  readonly roads: number;
  /** Corners that a road between two neighbours cuts. */
  readonly roadCorners: number;
  readonly paths: number;
  readonly pathCorners: number;
}

/** One byte a map pixel, rows southwards. */
export interface RoadPlanes {
  readonly roads: Uint8Array;
  readonly tracks: Uint8Array;
}

function at(plane: Uint8Array, x: number, y: number): number {
  return x < 0 || y < 0 || x >= WORLD_WIDTH || y >= WORLD_HEIGHT ? 0 : plane[y * WORLD_WIDTH + x]!;
}

/** A way from the eastern neighbour to the southern one runs through this pixel's south-eastern corner. */
function cornersOf(plane: Uint8Array, x: number, y: number): number {
  let corners = 0;
  for (const { bit, dx, dy } of RoadDirectionBits) {
    if (dx === 0 || dy === 0) continue;
    const across = RoadDirectionBits.find((way) => way.dx === -dx && way.dy === dy)!;
    if (at(plane, x + dx, y) & across.bit) corners |= bit;
  }
  return corners;
}

/** Null where no way comes near. */
export function roadMasksAt(planes: RoadPlanes, x: number, y: number): RoadMasks | null {
  const masks = {
    roads: at(planes.roads, x, y),
    roadCorners: cornersOf(planes.roads, x, y),
    paths: at(planes.tracks, x, y),
    pathCorners: cornersOf(planes.tracks, x, y),
  };
  return masks.roads || masks.roadCorners || masks.paths || masks.pathCorners ? masks : null;
}
