/** Blows of an axe or a pick: so many go in before the work is done, and whoever comes back goes on where they stopped. */

import type { HandEnd } from './hand';

/** Seconds that one takes. */
export const BLOW = 1.5;
/** A blow beside the mark does half the work. */
const POOR = 0.5;

export class Blows {
  #done: number;
  #poor = 0;
  #lifting = 0;

  constructor(
    private readonly needed: number,
    /** Seconds between two of them. */
    private readonly lifts: number,
    /** Told of each, and whether it went in. */
    private readonly struck: (deep: boolean) => void,
    worked: number,
  ) {
    this.#done = Math.min(needed - 1, worked / BLOW);
  }

  /** Seconds' worth of those that went in: poor ones leave no trace. */
  get worked(): number {
    return (this.#done - this.#poor * POOR) * BLOW;
  }

  get left(): number {
    return this.needed - this.#done;
  }

  get share(): number {
    return this.#done / this.needed;
  }

  get end(): HandEnd | null {
    if (this.left > 0) return null;
    return this.#poor === 0 ? 'clean' : 'plain';
  }

  /** Lets a moment pass, and one fall if it is `wished` for and the arm is up again; true when it fell. */
  step(seconds: number, wished: boolean, deep: boolean): boolean {
    this.#lifting = Math.max(0, this.#lifting - seconds);
    if (!wished || this.#lifting > 0) return false;
    this.#done += deep ? 1 : POOR;
    if (!deep) this.#poor++;
    this.#lifting = this.lifts;
    this.struck(deep);
    return true;
  }
}
