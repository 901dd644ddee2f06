/**
 * Counts the blows of an axe or pick until the work is done. Progress is kept when the work is interrupted.
 */

import type { MiniGameResult } from './minigame';

/** Seconds of stored progress for each blow. */
export const SECONDS_PER_BLOW = 1.5;
/** A blow that misses the mark counts half. */
const POOR_BLOW = 0.5;

export class Blows {
  #done: number;
  #poor = 0;
  #lifting = 0;

  constructor(
    private readonly needed: number,
    /** Seconds between two blows. */
    private readonly lifts: number,
    /** Called for each blow, with whether it hit the mark. */
    private readonly struck: (deep: boolean) => void,
    worked: number,
  ) {
    this.#done = Math.min(needed - 1, worked / SECONDS_PER_BLOW);
  }

  /** Progress in seconds, which is stored on interruption. Poor blows are not included. */
  get worked(): number {
    return (this.#done - this.#poor * POOR_BLOW) * SECONDS_PER_BLOW;
  }

  get left(): number {
    return this.needed - this.#done;
  }

  get share(): number {
    return this.#done / this.needed;
  }

  get end(): MiniGameResult | null {
    if (this.left > 0) return null;
    return this.#poor === 0 ? 'clean' : 'plain';
  }

  /** Advances the time, and strikes if `wished` and the last blow is over. Returns true if it struck. */
  step(seconds: number, wished: boolean, deep: boolean): boolean {
    this.#lifting = Math.max(0, this.#lifting - seconds);
    if (!wished || this.#lifting > 0) return false;
    this.#done += deep ? 1 : POOR_BLOW;
    if (!deep) this.#poor++;
    this.#lifting = this.lifts;
    this.struck(deep);
    return true;
  }
}
