/** The camera as matrices and planes. The world is left-handed: x right, y up and z ahead of whoever faces north. */

import type { Vec3 } from '../core/units';
import type { Camera } from './types';

export const NEAR = 0.12;
/** Its lowest corner, then its highest. */
export const BOX_NUMBERS = 6;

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
  /** Which numbers of a box are its corner furthest inside each of them. */
  readonly #inmost = new Uint8Array(12);
  readonly #around = new Float32Array(6);
  readonly #offset = new Float32Array(3);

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
      const at = index * 3 + k;
      this.#planes[at] = (axis[k]! * side + this.forward[k]! * tan) / length;
      this.#inmost[at] = this.#planes[at]! > 0 ? k + 3 : k;
    }
  }

  /**
   * Whether any of a box may be seen: its lowest and its highest corner, counted from a point of the world. Six
   * numbers in place of the box would be garbage, for hundreds of things a frame.
   */
  seesBox(box: Float32Array, origin: Vec3): boolean {
    return this.nextInSight(box, 0, 1, origin) === 0;
  }

  /** The next of many boxes, side by side, any of which may be seen; `end` where there is none. */
  nextInSight(boxes: Float32Array, from: number, end: number, origin: Vec3): number {
    const planes = this.#planes;
    const inmost = this.#inmost;
    const ex = this.eye[0]! - origin[0];
    const ey = this.eye[1]! - origin[1];
    const ez = this.eye[2]! - origin[2];
    search: for (let at = from; at < end; at++) {
      const first = at * BOX_NUMBERS;
      for (let plane = 0; plane < 12; plane += 3) {
        const reach =
          (boxes[first + inmost[plane]!]! - ex) * planes[plane]! +
          (boxes[first + inmost[plane + 1]!]! - ey) * planes[plane + 1]! +
          (boxes[first + inmost[plane + 2]!]! - ez) * planes[plane + 2]!;
        if (reach < 0) continue search;
      }
      if (this.distanceToBox(boxes, origin, first) < this.far) return at;
    }
    return end;
  }

  /** In whole metres: a fraction makes a number that is garbage once it has been handed on. */
  distanceToBox(boxes: Float32Array, origin: Vec3, first = 0): number {
    const y = this.eye[1]! - origin[1];
    const dy = Math.max(boxes[first + 1]! - y, y - boxes[first + 4]!, 0);
    const level = this.levelDistanceToBox(boxes, origin, first);
    return Math.floor(Math.sqrt(level * level + dy * dy));
  }

  /** As the map shows it, however high the eye is; in whole metres, too. */
  levelDistanceToBox(boxes: Float32Array, origin: Vec3, first = 0): number {
    const x = this.eye[0]! - origin[0];
    const z = this.eye[2]! - origin[2];
    const dx = Math.max(boxes[first]! - x, x - boxes[first + 3]!, 0);
    const dz = Math.max(boxes[first + 2]! - z, z - boxes[first + 5]!, 0);
    return Math.floor(Math.sqrt(dx * dx + dz * dz));
  }

  /** Where a point lies from the eye, as programs ask for it; the next question overwrites the answer. */
  fromEye(point: Vec3): Float32Array {
    this.#offset[0] = point[0] - this.eye[0]!;
    this.#offset[1] = point[1] - this.eye[1]!;
    this.#offset[2] = point[2] - this.eye[2]!;
    return this.#offset;
  }

  /** Whether anything may be seen of what reaches so far around a point, and from `below` it up to `above` it. */
  seesAround(point: Vec3, reach: number, below: number, above: number): boolean {
    const box = this.#around;
    box[0] = box[2] = -reach;
    box[1] = -below;
    box[3] = box[5] = reach;
    box[4] = above;
    return this.seesBox(box, point);
  }
}
