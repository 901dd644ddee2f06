/** Recognises the direction of a blow from mouse movement while the button is held. */

import type { Swing } from '../../rules/combat/blow';

/** Minimum turn of the view in radians. */
const MIN_STROKE = 0.09;
/** Radians per second below which the movement is only looking around. */
const MIN_SPEED = 0.7;

export class SwingGesture {
  #yaw = 0;
  #pitch = 0;

  /** `yaw` and `pitch` are the view's rotation in this frame. */
  read(held: boolean, yaw: number, pitch: number, seconds: number): Swing | null {
    if (!held) {
      this.#yaw = this.#pitch = 0;
      return null;
    }
    const fades = Math.exp(-seconds * 4);
    this.#yaw = this.#yaw * fades + yaw;
    this.#pitch = this.#pitch * fades + pitch;
    if (Math.hypot(this.#yaw, this.#pitch) < MIN_STROKE) return null;
    if (Math.hypot(yaw, pitch) < MIN_SPEED * seconds) return null;
    const across = Math.abs(this.#yaw);
    const up = this.#pitch;
    this.#yaw = this.#pitch = 0;
    if (across > Math.abs(up) * 1.6) return 'side';
    if (across > Math.abs(up) * 0.6) return 'thrust';
    return up > 0 ? 'up' : 'down';
  }
}
