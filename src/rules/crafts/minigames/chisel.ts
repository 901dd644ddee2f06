/** Mini-game for carving: one of several lines is marked for a moment, and the chisel must hit it. */

import type { RandomSource } from '../../../core/random';

export const LINES = 7;
/** Seconds for which a line stays marked. */
const MARK_SECONDS = 2.4;

export class Chisel {
  /** Index of the chisel's line. */
  line = Math.floor(LINES / 2);
  marked = 0;
  left: number;
  #missed = 0;
  #seconds = 0;

  constructor(
    strokes: number,
    private readonly random: RandomSource,
  ) {
    this.left = strokes;
    this.#mark();
  }

  #mark(): void {
    this.#seconds = MARK_SECONDS;
    // Never the same line twice in a row.
    const step = 1 + Math.floor(this.random() * (LINES - 1));
    this.marked = (this.marked + step) % LINES;
  }

  step(seconds: number): void {
    this.#seconds -= seconds;
    if (this.#seconds <= 0) this.#mark();
  }

  set(line: number): void {
    this.line = Math.min(LINES - 1, Math.max(0, line));
  }

  /** Returns whether it hit the marked line. */
  strike(line = this.line): boolean {
    this.set(line);
    const right = this.line === this.marked;
    if (this.left === 0) return right;
    if (!right) this.#missed++;
    this.left--;
    this.#mark();
    return right;
  }

  get end(): 'clean' | 'plain' | null {
    if (this.left > 0) return null;
    return this.#missed === 0 ? 'clean' : 'plain';
  }
}
