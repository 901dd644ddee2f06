/** The height of the eye above the feet: it glides over the edges of stairs, and sinks and rises with the body. */

import { clamp } from '../core/maths/scalar';
import { EYE_BELOW_TOP, STAND_HEIGHT } from './bodySizes';

/** By the second: how fast a lag dies away in the air, and how fast the eye follows a body that bends or stands up. */
const CATCHES_UP = 15;
const FOLLOWS = 12;

export class GlidingEye {
  /** How far it lags behind the feet's rise on stairs, and how fast it follows. */
  #lag = 0;
  #rise = 0;
  #height = STAND_HEIGHT - EYE_BELOW_TOP;

  get above(): number {
    return this.#height - this.#lag;
  }

  rest(): void {
    this.#lag = 0;
    this.#rise = 0;
  }

  /** It learns how fast the way rises, so that it lies at its full height on a slope; in the air it follows at once. */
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
