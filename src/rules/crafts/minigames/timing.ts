/**
 * Mini-game at a crafting station: something moves, and the button must be pressed while it is in a window.
 * Each kind of work has a row in `MANNERS`.
 */

import type { RandomSource } from '../../../core/random';
import type { Control } from '../stations';

export type TimedControl = Exclude<Control, 'plane' | 'chisel'>;

interface Manner {
  /** Duration of one pass. */
  readonly seconds: number;
  /** Back and forth, in a circle, or only once, after which it is too late. */
  readonly goes: 'back' | 'round' | 'once';
  /** Width of the window as a fraction of the way, and its position; null for a random one each time. */
  readonly window: number;
  readonly at: number | null;
}

const MANNERS: Readonly<Record<TimedControl, Manner>> = {
  heat: { seconds: 1.9, goes: 'back', window: 0.2, at: 0.72 },
  stitch: { seconds: 0.95, goes: 'round', window: 0.22, at: 0.82 },
  facet: { seconds: 1.5, goes: 'round', window: 0.16, at: null },
  pans: { seconds: 3.6, goes: 'once', window: 0.16, at: 0.74 },
};

export interface TimingView {
  /** Position and window, from 0 to 1. */
  readonly at: number;
  readonly from: number;
  readonly to: number;
  readonly left: number;
  /** The position is in the window. */
  readonly ready: boolean;
}

export class Timing {
  readonly #manner: Manner;
  #way = 0;
  #window = 0;
  #left: number;
  #missed = 0;

  constructor(
    control: TimedControl,
    strokes: number,
    private readonly random: RandomSource,
    /** Factor on the window's width for a better tool. */
    private readonly wider = 1,
  ) {
    this.#manner = MANNERS[control];
    this.#left = strokes;
    this.#next();
  }

  #next(): void {
    this.#way = 0;
    this.#window = this.#manner.at ?? 0.2 + this.random() * 0.6;
  }

  get #at(): number {
    const { goes } = this.#manner;
    if (goes === 'once') return Math.min(1, this.#way);
    return goes === 'round' ? this.#way % 1 : 1 - Math.abs((this.#way % 2) - 1);
  }

  get #half(): number {
    return (this.#manner.window * this.wider) / 2;
  }

  step(seconds: number): void {
    this.#way += seconds / this.#manner.seconds;
    // Food that stays over the fire burns.
    if (this.#manner.goes === 'once' && this.#way >= 1 && this.#left > 0) this.#strike(false);
  }

  /** Returns whether the button was pressed at the right time. */
  press(): boolean {
    const right = this.#isReady;
    if (this.#left > 0) this.#strike(right);
    return right;
  }

  get #isReady(): boolean {
    return Math.abs(this.#at - this.#window) <= this.#half;
  }

  #strike(right: boolean): void {
    if (!right) this.#missed++;
    this.#left--;
    this.#next();
  }

  /** `clean` if every stroke was right; null until the last stroke. */
  get end(): 'clean' | 'plain' | null {
    if (this.#left > 0) return null;
    return this.#missed === 0 ? 'clean' : 'plain';
  }

  view(): TimingView {
    const half = this.#half;
    return {
      at: this.#at,
      from: Math.max(0, this.#window - half),
      to: Math.min(1, this.#window + half),
      left: this.#left,
      ready: this.#isReady,
    };
  }
}
