/** The player as foes meet him: where he stands, and how easily he is seen and heard. */

import type { Vec3 } from '../core/units';
import { heardFrom, type Showing, seenFrom } from '../rules/character/stealth';
import type { Entity } from '../rules/entity';
import type { Noticeable } from './battlefield';

/** The part of the player's body that fights need. */
export interface FightingBody {
  readonly pos: Vec3;
  readonly velocity: Vec3;
  readonly radius: number;
  readonly height: number;
  readonly crouching: boolean;
}

const STILL = 0.4;
const SNEAKING = 2;
const WALKING = 4.2;
/** Part of a noise that is left after a second. */
const FADES = 0.3;

export class PlayerFighter implements Noticeable {
  seen = 1;
  heard = 1;
  /** A noise that everybody around hears, whoever creeps; it dies away within moments. */
  #noise = 0;

  constructor(
    private readonly body: FightingBody,
    private readonly character: () => Entity,
    private readonly look: () => number,
  ) {}

  get entity(): Entity {
    return this.character();
  }

  get feet(): Vec3 {
    return this.body.pos;
  }

  get radius(): number {
    return this.body.radius;
  }

  get height(): number {
    return this.body.height;
  }

  get velX(): number {
    return this.body.velocity[0];
  }

  get velZ(): number {
    return this.body.velocity[2];
  }

  get yaw(): number {
    return this.look();
  }

  /** Weighs anew how much he shows; `light` from 0 pitch dark to 1 broad day. */
  notice(light: number, seconds: number): void {
    const speed = Math.hypot(this.velX, this.velZ);
    const gait: Showing['gait'] =
      speed < STILL ? 'still' : speed < SNEAKING ? 'sneak' : speed < WALKING ? 'walk' : 'run';
    const showing = { gait, crouching: this.body.crouching, light };
    this.seen = seenFrom(this.entity, showing);
    this.heard = Math.max(heardFrom(this.entity, showing), this.#noise);
    this.#noise *= FADES ** seconds;
  }

  makeNoise(loudness: number): void {
    this.#noise = loudness;
  }
}
