/** Splits a surface where a function is zero. */

import type { Vec3 } from '../../../../src/core/units';
import { unit } from '../../art/solids/frame';
import { addCorner, type Hull, type Patch } from './hull';

/** Vertices this close to a seam are treated as being on it, in metres. */
const ON_SEAM = 5e-4;
/** More than the number of vertices, so that two vertex numbers fit into one key. */
const MANY = 1 << 20;

/** Gives everything beyond the seam the patch `outer`. Splits the triangles that cross the seam. */
export function splitAt(hull: Hull, inner: Patch, outer: Patch, beyond: (point: Vec3) => number): void {
  const { points, normals, triangles, patches } = hull;
  const known = new Float64Array(points.length / 3).fill(Number.NaN);
  const offOf = (corner: number): number => {
    // New vertices are on the seam.
    if (corner >= known.length) return 0;
    if (Number.isNaN(known[corner]!)) {
      const off = beyond([points[corner * 3]!, points[corner * 3 + 1]!, points[corner * 3 + 2]!]);
      known[corner] = Math.abs(off) < ON_SEAM ? 0 : off;
    }
    return known[corner]!;
  };
  const crossings = new Map<number, number>();
  const keyOf = (a: number, b: number) => (a < b ? a * MANY + b : b * MANY + a);
  const cross = (a: number, b: number): number => {
    const crossed = crossings.get(keyOf(a, b));
    if (crossed !== undefined) return crossed;
    const share = offOf(a) / (offOf(a) - offOf(b));
    const between = (list: readonly number[]): Vec3 => [
      list[a * 3]! + (list[b * 3]! - list[a * 3]!) * share,
      list[a * 3 + 1]! + (list[b * 3 + 1]! - list[a * 3 + 1]!) * share,
      list[a * 3 + 2]! + (list[b * 3 + 2]! - list[a * 3 + 2]!) * share,
    ];
    const corner = addCorner(hull, between(points), unit(between(normals)));
    crossings.set(keyOf(a, b), corner);
    return corner;
  };
  const fan = (patch: Patch, corners: readonly number[], from: number) => {
    for (let at = from; at < corners.length; at++) {
      triangles.push(corners[0]!, corners[at - 1]!, corners[at]!);
      patches.push(patch);
    }
  };
  /** The first part overwrites the old triangle; the others are appended. */
  const replace = (triangle: number, patch: Patch, corners: readonly number[]) => {
    const first = triangle * 3;
    triangles[first] = corners[0]!;
    triangles[first + 1] = corners[1]!;
    triangles[first + 2] = corners[2]!;
    patches[triangle] = patch;
    fan(patch, corners, 3);
  };
  const count = patches.length;
  for (let triangle = 0; triangle < count; triangle++) {
    if (patches[triangle] !== inner) continue;
    const first = triangle * 3;
    const [a, b, c] = [offOf(triangles[first]!), offOf(triangles[first + 1]!), offOf(triangles[first + 2]!)];
    const least = Math.min(a, b, c);
    if (Math.max(a, b, c) <= 0) continue;
    if (least >= 0) {
      patches[triangle] = outer;
      continue;
    }
    const near: number[] = [];
    const far: number[] = [];
    for (let side = 0; side < 3; side++) {
      const corner = triangles[first + side]!;
      const next = triangles[first + ((side + 1) % 3)]!;
      const off = offOf(corner);
      if (off <= 0) near.push(corner);
      if (off >= 0) far.push(corner);
      if (off * offOf(next) < 0) {
        const crossing = cross(corner, next);
        near.push(crossing);
        far.push(crossing);
      }
    }
    replace(triangle, inner, near);
    fan(outer, far, 2);
  }
  if (crossings.size > 0)
    joinNeighbours(hull, count, [inner, outer], (a, b) => crossings.get(keyOf(a, b)), replace);
}

/** Splits triangles of other patches at new vertices on shared edges, to avoid cracks. */
function joinNeighbours(
  { triangles, patches }: Hull,
  count: number,
  done: readonly Patch[],
  crossingOf: (a: number, b: number) => number | undefined,
  replace: (triangle: number, patch: Patch, corners: readonly number[]) => void,
): void {
  for (let triangle = 0; triangle < count; triangle++) {
    const patch = patches[triangle]!;
    if (done.includes(patch)) continue;
    const corners: number[] = [];
    for (let side = 0; side < 3; side++) {
      const corner = triangles[triangle * 3 + side]!;
      const crossing = crossingOf(corner, triangles[triangle * 3 + ((side + 1) % 3)]!);
      corners.push(corner);
      if (crossing !== undefined) corners.push(crossing);
    }
    if (corners.length > 3) replace(triangle, patch, corners);
  }
}
