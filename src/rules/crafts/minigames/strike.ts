/** Mini-game for mining: a glint appears at changing places in the rock, and the pick must hit it. */

import type { RandomSource } from '../../../core/random';
import { Blows } from './blows';
import type { MiniGame, MiniGameInput, MiniGameResult, MiniGameView } from './minigame';

/** Area of the glint around the centre, and maximum distance of a hit, in degrees. */
const [GLINT_WIDTH_DEG, GLINT_HEIGHT_DEG] = [7, 4];
const HIT_RADIUS_DEG = 1.7;
const LIFTING = 0.4;

/** Text keys away from the glint and on it, for mining and for gathering food. */
const WORDS = {
  mine: ['mine.strike', 'mine.strikeGlint'],
  basket: ['basket.searching', 'basket.glint'],
} as const;

export class Strike implements MiniGame {
  readonly #blows: Blows;
  #glint: readonly [right: number, up: number] = [0, 0];
  #on = false;

  constructor(
    strokes: number,
    private readonly random: RandomSource,
    struck: (deep: boolean) => void = () => {},
    private readonly words: keyof typeof WORDS = 'mine',
    worked = 0,
  ) {
    this.#blows = new Blows(strokes, LIFTING, struck, worked);
    this.#shine();
  }

  get worked(): number {
    return this.#blows.worked;
  }

  #shine(): void {
    this.#glint = [(this.random() * 2 - 1) * GLINT_WIDTH_DEG, (this.random() * 2 - 1) * GLINT_HEIGHT_DEG];
  }

  step(seconds: number, { pressed, right, up }: MiniGameInput): MiniGameResult | null {
    this.#on = Math.hypot(right - this.#glint[0], up - this.#glint[1]) <= HIT_RADIUS_DEG;
    if (this.#blows.step(seconds, pressed, this.#on)) this.#shine();
    return this.#blows.end;
  }

  view(): MiniGameView {
    const [right, up] = this.#glint;
    return {
      say: WORDS[this.words][this.#on ? 1 : 0],
      marks: [
        { shape: 'glint', right, up, lit: this.#on },
        { shape: 'progress', share: this.#blows.share },
      ],
    };
  }
}
