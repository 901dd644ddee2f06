/** Gathering without a skill test: a few clicks, or holding the button. The result is always `plain`. */

import type { MiniGame, MiniGameInput, MiniGameResult, MiniGameView } from './minigame';

const CLICKS = 4;
const SECONDS = 2.5;
const LIFTING = 0.35;

/** Text keys before the start and during the work. */
export interface GentleWords {
  readonly first: string;
  readonly meanwhile: string;
}

export class GentleClicks implements MiniGame {
  #done = 0;
  #lifting = 0;

  constructor(
    private readonly say: string,
    private readonly struck: (deep: boolean) => void = () => {},
  ) {}

  step(seconds: number, { pressed }: MiniGameInput): MiniGameResult | null {
    this.#lifting = Math.max(0, this.#lifting - seconds);
    // A press during the lift is dropped, not queued, so the four clicks take at least three
    // lifts, 1.05 seconds.
    if (pressed && this.#lifting === 0) {
      this.#done++;
      this.#lifting = LIFTING;
      // There is no mark to miss, so each blow is reported as deep.
      this.struck(true);
    }
    // The count is not reset, so later steps keep returning `plain`.
    return this.#done < CLICKS ? null : 'plain';
  }

  view(): MiniGameView {
    return { say: this.say, marks: [{ shape: 'progress', share: this.#done / CLICKS }] };
  }
}

export class GentleHold implements MiniGame {
  #held = 0;

  constructor(private readonly words: GentleWords) {}

  step(seconds: number, { held }: MiniGameInput): MiniGameResult | null {
    // Letting go loses the whole hold: after 2 seconds held and one frame released, the full 2.5
    // seconds are needed again.
    this.#held = held ? this.#held + seconds : 0;
    return this.#held < SECONDS ? null : 'plain';
  }

  view(): MiniGameView {
    // After a release `#held` is zero, so the first text returns.
    const { first, meanwhile } = this.words;
    return {
      say: this.#held > 0 ? meanwhile : first,
      marks: [{ shape: 'progress', share: this.#held / SECONDS }],
    };
  }
}
