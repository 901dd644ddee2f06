/** Breaking a vein: something glints in the rock, now here, now there, and there the pick goes in. */

import type { RandomSource } from '../../../core/random';
import { BLOW, type HandEnd, type HandMove, type HandView, type HandWork } from './hand';

/** Degrees around the middle where it may glint, and how near is near enough. */
const [WIDE, HIGH] = [7, 4];
const NEAR_ENOUGH = 1.7;
const POOR = 0.5;
const LIFTING = 0.4;

/** What is said away from the glint, and on it: for a vein, and for a basket that is filled. */
const WORDS = {
  mine: ['mine.strike', 'mine.strikeGlint'],
  basket: ['basket.searching', 'basket.glint'],
} as const;

export class Strike implements HandWork {
  #glint: readonly [right: number, up: number] = [0, 0];
  #on = false;
  #done: number;
  #poor = 0;
  #lifting = 0;

  constructor(
    private readonly strokes: number,
    private readonly random: RandomSource,
    private readonly struck: (deep: boolean) => void = () => {},
    private readonly words: keyof typeof WORDS = 'mine',
    worked = 0,
  ) {
    this.#done = Math.min(strokes - 1, worked / BLOW);
    this.#shine();
  }

  /** Poor blows leave no trace. */
  get worked(): number {
    return (this.#done - this.#poor * POOR) * BLOW;
  }

  #shine(): void {
    this.#glint = [(this.random() * 2 - 1) * WIDE, (this.random() * 2 - 1) * HIGH];
  }

  step(seconds: number, { pressed, right, up }: HandMove): HandEnd | null {
    this.#lifting = Math.max(0, this.#lifting - seconds);
    this.#on = Math.hypot(right - this.#glint[0], up - this.#glint[1]) <= NEAR_ENOUGH;
    if (pressed && this.#lifting === 0) {
      this.#done += this.#on ? 1 : POOR;
      if (!this.#on) this.#poor++;
      this.#lifting = LIFTING;
      this.struck(this.#on);
      this.#shine();
    }
    if (this.#done < this.strokes) return null;
    return this.#poor === 0 ? 'clean' : 'plain';
  }

  view(): HandView {
    const [right, up] = this.#glint;
    return {
      say: WORDS[this.words][this.#on ? 1 : 0],
      marks: [
        { shape: 'glint', right, up, lit: this.#on },
        { shape: 'progress', share: this.#done / this.strokes },
      ],
    };
  }
}
