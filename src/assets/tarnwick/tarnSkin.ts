/** Skeletal animation: bone rotations at a time, and the matrices that move the vertices. */

import type { Clip, Skeleton } from './body';

/** Current pose: a quaternion for each bone, and the root's position. Allocated once, then changed in place. */
export interface Pose {
  readonly skeleton: Skeleton;
  readonly turns: Float32Array;
  readonly place: Float32Array;
}

/** The skeleton's rest pose. */
export function restPose(skeleton: Skeleton): Pose {
  const { bones } = skeleton;
  return {
    skeleton,
    turns: new Float32Array(bones.flatMap(({ turn }) => turn)),
    place: new Float32Array(bones[0]!.position),
  };
}

/** Numbers of a matrix: three rows of four. */
export const MATRIX = 12;

export function poseAt(skeleton: Skeleton, clip: Clip, seconds: number, out: Pose): void {
  const share = clip.repeats
    ? (((seconds / clip.seconds) % 1) + 1) % 1
    : Math.min(1, Math.max(0, seconds / clip.seconds));
  const at = share * (clip.moments - 1);
  const moment = Math.min(clip.moments - 2, Math.floor(at));
  const later = at - moment;
  const numbers = skeleton.bones.length * 4;
  const from = moment * numbers;
  for (let bone = 0; bone < numbers; bone += 4) {
    blendTurn(out.turns, bone, clip.turns, from + bone, clip.turns, from + numbers + bone, later);
  }
  for (let axis = 0; axis < 3; axis++) {
    const place = clip.places[moment * 3 + axis]!;
    out.place[axis] = place + (clip.places[moment * 3 + 3 + axis]! - place) * later;
  }
}

/** Interpolates two quaternions the shorter way. */
function blendTurn(
  out: Float32Array,
  at: number,
  a: Float32Array,
  from: number,
  b: Float32Array,
  to: number,
  share: number,
): void {
  const dot =
    a[from]! * b[to]! + a[from + 1]! * b[to + 1]! + a[from + 2]! * b[to + 2]! + a[from + 3]! * b[to + 3]!;
  const rest = 1 - share;
  const other = dot < 0 ? -share : share;
  const x = a[from]! * rest + b[to]! * other;
  const y = a[from + 1]! * rest + b[to + 1]! * other;
  const z = a[from + 2]! * rest + b[to + 2]! * other;
  const w = a[from + 3]! * rest + b[to + 3]! * other;
  const size = 1 / (Math.sqrt(x * x + y * y + z * z + w * w) || 1);
  out[at] = x * size;
  out[at + 1] = y * size;
  out[at + 2] = z * size;
  out[at + 3] = w * size;
}

const carried = new Uint8Array(256);

/** Blends a pose towards another by a fraction: the whole body, or only bone `from` and its descendants. */
export function mixPose(into: Pose, other: Pose, share: number, from = 0): void {
  const { bones } = into.skeleton;
  for (let bone = 0; bone < bones.length; bone++) {
    const { parent } = bones[bone]!;
    carried[bone] = bone === from || (parent >= 0 && carried[parent] === 1) ? 1 : 0;
    if (carried[bone] === 1)
      blendTurn(into.turns, bone * 4, into.turns, bone * 4, other.turns, bone * 4, share);
  }
  if (from > 0) return;
  for (let axis = 0; axis < 3; axis++) into.place[axis]! += (other.place[axis]! - into.place[axis]!) * share;
}

const stood = new Float32Array(256 * MATRIX);

/**
 * For each bone, the matrix that moves a vertex from its rest position to its position in the pose, in the body's
 * frame.
 */
export function standBones(skeleton: Skeleton, pose: Pose, out: Float32Array): void {
  placeBones(skeleton, pose, stood);
  const back = backToBones(skeleton);
  for (let at = 0; at < skeleton.bones.length * MATRIX; at += MATRIX) multiply(out, at, stood, at, back, at);
}

/** Matrix of each bone in the body's frame. */
export function placeBones({ bones }: Skeleton, { turns, place }: Pose, out: Float32Array): void {
  for (let bone = 0; bone < bones.length; bone++) {
    const { parent, position } = bones[bone]!;
    setTurn(local, turns, bone * 4);
    const at = parent < 0 ? place : position;
    local[3] = at[0]!;
    local[7] = at[1]!;
    local[11] = at[2]!;
    if (parent < 0) out.set(local, bone * MATRIX);
    else multiply(out, bone * MATRIX, out, parent * MATRIX, local, 0);
  }
}
const local = new Float32Array(MATRIX);

function setTurn(out: Float32Array, turns: Float32Array, at: number): void {
  const x = turns[at]!;
  const y = turns[at + 1]!;
  const z = turns[at + 2]!;
  const w = turns[at + 3]!;
  out[0] = 1 - 2 * (y * y + z * z);
  out[1] = 2 * (x * y - z * w);
  out[2] = 2 * (x * z + y * w);
  out[4] = 2 * (x * y + z * w);
  out[5] = 1 - 2 * (x * x + z * z);
  out[6] = 2 * (y * z - x * w);
  out[8] = 2 * (x * z - y * w);
  out[9] = 2 * (y * z + x * w);
  out[10] = 1 - 2 * (x * x + y * y);
}

/** `out` may be `a` or `b`, but then at another offset. */
function multiply(
  out: Float32Array,
  to: number,
  a: Float32Array,
  left: number,
  b: Float32Array,
  right: number,
): void {
  for (let row = 0; row < MATRIX; row += 4) {
    const x = a[left + row]!;
    const y = a[left + row + 1]!;
    const z = a[left + row + 2]!;
    for (let column = 0; column < 4; column++) {
      out[to + row + column] =
        x * b[right + column]! + y * b[right + 4 + column]! + z * b[right + 8 + column]!;
    }
    out[to + row + 3]! += a[left + row + 3]!;
  }
}

const known = new WeakMap<Skeleton, Float32Array>();

/** The inverse rest matrices: from the body's frame to each bone's frame. Cached for each skeleton. */
function backToBones(skeleton: Skeleton): Float32Array {
  const kept = known.get(skeleton);
  if (kept) return kept;
  const back = restBones(skeleton).slice();
  for (let at = 0; at < back.length; at += MATRIX) invert(back, at);
  known.set(skeleton, back);
  return back;
}

export function restBones(skeleton: Skeleton): Float32Array {
  const rest = new Float32Array(skeleton.bones.length * MATRIX);
  placeBones(skeleton, restPose(skeleton), rest);
  return rest;
}

/** Inverts a rotation with a translation, in place. */
function invert(m: Float32Array, at: number): void {
  for (const [a, b] of [
    [1, 4],
    [2, 8],
    [6, 9],
  ] as const) {
    const kept = m[at + a]!;
    m[at + a] = m[at + b]!;
    m[at + b] = kept;
  }
  const x = m[at + 3]!;
  const y = m[at + 7]!;
  const z = m[at + 11]!;
  for (let row = at; row < at + MATRIX; row += 4)
    m[row + 3] = -(m[row]! * x + m[row + 1]! * y + m[row + 2]! * z);
}
