/** Changes points in place, without allocations. */

import type { MutableVec3, Vec3 } from '../units';
import { lengthOf } from './scalar';

export function copyPoint(to: MutableVec3, from: Vec3): void {
  to[0] = from[0];
  to[1] = from[1];
  to[2] = from[2];
}

export function shiftPoint(point: MutableVec3, dx: number, dy: number, dz: number): void {
  point[0] += dx;
  point[1] += dy;
  point[2] += dz;
}

/** Horizontal distance in metres; heights are ignored. */
export const flatDistance = (a: Vec3, b: Vec3): number => lengthOf(a[0] - b[0], a[2] - b[2]);

/** The point at `distance` from `from` in a direction. */
export const pointAlong = (from: Vec3, direction: Vec3, distance: number): MutableVec3 => [
  from[0] + direction[0] * distance,
  from[1] + direction[1] * distance,
  from[2] + direction[2] * distance,
];
