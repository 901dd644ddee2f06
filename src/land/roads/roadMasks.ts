/** The roads and tracks that cross a map pixel. */

import { RoadDirectionBits } from '../../core/codes/roads';
import { isOnMap, WORLD_WIDTH } from '../../core/units';

/** Each field is a mask of RoadDirectionBits. */
export interface RoadMasks {
  readonly roads: number;
  /** Corners that a diagonal road between two neighbours crosses. */
  readonly roadCorners: number;
  readonly paths: number;
  readonly pathCorners: number;
}

/** One byte per map pixel, rows southwards. */
export interface RoadPlanes {
  readonly roads: Uint8Array;
  readonly tracks: Uint8Array;
}

function at(plane: Uint8Array, x: number, y: number): number {
  return isOnMap(x, y) ? plane[y * WORLD_WIDTH + x]! : 0;
}

/** Directions in which roads and tracks leave a map pixel. */
export const waysAt = ({ roads, tracks }: RoadPlanes, x: number, y: number): number =>
  at(roads, x, y) | at(tracks, x, y);

/** Whether more than two roads or tracks meet. */
export function isCrossroads(planes: RoadPlanes, x: number, y: number): boolean {
  const ways = waysAt(planes, x, y);
  return RoadDirectionBits.filter(({ bit }) => ways & bit).length > 2;
}

/** As `waysAt`, for roads only. */
export const roadsAlone = ({ roads }: RoadPlanes, x: number, y: number): number => at(roads, x, y);

/**
 * Corners that are crossed: a road from the eastern neighbour to the southern one passes this pixel's south-eastern
 * corner.
 */
function cornersOf(plane: Uint8Array, x: number, y: number): number {
  let corners = 0;
  for (const { bit, dx, dy } of RoadDirectionBits) {
    if (dx === 0 || dy === 0) continue;
    const across = RoadDirectionBits.find((way) => way.dx === -dx && way.dy === dy)!;
    if (at(plane, x + dx, y) & across.bit) corners |= bit;
  }
  return corners;
}

/** Null if there is no road or track. */
export function roadMasksAt(planes: RoadPlanes, x: number, y: number): RoadMasks | null {
  const masks = {
    roads: at(planes.roads, x, y),
    roadCorners: cornersOf(planes.roads, x, y),
    paths: at(planes.tracks, x, y),
    pathCorners: cornersOf(planes.tracks, x, y),
  };
  return masks.roads || masks.roadCorners || masks.paths || masks.pathCorners ? masks : null;
}
