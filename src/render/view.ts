/** The camera as matrices and planes. The world is left-handed: x right, y up and z ahead of whoever faces north. */

import type { Camera } from './types';

export const NEAR = 0.12;

export class View {
  /** World to clip space, column-major, for positions relative to the eye. */
  readonly matrix = new Float32Array(16);
  readonly eye = new Float32Array(3);
  readonly right = new Float32Array(3);
  readonly up = new Float32Array(3);
  readonly forward = new Float32Array(3);
  /** Of half the view's height and width. */
  tanY = 1;
  tanX = 1;
  far = 1000;
  /** Inward normals of the left, right, lower and upper plane; all pass through the eye. */
  readonly #planes = new Float32Array(12);

  set(camera: Camera, aspect: number, far: number): void {
    const { right: r, up: u, forward: f, matrix: m } = this;
    const sinYaw = Math.sin(camera.yaw);
    const cosYaw = Math.cos(camera.yaw);
    const sinPitch = Math.sin(camera.pitch);
    const cosPitch = Math.cos(camera.pitch);
    this.eye.set(camera.position);
    f[0] = sinYaw * cosPitch;
    f[1] = sinPitch;
    f[2] = cosYaw * cosPitch;
    r[0] = cosYaw;
    r[1] = 0;
    r[2] = -sinYaw;
    u[0] = -sinYaw * sinPitch;
    u[1] = cosPitch;
    u[2] = -cosYaw * sinPitch;
    if (camera.roll !== 0) {
      const cos = Math.cos(camera.roll);
      const sin = Math.sin(camera.roll);
      for (let axis = 0; axis < 3; axis++) {
        const right = r[axis]!;
        const up = u[axis]!;
        r[axis] = right * cos - up * sin;
        u[axis] = up * cos + right * sin;
      }
    }
    this.far = far;
    this.tanY = Math.tan(camera.fieldOfView / 2);
    this.tanX = this.tanY * aspect;
    const depth = (far + NEAR) / (far - NEAR);
    for (let axis = 0; axis < 3; axis++) {
      m[axis * 4] = r[axis]! / this.tanX;
      m[axis * 4 + 1] = u[axis]! / this.tanY;
      m[axis * 4 + 2] = f[axis]! * depth;
      m[axis * 4 + 3] = f[axis]!;
    }
    m[12] = 0;
    m[13] = 0;
    m[14] = (-2 * far * NEAR) / (far - NEAR);
    // Never quite 0: some drivers tear a triangle whose corner lies exactly beside the eye.
    m[15] = 0.012;
    this.#setPlane(0, r, this.tanX, 1);
    this.#setPlane(1, r, this.tanX, -1);
    this.#setPlane(2, u, this.tanY, 1);
    this.#setPlane(3, u, this.tanY, -1);
  }

  #setPlane(index: number, axis: Float32Array, tan: number, side: number): void {
    const length = Math.hypot(1, tan);
    for (let k = 0; k < 3; k++) {
      this.#planes[index * 3 + k] = (axis[k]! * side + this.forward[k]! * tan) / length;
    }
  }

  /** Whether any of a box may be seen; its corners are given in the world. */
  seesBox(x0: number, y0: number, z0: number, x1: number, y1: number, z1: number): boolean {
    const ex = this.eye[0]!;
    const ey = this.eye[1]!;
    const ez = this.eye[2]!;
    for (let plane = 0; plane < 12; plane += 3) {
      const nx = this.#planes[plane]!;
      const ny = this.#planes[plane + 1]!;
      const nz = this.#planes[plane + 2]!;
      const reach =
        ((nx > 0 ? x1 : x0) - ex) * nx + ((ny > 0 ? y1 : y0) - ey) * ny + ((nz > 0 ? z1 : z0) - ez) * nz;
      if (reach < 0) return false;
    }
    return this.distanceToBox(x0, y0, z0, x1, y1, z1) < this.far;
  }

  distanceToBox(x0: number, y0: number, z0: number, x1: number, y1: number, z1: number): number {
    const dx = Math.max(x0 - this.eye[0]!, this.eye[0]! - x1, 0);
    const dy = Math.max(y0 - this.eye[1]!, this.eye[1]! - y1, 0);
    const dz = Math.max(z0 - this.eye[2]!, this.eye[2]! - z1, 0);
    return Math.sqrt(dx * dx + dy * dy + dz * dz);
  }
}
