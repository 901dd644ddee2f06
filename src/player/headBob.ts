/** Head movement while walking, and the times of footsteps. */

import { Emitter } from '../core/emitter';

const STRIDE_METRES = 1.35;
const RISE = 0.028;
const SIDE = 0.016;

export class HeadBob {
  enabled = true;
  /** If true, another part of the game reports footsteps. */
  paced = false;
  readonly stepped = new Emitter<[speed: number]>();
  /** Offset of the eye to the right and upwards. */
  right = 0;
  up = 0;
  #way = 0;
  #strength = 0;

  /** `speed` is in metres per second over the ground, 0 in the air. */
  update(seconds: number, speed: number): void {
    const before = Math.floor(this.#way / STRIDE_METRES);
    this.#way += speed * seconds;
    if (!this.paced && speed > 0.3 && Math.floor(this.#way / STRIDE_METRES) !== before)
      this.stepped.emit(speed);
    const wanted = this.enabled ? Math.min(1, speed / 3) * (1 + Math.max(0, speed - 3) * 0.1) : 0;
    this.#strength += (wanted - this.#strength) * (1 - Math.exp(-8 * seconds));
    const phase = (this.#way / STRIDE_METRES) * Math.PI;
    this.up = -Math.abs(Math.cos(phase)) * RISE * this.#strength + RISE * 0.6 * this.#strength;
    this.right = Math.sin(phase) * SIDE * this.#strength;
  }
}
