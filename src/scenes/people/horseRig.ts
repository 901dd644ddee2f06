/** Animates a ridden horse: chooses the gait by speed, with hooves that do not slide. */

import type { Clip, Mount } from '../../assets/tarnwick/body';
import { standBones } from '../../assets/tarnwick/tarnSkin';
import { copyPoint } from '../../core/maths/points';
import { clamp, yawBetween } from '../../core/maths/scalar';
import type { Vec3 } from '../../core/units';
import type { Renderer } from '../../render/renderer';
import type { Body, BodyMesh } from '../../render/types';
import { type BodyState, newBodyState } from './bodyRig';
import { Movement } from './movement';

/** Metres per second from which a walking animation plays. */
const WALKS_FROM = 0.3;
/** Hysteresis between two gaits, as a factor on the speed at which they change. */
const KEEPS_GAIT = 1.1;
/** Limits of an animation's playback speed. */
const [SLOWEST, QUICKEST] = [0.5, 1.8];
/** Height in metres of a rider above the ground. */
const SADDLE = 0.66;
/** Turning rate per second of a horse without a rider. */
const TURN_RATE = 5;
/** Seconds of blending between gaits. */
const BLEND_SECONDS = 0.3;

export class HorseRig {
  readonly #movement: Movement;
  /** Slowest first. */
  readonly #gaits: readonly Clip[];

  constructor(
    private readonly mount: Mount,
    private readonly does: Readonly<BodyState>,
  ) {
    this.#movement = new Movement(mount.skeleton);
    this.#gaits = [...mount.clips.values()].filter(({ pace }) => pace > 0).sort((a, b) => a.pace - b.pace);
  }

  step(seconds: number): void {
    const [x, , z] = this.does.velocity;
    const speed = Math.hypot(x, z);
    const gait = speed > WALKS_FROM ? this.#gaitFor(speed) : null;
    this.#movement.play(gait ?? this.mount.clips.get('idle') ?? null, BLEND_SECONDS);
    this.#movement.step(seconds, gait ? clamp(speed / gait.pace, SLOWEST, QUICKEST) : 1);
  }

  #gaitFor(speed: number): Clip | null {
    let chosen = this.#gaits[0] ?? null;
    for (let at = 1; at < this.#gaits.length; at++) {
      const [slower, faster] = [this.#gaits[at - 1]!, this.#gaits[at]!];
      const between = Math.sqrt(slower.pace * faster.pace);
      const keeps = this.#movement.clip === faster ? 1 / KEEPS_GAIT : KEEPS_GAIT;
      if (speed > between * keeps) chosen = faster;
    }
    return chosen;
  }

  /** Metres that the horse's back raises the rider now. */
  get raises(): number {
    return SADDLE + this.#movement.pose.place[1]! - this.mount.skeleton.bones[0]!.position[1];
  }

  pose(matrices: Float32Array): void {
    this.#movement.updatePose();
    standBones(this.mount.skeleton, this.#movement.pose, matrices);
  }
}

/** A 3D horse without a rider, which waits or follows its owner. */
export class Horse3d {
  readonly body: Body;
  readonly #does = newBodyState();
  readonly #rig: HorseRig;

  constructor(renderer: Pick<Renderer, 'createBody'>, mount: Mount, mesh: BodyMesh) {
    this.#rig = new HorseRig(mount, this.#does);
    this.body = renderer.createBody(mesh, mount.skeleton.bones.length);
  }

  /** Called once per frame; `pace` is in metres per second. */
  show(feet: Vec3, yaw: number, pace: number, seconds: number): void {
    const { body } = this;
    copyPoint(body.position, feet);
    body.yaw += yawBetween(body.yaw, yaw) * (1 - Math.exp(-seconds * TURN_RATE));
    this.#does.velocity[2] = pace;
    this.#rig.step(seconds);
    if (body.inSight) this.#rig.pose(body.matrices);
  }

  release(): void {
    this.body.release();
  }
}
