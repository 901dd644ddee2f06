/** The player as a fighter: position, and how easily foes see and hear them. */

import type { Vec3 } from '../core/units';
import { hearingFactor, type Showing, visibilityFactor } from '../rules/character/stealth';
import type { Entity } from '../rules/entity';
import type { Noticeable } from './battlefield';

/** The part of the player's body that fights use. */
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
/** Fraction of a noise that is left after a second. */
const NOISE_DECAY = 0.3;

export class PlayerFighter implements Noticeable {
  seen = 1;
  heard = 1;
  /** Foes do not notice the player. */
  isSpectator = false;
  /** A noise that foes hear even if the player sneaks. It fades within seconds. */
  #noise = 0;
  /** Seconds for which foes do not notice the player. */
  #hidden = 0;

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

  /** Updates visibility and noise; `light` goes from 0 (dark) to 1 (daylight). */
  notice(light: number, seconds: number): void {
    const speed = Math.hypot(this.velX, this.velZ);
    const gait: Showing['gait'] =
      speed < STILL ? 'still' : speed < SNEAKING ? 'sneak' : speed < WALKING ? 'walk' : 'run';
    const showing = { gait, crouching: this.body.crouching, light };
    this.seen = visibilityFactor(this.entity, showing);
    this.heard = Math.max(hearingFactor(this.entity, showing), this.#noise);
    this.#noise *= NOISE_DECAY ** seconds;
    this.#hidden -= seconds;
    if (this.isSpectator || this.#hidden > 0) this.seen = this.heard = 0;
  }

  /** Foes do not notice the player for `seconds`. */
  hide(seconds: number): void {
    this.#hidden = seconds;
    this.seen = this.heard = 0;
  }

  makeNoise(loudness: number): void {
    this.#noise = loudness;
  }
}
