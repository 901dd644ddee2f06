/** Mini-game for picking herbs: keep the view still while holding the button, or the herb is damaged. */

import type { MiniGame, MiniGameInput, MiniGameResult, MiniGameView } from './minigame';

const HOLD_SECONDS = 2.4;
/** Maximum movement of the view in degrees. */
const MAX_MOVEMENT_DEG = 3;

export class Steady implements MiniGame {
  #held = 0;
  #from: readonly [right: number, up: number] | null = null;
  #strayed = 0;
  /**
   * Stays set after a release, so a fresh, steady hold still ends as `plain`.
   */
  #bruised = false;

  step(seconds: number, { held, right, up }: MiniGameInput): MiniGameResult | null {
    if (!held) {
      this.#held = 0;
      this.#from = null;
      return null;
    }
    // The start of the hold is fixed until release, so slow drift counts in full: 2 degrees right
    // and 2 up is 2.83 and passes, 3 and 1 is 3.16 and bruises.
    this.#from ??= [right, up];
    this.#strayed = Math.hypot(right - this.#from[0], up - this.#from[1]);
    if (this.#strayed > MAX_MOVEMENT_DEG) this.#bruised = true;
    this.#held += seconds;
    if (this.#held < HOLD_SECONDS) return null;
    return this.#bruised ? 'plain' : 'clean';
  }

  view(): MiniGameView {
    const isHeld = this.#from !== null;
    const say = this.#bruised
      ? isHeld
        ? 'steady.bruised'
        : 'steady.bruisedKey'
      : isHeld
        ? 'steady.still'
        : 'steady.stillKey';
    // `#strayed` keeps its last value after a release, so 0 is used until the next hold. A drift
    // of 1.26 degrees shows 1.7 left.
    return {
      say,
      numbers: { deg: Math.max(0, Math.round((MAX_MOVEMENT_DEG - (isHeld ? this.#strayed : 0)) * 10) / 10) },
      marks: [
        { shape: 'notch', size: MAX_MOVEMENT_DEG },
        { shape: 'progress', share: this.#held / HOLD_SECONDS },
      ],
    };
  }
}
