/** Rotates single bones of a pose about the axes of the body: a head to the side, hips into a stride. */

import type { Pose } from './tarnSkin';

/** Three quaternions: the parent's rotation in the body's frame, the requested rotation, and a temporary result. */
const work = new Float32Array(12);
const [CARRIER, WISH, BETWEEN] = [0, 4, 8] as const;

/** Rotates a bone and its descendants about an axis of the body: 0 to its left, 1 up, 2 ahead. */
export function turnBone({ turns, skeleton }: Pose, bone: number, axis: 0 | 1 | 2, radians: number): void {
  const own = bone * 4;
  work.fill(0);
  work[CARRIER + 3] = 1;
  work[WISH + axis] = Math.sin(radians / 2);
  work[WISH + 3] = Math.cos(radians / 2);
  for (let { parent } = skeleton.bones[bone]!; parent >= 0; parent = skeleton.bones[parent]!.parent) {
    times(work, BETWEEN, turns, parent * 4, work, CARRIER);
    work.copyWithin(CARRIER, BETWEEN, BETWEEN + 4);
  }
  times(work, BETWEEN, work, CARRIER, turns, own);
  times(turns, own, work, WISH, work, BETWEEN);
  for (let part = 0; part < 3; part++) work[CARRIER + part]! *= -1;
  times(work, BETWEEN, work, CARRIER, turns, own);
  for (let part = 0; part < 4; part++) turns[own + part] = work[BETWEEN + part]!;
}

/** Quaternion product. `out` must not overlap `a` or `b`. */
function times(
  out: Float32Array,
  to: number,
  a: Float32Array,
  left: number,
  b: Float32Array,
  right: number,
): void {
  const ax = a[left]!;
  const ay = a[left + 1]!;
  const az = a[left + 2]!;
  const aw = a[left + 3]!;
  const bx = b[right]!;
  const by = b[right + 1]!;
  const bz = b[right + 2]!;
  const bw = b[right + 3]!;
  out[to] = aw * bx + ax * bw + ay * bz - az * by;
  out[to + 1] = aw * by - ax * bz + ay * bw + az * bx;
  out[to + 2] = aw * bz + ax * by - ay * bx + az * bw;
  out[to + 3] = aw * bw - ax * bx - ay * by - az * bz;
}
