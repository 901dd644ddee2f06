/** Where a part of a scene stands: a point and a turn about the upright axis. */

import type { MutableVec3, Vec3 } from '../core/units';

export interface Place {
  readonly position: Vec3;
  readonly yaw: number;
}

export const AT_ORIGIN: Place = { position: [0, 0, 0], yaw: 0 };

/** A direction after a turn about the upright axis. */
export function turned([x, y, z]: Vec3, yaw: number): MutableVec3 {
  const sin = Math.sin(yaw);
  const cos = Math.cos(yaw);
  return [x * cos + z * sin, y, z * cos - x * sin];
}

/** A point of the part, as its surroundings see it. */
export function placedPoint(point: Vec3, { position, yaw }: Place): MutableVec3 {
  const at = turned(point, yaw);
  at[0] += position[0];
  at[1] += position[1];
  at[2] += position[2];
  return at;
}

/** A thing that stands in a part which itself stands somewhere. */
export function placedIn(inner: Place, outer: Place): Place {
  return { position: placedPoint(inner.position, outer), yaw: inner.yaw + outer.yaw };
}

/** Writes the column-major matrix of a place. */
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
