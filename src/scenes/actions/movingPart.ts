/** A moving model of a scene: a door, lift, portcullis or turning wall. */

import { mat4 } from 'gl-matrix';
import type { CpuMesh } from '../../assets/records';
import type { MutableVec3, Vec3 } from '../../core/units';
import type { SceneCollider } from '../../physics/collider';
import type { GpuMesh } from '../../render/types';
import { type Place, placeMatrix } from '../placing';
import type { Stage } from '../stage';

export type Motion =
  | { readonly kind: 'swing'; readonly angle: number }
  | { readonly kind: 'slide'; readonly by: Vec3 }
  /** Radians around its own x, y and z axes. */
  | { readonly kind: 'turn'; readonly by: Vec3 };

/** Accelerates at the start and slows down at the end. */
const easedShare = (share: number): number => share * share * (3 - 2 * share);

export class MovingPart {
  /** Position from 0, the start, to 1, the end. */
  share = 0;
  /** The end that it moves to. */
  target: 0 | 1 = 0;
  readonly matrix: Float32Array<ArrayBuffer>;
  readonly position: MutableVec3;
  /** Removed from the collider for now: while a door swings, or while somebody is inside it. */
  #isPassable = false;

  constructor(
    readonly key: string,
    readonly gpu: GpuMesh,
    readonly mesh: CpuMesh,
    place: Place,
    readonly motion: Motion,
    readonly seconds: number,
    private readonly collider: SceneCollider,
  ) {
    this.position = [...place.position];
    this.yaw = place.yaw;
    this.matrix = placeMatrix(place);
    this.#solidify();
  }

  readonly yaw: number;

  get moving(): boolean {
    return this.share !== this.target;
  }

  /** Sets it to an end at once, for a loaded game. */
  jumpTo(end: 0 | 1): void {
    this.share = end;
    this.target = end;
    this.#isPassable = false;
    this.#place();
    this.#solidify();
  }

  /** Metres that a lift has left to go. */
  get wayLeft(): Vec3 {
    if (this.motion.kind !== 'slide') return [0, 0, 0];
    const share = this.target - easedShare(this.share);
    const [dx, dy, dz] = this.motion.by;
    return [dx * share, dy * share, dz * share];
  }

  offsetOrigin(dx: number, dz: number): void {
    this.position[0] += dx;
    this.position[2] += dz;
    this.#place();
  }

  /** Returns true in the step in which it arrives. */
  update(seconds: number, stage: Pick<Stage, 'body' | 'standingOn'>): boolean {
    const { body } = stage;
    if (!this.moving) {
      if (this.#isPassable) this.#solidifyIfFree(body);
      return false;
    }
    const before = this.share;
    const step = this.seconds > 0 ? seconds / this.seconds : 1;
    this.share = this.target === 1 ? Math.min(1, before + step) : Math.max(0, before - step);
    const [x, y, z] = [this.matrix[12]!, this.matrix[13]!, this.matrix[14]!];
    this.#place();
    if (this.motion.kind === 'swing') {
      // The player can walk through a swinging door instead of being pushed by it.
      if (!this.#isPassable) this.collider.removeBucket(this.key);
      this.#isPassable = true;
      if (!this.moving) this.#solidifyIfFree(body);
      return !this.moving;
    }
    const carried = stage.standingOn(this.key);
    for (const one of carried) one.carry(this.matrix[12]! - x, this.matrix[13]! - y, this.matrix[14]! - z);
    this.#solidify();
    if (!carried.includes(body) && body.meets(this.key)) {
      // It stops while somebody is in the way.
      this.share = before;
      this.#place();
      this.#solidify();
    }
    return !this.moving;
  }

  #solidifyIfFree(body: Stage['body']): void {
    this.#solidify();
    this.#isPassable = body.meets(this.key);
    if (this.#isPassable) this.collider.removeBucket(this.key);
  }

  #place(): void {
    const share = easedShare(this.share);
    if (this.motion.kind === 'swing') {
      placeMatrix({ position: this.position, yaw: this.yaw + this.motion.angle * share }, this.matrix);
      return;
    }
    const [dx, dy, dz] = this.motion.by;
    if (this.motion.kind === 'turn') {
      placeMatrix({ position: this.position, yaw: this.yaw + dy * share }, this.matrix);
      mat4.rotateX(this.matrix, this.matrix, dx * share);
      mat4.rotateZ(this.matrix, this.matrix, dz * share);
      return;
    }
    this.matrix[12] = this.position[0] + dx * share;
    this.matrix[13] = this.position[1] + dy * share;
    this.matrix[14] = this.position[2] + dz * share;
  }

  #solidify(): void {
    this.collider.removeBucket(this.key);
    this.collider.addMesh(this.key, this.mesh.positions, this.mesh.indices, this.matrix);
  }
}
