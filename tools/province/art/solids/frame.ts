/**
 * Coordinate frames for the parts of a figure. A figure faces along z, its own left is x, up is y. All lengths in
 * metres.
 */

import type { Vec3 } from '../../../../src/core/units';

export class Frame {
  constructor(
    readonly origin: Vec3,
    readonly x: Vec3 = [1, 0, 0],
    readonly y: Vec3 = [0, 1, 0],
    readonly z: Vec3 = [0, 0, 1],
  ) {}

  /** Converts a point from this frame's coordinates. */
  point(x: number, y: number, z: number): Vec3 {
    const { origin, x: a, y: b, z: c } = this;
    return [
      origin[0] + a[0] * x + b[0] * y + c[0] * z,
      origin[1] + a[1] * x + b[1] * y + c[1] * z,
      origin[2] + a[2] * x + b[2] * y + c[2] * z,
    ];
  }

  move(x: number, y: number, z: number): Frame {
    return new Frame(this.point(x, y, z), this.x, this.y, this.z);
  }

  /** Leans forward: the y axis rotates towards the front. */
  pitch(angle: number): Frame {
    const c = Math.cos(angle);
    const s = Math.sin(angle);
    return new Frame(this.origin, this.x, sum(this.y, c, this.z, s), sum(this.z, c, this.y, -s));
  }

  /** Rotates to its own left. */
  yaw(angle: number): Frame {
    const c = Math.cos(angle);
    const s = Math.sin(angle);
    return new Frame(this.origin, sum(this.x, c, this.z, -s), this.y, sum(this.z, c, this.x, s));
  }

  /** Tilts to its own left. */
  roll(angle: number): Frame {
    const c = Math.cos(angle);
    const s = Math.sin(angle);
    return new Frame(this.origin, sum(this.x, c, this.y, -s), sum(this.y, c, this.x, s), this.z);
  }

  /** A frame whose y axis runs from one point to another, with z as close as possible to `front`. */
  static along(from: Vec3, to: Vec3, front: Vec3): Frame {
    const y = unit([to[0] - from[0], to[1] - from[1], to[2] - from[2]]);
    const rough = cross(y, front);
    const x = unit(length(rough) > 1e-4 ? rough : cross(y, Math.abs(y[0]) < 0.9 ? [1, 0, 0] : [0, 0, 1]));
    return new Frame(from, x, y, cross(x, y));
  }
}

function sum(a: Vec3, shareA: number, b: Vec3, shareB: number): Vec3 {
  return [a[0] * shareA + b[0] * shareB, a[1] * shareA + b[1] * shareB, a[2] * shareA + b[2] * shareB];
}

export function cross(a: Vec3, b: Vec3): Vec3 {
  return [a[1] * b[2] - a[2] * b[1], a[2] * b[0] - a[0] * b[2], a[0] * b[1] - a[1] * b[0]];
}

export function length(a: Vec3): number {
  return Math.hypot(a[0], a[1], a[2]);
}

export function unit(a: Vec3): Vec3 {
  const size = length(a) || 1;
  return [a[0] / size, a[1] / size, a[2] / size];
}

export function between(a: Vec3, b: Vec3, share: number): Vec3 {
  return sum(a, 1 - share, b, share);
}
