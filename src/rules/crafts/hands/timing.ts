/**
 * The hand at a station, where the moment counts: something moves, and the button is pressed while it is in its window.
 * What moves, and how, is a row for each kind of work.
 */

import type { RandomSource } from '../../../core/random';
import type { Control } from '../stations';

export type TimedControl = Exclude<Control, 'plane' | 'chisel'>;

interface Manner {
  /** Seconds for one way through. */
  readonly seconds: number;
  /** There and back again; round and round; or once, and then it is too late. */
  readonly goes: 'back' | 'round' | 'once';
  /** How wide the window is, of the whole way, and where: null for another place each time. */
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
  /** How far the moving thing has come, and its window, from 0 to 1. */
  readonly at: number;
  readonly from: number;
  readonly to: number;
  readonly left: number;
  /** Now is the moment. */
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
    /** A wider window: the right tool helps. */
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
    // What stays over the fire is burnt.
    if (this.#manner.goes === 'once' && this.#way >= 1 && this.#left > 0) this.#strike(false);
  }

  /** Answers whether it came at the right moment. */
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

  /** `clean` when every stroke came right; null while there are strokes to go. */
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
