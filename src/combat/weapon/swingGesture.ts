/** Reads a blow's direction from the mouse: one draws the stroke while the button is down. */

import type { Swing } from '../../rules/combat/blow';

/** Radians that the view has to turn before it counts as a stroke. */
const STROKE = 0.09;
/** A stroke that is drawn slower than this many radians a second is only looking around. */
const SLOWEST = 0.7;

export class SwingGesture {
  #yaw = 0;
  #pitch = 0;

  /** `yaw` and `pitch` are how far the view turned in this frame. */
  read(held: boolean, yaw: number, pitch: number, seconds: number): Swing | null {
    if (!held) {
      this.#yaw = this.#pitch = 0;
      return null;
    }
    const fades = Math.exp(-seconds * 4);
    this.#yaw = this.#yaw * fades + yaw;
    this.#pitch = this.#pitch * fades + pitch;
    if (Math.hypot(this.#yaw, this.#pitch) < STROKE) return null;
    if (Math.hypot(yaw, pitch) < SLOWEST * seconds) return null;
    const across = Math.abs(this.#yaw);
    const up = this.#pitch;
    this.#yaw = this.#pitch = 0;
    if (across > Math.abs(up) * 1.6) return 'side';
    if (across > Math.abs(up) * 0.6) return 'thrust';
    return up > 0 ? 'up' : 'down';
  }
}
