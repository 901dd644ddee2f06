/** Felling: a ring closes around the reticle, and the axe bites deep when it falls as the ring meets the notch. */

import { BLOW, type HandEnd, type HandMove, type HandView, type HandWork } from './hand';

const [WIDEST, TIGHTEST] = [9, 1.5];
const NOTCH = 4;
const NEAR_ENOUGH = 1.15;
const CLOSES_IN = BLOW;
/** A blow beside the notch does half the work. */
const POOR = 0.5;
/** Seconds between two blows. */
const LIFTING = 0.35;

export class Chop implements HandWork {
  #ring = WIDEST;
  #done: number;
  #poor = 0;
  #lifting = 0;

  constructor(
    private readonly strokes: number,
    /** Told of each blow, and whether it went in. */
    private readonly struck: (deep: boolean) => void = () => {},
    worked = 0,
  ) {
    this.#done = Math.min(strokes - 1, worked / BLOW);
  }

  /** Poor blows leave no trace. */
  get worked(): number {
    return (this.#done - this.#poor * POOR) * BLOW;
  }

  step(seconds: number, { pressed }: HandMove): HandEnd | null {
    this.#lifting = Math.max(0, this.#lifting - seconds);
    this.#ring -= ((WIDEST - TIGHTEST) / CLOSES_IN) * seconds;
    if (pressed && this.#lifting === 0) {
      const deep = Math.abs(this.#ring - NOTCH) <= NEAR_ENOUGH;
      this.#done += deep ? 1 : POOR;
      if (!deep) this.#poor++;
      this.#ring = WIDEST;
      this.#lifting = LIFTING;
      this.struck(deep);
    } else if (this.#ring <= TIGHTEST) this.#ring = WIDEST;
    if (this.#done < this.strokes) return null;
    return this.#poor === 0 ? 'clean' : 'plain';
  }

  view(): HandView {
    return {
      say: this.strokes - this.#done <= 1 ? 'chop.creaks' : 'chop.notch',
      marks: [
        { shape: 'notch', size: NOTCH },
        { shape: 'ring', size: this.#ring },
        { shape: 'progress', share: this.#done / this.strokes },
      ],
    };
  }
}
