/**
 * Mini-game for felling trees: a ring closes around the reticle, and the blow must come when it meets the
 * notch.
 */

import { Blows, SECONDS_PER_BLOW } from './blows';
import type { MiniGame, MiniGameInput, MiniGameResult, MiniGameView } from './minigame';

const [WIDEST, TIGHTEST] = [9, 1.5];
const NOTCH = 4;
/**
 * With the ring closing at 5 units a second, a blow is deep from size 5.15 down to 2.85, about
 * 0.77 to 1.23 seconds after the ring starts.
 */
const NEAR_ENOUGH = 1.15;
const CLOSES_IN = SECONDS_PER_BLOW;
const LIFTING = 0.35;

export class Chop implements MiniGame {
  readonly #blows: Blows;
  #ring = WIDEST;

  constructor(strokes: number, struck: (deep: boolean) => void = () => {}, worked = 0) {
    this.#blows = new Blows(strokes, LIFTING, struck, worked);
  }

  get worked(): number {
    return this.#blows.worked;
  }

  step(seconds: number, { pressed }: MiniGameInput): MiniGameResult | null {
    this.#ring -= ((WIDEST - TIGHTEST) / CLOSES_IN) * seconds;
    const fell = this.#blows.step(seconds, pressed, Math.abs(this.#ring - NOTCH) <= NEAR_ENOUGH);
    // A ring that closes without a blow starts again at no cost, while a press during the lift
    // does not restart it.
    if (fell || this.#ring <= TIGHTEST) this.#ring = WIDEST;
    return this.#blows.end;
  }

  view(): MiniGameView {
    const { left, share } = this.#blows;
    // Poor blows count half, so `left` can also be 0.5 here.
    return {
      say: left <= 1 ? 'chop.creaks' : 'chop.notch',
      marks: [
        { shape: 'notch', size: NOTCH },
        { shape: 'ring', size: this.#ring },
        { shape: 'progress', share },
      ],
    };
  }
}
