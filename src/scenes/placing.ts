/** A position and a rotation around the vertical axis. */

import type { MutableVec3, Vec3 } from '../core/units';

export interface Place {
  readonly position: Vec3;
  readonly yaw: number;
}

export const AT_ORIGIN: Place = { position: [0, 0, 0], yaw: 0 };

/** Rotates a direction around the vertical axis. */
export function turned([x, y, z]: Vec3, yaw: number): MutableVec3 {
  const sin = Math.sin(yaw);
  const cos = Math.cos(yaw);
  return [x * cos + z * sin, y, z * cos - x * sin];
}

/** Converts a point from the part's coordinates to those around it. */
export function placedPoint(point: Vec3, { position, yaw }: Place): MutableVec3 {
  const at = turned(point, yaw);
  at[0] += position[0];
  at[1] += position[1];
  at[2] += position[2];
  return at;
}

/** The reverse of `placedPoint`. */
export const pointWithin = ([x, y, z]: Vec3, { position, yaw }: Place): MutableVec3 =>
  turned([x - position[0], y - position[1], z - position[2]], -yaw);

/** Converts a place from the part's coordinates to those around it. */
export function placedIn(inner: Place, outer: Place): Place {
  return { position: placedPoint(inner.position, outer), yaw: inner.yaw + outer.yaw };
}

/** Writes a place as a column-major matrix. */
export function placeMatrix(
  { position, yaw }: Place,
  into = new Float32Array(16),
): Float32Array<ArrayBuffer> {
  const sin = Math.sin(yaw);
  const cos = Math.cos(yaw);
  into.fill(0);
  into[0] = cos;
  into[2] = -sin;
  into[5] = 1;
  into[8] = sin;
  into[10] = cos;
  into[12] = position[0];
  into[13] = position[1];
  into[14] = position[2];
  into[15] = 1;
  return into;
}
