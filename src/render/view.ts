/** The camera as matrices and planes. The world is left-handed: x right, y up and z ahead of whoever faces north. */

import type { Vec3 } from '../core/units';
import type { Camera } from './types';

export const NEAR = 0.12;
/** Its lowest corner, then its highest. */
export const BOX_NUMBERS = 6;

/** Radians that the eye may turn, and metres that it may move, until standing things are looked for again. */
const [TURNS, MOVES] = [0.08, 0.5];
/** Beside the planes of the view, a little more: what lies in its corners is further from them than it is from its edges. */
const SPARE = TURNS * 1.3;

/** What one sees from a point, between four planes through it. */
export class Frustum {
  readonly eye = new Float32Array(3);
  far = 1000;
  /** Metres that things may lie beside the planes and still count. */
  #spare = 0;
  /** Inward normals of the left, right, lower and upper plane. */
  readonly #planes = new Float32Array(12);
  /** Which numbers of a box are its corner furthest inside each of them. */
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

/** The view a little wider: it holds until the eye has left it, and so does all that was found in it. */
class WideFrustum extends Frustum {
  readonly #right = new Float32Array(3);
  readonly #forward = new Float32Array(3);
  #tanX = 0;
  #tanY = 0;

  holds({ eye, right, forward, tanX, tanY, far }: View): boolean {
    const before = this.eye;
    const [dx, dy, dz] = [eye[0]! - before[0]!, eye[1]! - before[1]!, eye[2]! - before[2]!];
    if (dx * dx + dy * dy + dz * dz > MOVES * MOVES) return false;
    if (tanX !== this.#tanX || tanY !== this.#tanY || far !== this.far) return false;
    return isNear(right, this.#right) && isNear(forward, this.#forward);
  }

  take({ eye, right, up, forward, tanX, tanY, far }: View): void {
    this.stand(eye, far, MOVES);
    this.#right.set(right);
    this.#forward.set(forward);
    this.#tanX = tanX;
    this.#tanY = tanY;
    const [wide, high] = [Math.tan(Math.atan(tanX) + SPARE), Math.tan(Math.atan(tanY) + SPARE)];
    this.setPlane(0, right, forward, wide, 1);
    this.setPlane(1, right, forward, wide, -1);
    this.setPlane(2, up, forward, high, 1);
    this.setPlane(3, up, forward, high, -1);
  }
}

/** Whether less than `TURNS` lies between two directions. */
function isNear(a: Float32Array, b: Float32Array): boolean {
  return a[0]! * b[0]! + a[1]! * b[1]! + a[2]! * b[2]! > 1 - (TURNS * TURNS) / 2;
}

export class View extends Frustum {
  /** World to clip space, column-major, for positions relative to the eye. */
  readonly matrix = new Float32Array(16);
  readonly right = new Float32Array(3);
  readonly up = new Float32Array(3);
  readonly forward = new Float32Array(3);
  /** Of half the view's height and width. */
  tanY = 1;
  tanX = 1;
  /** Where standing things are looked for, and how often one has looked: what was found then holds until the next look. */
  readonly wide = new WideFrustum();
  looks = 0;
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
    this.setPlane(0, r, f, this.tanX, 1);
    this.setPlane(1, r, f, this.tanX, -1);
    this.setPlane(2, u, f, this.tanY, 1);
    this.setPlane(3, u, f, this.tanY, -1);
    if (!this.wide.holds(this)) this.lookAnew();
  }

  /** Whatever has changed besides the eye. */
  lookAnew(): void {
    this.wide.take(this);
    this.looks++;
  }

  /** Where a point lies from the eye, as programs ask for it; the next question overwrites the answer. */
  fromEye(point: Vec3): Float32Array {
    this.#offset[0] = point[0] - this.eye[0]!;
    this.#offset[1] = point[1] - this.eye[1]!;
    this.#offset[2] = point[2] - this.eye[2]!;
    return this.#offset;
  }
}
