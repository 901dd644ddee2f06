/** Closest points between triangles and simple bodies. */

import type { MutableVec3, Vec3 } from '../core/units';

/**
 * A reused list of the triangles that touch a box: nine numbers each, and the key of their bucket. Box and shift are
 * fields instead of arguments, because passing fractions allocates memory, and bodies query many times per frame.
 */
export class TriangleList {
  count = 0;
  corners = new Float64Array(9 * 256);
  readonly keys: (string | null)[] = [];
  readonly box = new Float64Array(6);
  /** Translation of the triangles that are added next. */
  readonly shift = new Float64Array(3);

  /** Empties the list and sets its box. */
  begin(x0: number, y0: number, z0: number, x1: number, y1: number, z1: number): void {
    this.count = 0;
    const { box } = this;
    box[0] = x0;
    box[1] = y0;
    box[2] = z0;
    box[3] = x1;
    box[4] = y1;
    box[5] = z1;
  }

  /** Adds a triangle if it touches the box. */
  add(from: ArrayLike<number>, at: number, key: string | null): void {
    if (this.#isOutside(from, at, 0) || this.#isOutside(from, at, 1) || this.#isOutside(from, at, 2)) return;
    const to = this.count * 9;
    if (to + 9 > this.corners.length) {
      const larger = new Float64Array(this.corners.length * 2);
      larger.set(this.corners);
      this.corners = larger;
    }
    const c = this.corners;
    const sx = this.shift[0]!;
    const sy = this.shift[1]!;
    const sz = this.shift[2]!;
    for (let i = 0; i < 9; i += 3) {
      c[to + i] = from[at + i]! + sx;
      c[to + i + 1] = from[at + i + 1]! + sy;
      c[to + i + 2] = from[at + i + 2]! + sz;
    }
    this.keys[this.count++] = key;
  }

  /** Removes the triangles of some buckets. */
  leaveOut(isLeftOut: (key: string | null) => boolean): void {
    let kept = 0;
    for (let i = 0; i < this.count; i++) {
      const key = this.keys[i]!;
      if (isLeftOut(key)) continue;
      if (kept < i) {
        this.corners.copyWithin(kept * 9, i * 9, i * 9 + 9);
        this.keys[kept] = key;
      }
      kept++;
    }
    this.count = kept;
  }

  #isOutside(from: ArrayLike<number>, at: number, axis: number): boolean {
    const low = this.box[axis]! - this.shift[axis]!;
    const high = this.box[axis + 3]! - this.shift[axis]!;
    const a = from[at + axis]!;
    const b = from[at + 3 + axis]!;
    const c = from[at + 6 + axis]!;
    return (a < low && b < low && c < low) || (a > high && b > high && c > high);
  }
}

const nearest: MutableVec3 = [0, 0, 0];

/** The point of a triangle nearest to another point. The returned array is reused by the next call. */
export function nearestOnTriangle(
  px: number,
  py: number,
  pz: number,
  t: ArrayLike<number>,
  at: number,
): MutableVec3 {
  const ax = t[at]!;
  const ay = t[at + 1]!;
  const az = t[at + 2]!;
  const abx = t[at + 3]! - ax;
  const aby = t[at + 4]! - ay;
  const abz = t[at + 5]! - az;
  const acx = t[at + 6]! - ax;
  const acy = t[at + 7]! - ay;
  const acz = t[at + 8]! - az;
  const apx = px - ax;
  const apy = py - ay;
  const apz = pz - az;
  const d1 = abx * apx + aby * apy + abz * apz;
  const d2 = acx * apx + acy * apy + acz * apz;
  const answer = (u: number, v: number): MutableVec3 => {
    nearest[0] = ax + abx * u + acx * v;
    nearest[1] = ay + aby * u + acy * v;
    nearest[2] = az + abz * u + acz * v;
    return nearest;
  };
  // The regions of the vertices and edges first, then the face (Ericson, Real-Time Collision Detection 5.1.5).
  if (d1 <= 0 && d2 <= 0) return answer(0, 0);
  const d3 = d1 - (abx * abx + aby * aby + abz * abz);
  const d4 = d2 - (abx * acx + aby * acy + abz * acz);
  if (d3 >= 0 && d4 <= d3) return answer(1, 0);
  const vc = d1 * d4 - d3 * d2;
  if (vc <= 0 && d1 >= 0 && d3 <= 0) return answer(d1 / (d1 - d3), 0);
  const d5 = d1 - (abx * acx + aby * acy + abz * acz);
  const d6 = d2 - (acx * acx + acy * acy + acz * acz);
  if (d6 >= 0 && d5 <= d6) return answer(0, 1);
  const vb = d5 * d2 - d1 * d6;
  if (vb <= 0 && d2 >= 0 && d6 <= 0) return answer(0, d2 / (d2 - d6));
  const va = d3 * d6 - d5 * d4;
  if (va <= 0 && d4 - d3 >= 0 && d5 - d6 >= 0) {
    const w = (d4 - d3) / (d4 - d3 + (d5 - d6));
    return answer(1 - w, w);
  }
  const scale = 1 / (va + vb + vc);
  return answer(vb * scale, vc * scale);
}

/** Normal of the triangle's front side. */
export function faceNormal(t: ArrayLike<number>, at: number): Vec3 {
  const ax = t[at + 3]! - t[at]!;
  const ay = t[at + 4]! - t[at + 1]!;
  const az = t[at + 5]! - t[at + 2]!;
  const bx = t[at + 6]! - t[at]!;
  const by = t[at + 7]! - t[at + 1]!;
  const bz = t[at + 8]! - t[at + 2]!;
  const x = az * by - ay * bz;
  const y = ax * bz - az * bx;
  const z = ay * bx - ax * by;
  const length = Math.hypot(x, y, z) || 1;
  return [x / length, y / length, z / length];
}
