/** Smooths the height of the eye above the feet, on stairs and when the body crouches or stands up. */

import { clamp } from '../core/maths/scalar';
import { EYE_BELOW_TOP, STAND_HEIGHT } from './bodySizes';

/** Rates per second: decay of the lag in the air, and adaptation to a new body height. */
const CATCHES_UP = 15;
const FOLLOWS = 12;

export class GlidingEye {
  /** Current lag behind the feet on stairs, and the learnt slope of the way. */
  #lag = 0;
  #rise = 0;
  #height = STAND_HEIGHT - EYE_BELOW_TOP;

  get above(): number {
    return this.#height - this.#lag;
  }

  rest(bodyHeight: number): void {
    this.#lag = 0;
    this.#rise = 0;
    this.#height = bodyHeight - EYE_BELOW_TOP;
  }

  /**
   * Learns how steeply the way rises, so that the eye has its full height on an even slope. In the air it follows
   * immediately.
   */
  follow(climbed: number, onFoot: boolean, bodyHeight: number, seconds: number): void {
    if (onFoot) {
      const missed = climbed - this.#rise + this.#lag;
      this.#rise += missed * 0.03;
      this.#lag = clamp(missed * 0.78, -0.45, 0.45);
    } else {
      this.#rise = climbed;
      this.#lag *= Math.exp(-CATCHES_UP * seconds);
    }
    this.#height += (bodyHeight - EYE_BELOW_TOP - this.#height) * (1 - Math.exp(-FOLLOWS * seconds));
  }
}
