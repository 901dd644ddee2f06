/**
 * The camera's matrix and frustum. The world is left-handed: with yaw 0, x is to the right, y up and z ahead (north).
 */

import { lengthOf, mix, smoothstep } from '../core/maths/scalar';
import type { Vec3 } from '../core/units';
import type { Camera } from './types';

export const NEAR = 0.12;
/** Numbers of a box: its lowest corner, then its highest. */
export const BOX_NUMBERS = 6;

/** Radians that the eye may turn, and metres that it may move, until static objects are culled again. */
const [TURN_MARGIN, MOVE_MARGIN_M] = [0.08, 0.5];
/**
 * Angle by which the wide view is larger. More than `TURN_MARGIN`, because the corners of the view need more than its
 * edges.
 */
const ANGLE_MARGIN = TURN_MARGIN * 1.3;

/** Opacity of people who hide the player from the camera. Foes behind the player must stay visible. */
const IN_THE_WAY_OPACITY = 0.35;
/** Metres around the player within which nobody fades: their own body, and who talks or fights with them. */
const BESIDE_PLAYER_M = 0.8;
/** Metres over which people fade when they come into the way. */
const FADE_M = 0.4;

/** What is visible from a point, between four planes through it. */
export class Frustum {
  readonly eye = new Float32Array(3);
  far = 1000;
  /** Margin in metres outside the planes that still counts as visible. */
  #spare = 0;
  /** Inward normals of the left, right, lower and upper plane. */
  readonly #planes = new Float32Array(12);
  /** For each plane, the indices of a box's numbers that are its corner farthest inside. */
  readonly #inmost = new Uint8Array(12);
  readonly #around = new Float32Array(6);

  protected stand(eye: ArrayLike<number>, far: number, spare: number): void {
    this.eye[0] = eye[0]!;
    this.eye[1] = eye[1]!;
    this.eye[2] = eye[2]!;
    this.far = far;
    this.#spare = spare;
  }

  protected setPlane(
    index: number,
    axis: Float32Array,
    forward: Float32Array,
    tan: number,
    side: number,
  ): void {
    const length = Math.sqrt(1 + tan * tan);
    for (let k = 0; k < 3; k++) {
      const at = index * 3 + k;
      const part = (axis[k]! * side + forward[k]! * tan) / length;
      this.#planes[at] = part;
      this.#inmost[at] = part > 0 ? k + 3 : k;
    }
  }

  /**
   * Whether a part of the box may be visible. `box` counts from `origin`. Arrays, because separate numbers would be
   * garbage for hundreds of objects per frame.
   */
  seesBox(box: Float32Array, origin: Vec3): boolean {
    return this.nextInSight(box, 0, 1, origin) === 0;
  }

  /** Index of the next box that may be visible, or `end`. The boxes are one after the other in `boxes`. */
  nextInSight(boxes: Float32Array, from: number, end: number, origin: Vec3): number {
    const planes = this.#planes;
    const inmost = this.#inmost;
    const least = -this.#spare;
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
        if (reach < least) continue search;
      }
      if (this.distanceToBox(boxes, origin, first) < this.far) return at;
    }
    return end;
  }

  /** In whole metres: a float return value would be allocated. */
  distanceToBox(boxes: Float32Array, origin: Vec3, first = 0): number {
    const y = this.eye[1]! - origin[1];
    const dy = Math.max(boxes[first + 1]! - y, y - boxes[first + 4]!, 0);
    const level = this.levelDistanceToBox(boxes, origin, first);
    return Math.floor(Math.sqrt(level * level + dy * dy));
  }

  /** Horizontal distance, in whole metres. */
  levelDistanceToBox(boxes: Float32Array, origin: Vec3, first = 0): number {
    const x = this.eye[0]! - origin[0];
    const z = this.eye[2]! - origin[2];
    const dx = Math.max(boxes[first]! - x, x - boxes[first + 3]!, 0);
    const dz = Math.max(boxes[first + 2]! - z, z - boxes[first + 5]!, 0);
    return Math.floor(Math.sqrt(dx * dx + dz * dz));
  }

  /** Whether anything may be visible within `reach` of a point, from `below` it to `above` it. */
  seesAround(point: Vec3, reach: number, below: number, above: number): boolean {
    const box = this.#around;
    box[0] = box[2] = -reach;
    box[1] = -below;
    box[3] = box[5] = reach;
    box[4] = above;
    return this.seesBox(box, point);
  }
}

/** A slightly larger frustum. Results of culling with it are valid until the eye leaves it. */
class WideFrustum extends Frustum {
  readonly #right = new Float32Array(3);
  readonly #forward = new Float32Array(3);
  #tanX = 0;
  #tanY = 0;

  holds({ eye, right, forward, tanX, tanY, far }: View): boolean {
    const before = this.eye;
    const [dx, dy, dz] = [eye[0]! - before[0]!, eye[1]! - before[1]!, eye[2]! - before[2]!];
    if (dx * dx + dy * dy + dz * dz > MOVE_MARGIN_M * MOVE_MARGIN_M) return false;
    if (tanX !== this.#tanX || tanY !== this.#tanY || far !== this.far) return false;
    return isNear(right, this.#right) && isNear(forward, this.#forward);
  }

  take({ eye, right, up, forward, tanX, tanY, far }: View): void {
    this.stand(eye, far, MOVE_MARGIN_M);
    this.#right.set(right);
    this.#forward.set(forward);
    this.#tanX = tanX;
    this.#tanY = tanY;
    const [wide, high] = [Math.tan(Math.atan(tanX) + ANGLE_MARGIN), Math.tan(Math.atan(tanY) + ANGLE_MARGIN)];
    this.setPlane(0, right, forward, wide, 1);
    this.setPlane(1, right, forward, wide, -1);
    this.setPlane(2, up, forward, high, 1);
    this.setPlane(3, up, forward, high, -1);
  }
}

/** Whether the angle between two directions is less than `TURN_MARGIN`. */
function isNear(a: Float32Array, b: Float32Array): boolean {
  return a[0]! * b[0]! + a[1]! * b[1]! + a[2]! * b[2]! > 1 - (TURN_MARGIN * TURN_MARGIN) / 2;
}

export class View extends Frustum {
  /** World to clip space, column-major, for positions relative to the eye. */
  readonly matrix = new Float32Array(16);
  readonly right = new Float32Array(3);
  readonly up = new Float32Array(3);
  readonly forward = new Float32Array(3);
  /** Tangents of half the vertical and half the horizontal angle of view. */
  tanY = 1;
  tanX = 1;
  /**
   * The frustum for culling static objects. `version` rises whenever it changes: results for the same number are still
   * valid.
   */
  readonly wide = new WideFrustum();
  version = 0;
  #subject: Vec3 | null = null;
  readonly #offset = new Float32Array(3);

  set(camera: Camera, aspect: number, far: number): void {
    const { right: r, up: u, forward: f, matrix: m } = this;
    const sinYaw = Math.sin(camera.yaw);
    const cosYaw = Math.cos(camera.yaw);
    const sinPitch = Math.sin(camera.pitch);
    const cosPitch = Math.cos(camera.pitch);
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
    this.stand(camera.position, far, 0);
    this.#subject = camera.subject ?? null;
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
    // Not 0: some drivers tear triangles that have a vertex exactly beside the eye.
    m[15] = 0.012;
    this.setPlane(0, r, f, this.tanX, 1);
    this.setPlane(1, r, f, this.tanX, -1);
    this.setPlane(2, u, f, this.tanY, 1);
    this.setPlane(3, u, f, this.tanY, -1);
    if (!this.wide.holds(this)) this.invalidate();
  }

  /** Invalidates all culling results. Call when something other than the eye has changed. */
  invalidate(): void {
    this.wide.take(this);
    this.version++;
  }

  /** Opacity of somebody whose feet are here: below 1 between the camera and the player whom it follows. */
  opacityAt(feet: Vec3, width: number, height: number): number {
    const subject = this.#subject;
    if (!subject) return 1;
    const eye = this.eye;
    const [dx, dz] = [subject[0] - eye[0]!, subject[2] - eye[2]!];
    const [x, z] = [feet[0] - eye[0]!, feet[2] - eye[2]!];
    const away = lengthOf(dx, dz);
    const along = (x * dx + z * dz) / away;
    const spare = away - BESIDE_PLAYER_M - along;
    if (!(spare > 0)) return 1;
    const beside = Math.abs(x * dz - z * dx) / away - width / 2;
    // The camera may look over their heads.
    const above = mix(eye[1]!, subject[1], along / away) - feet[1] - height;
    const free = Math.max(
      1 - smoothstep(0, FADE_M, spare),
      smoothstep(0, FADE_M, beside),
      smoothstep(0, FADE_M, above),
    );
    return mix(IN_THE_WAY_OPACITY, 1, free);
  }

  /** Position of a point relative to the eye. The next call overwrites the result. */
  fromEye(point: Vec3): Float32Array {
    this.#offset[0] = point[0] - this.eye[0]!;
    this.#offset[1] = point[1] - this.eye[1]!;
    this.#offset[2] = point[2] - this.eye[2]!;
    return this.#offset;
  }
}
