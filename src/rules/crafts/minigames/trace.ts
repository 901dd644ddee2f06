/** Mini-game for skinning: start at the first point and follow the line with the knife. */

import { clamp } from '../../../core/maths/scalar';
import type { RandomSource } from '../../../core/random';
import type { MiniGame, MiniGameInput, MiniGameResult, MiniGameView } from './minigame';

/**
 * Runs a tracing game as a small state machine: each step takes a position and whether the input
 * is held, and returns null until there is a result. Drawing begins only while held near the first
 * point, and letting go or straying sends the player back there. Progress is then lost, but slips
 * stay counted and decide between a clean and a plain result.
 */
type Point = readonly [right: number, up: number];

/**
 * Half the length and tilt of the line, maximum distance from its first point at the start, and maximum
 * distance from the line, in degrees.
 */
const [HALF_LENGTH_DEG, MAX_TILT_DEG] = [6, 3];
const START_RADIUS_DEG = 1.8;
const MAX_DISTANCE_DEG = 1.7;
const MAX_SLIPS = 3;

export class Trace implements MiniGame {
  readonly #from: Point;
  readonly #to: Point;
  #state: 'aim' | 'hold' | 'draw' | 'again' | 'slipped' = 'aim';
  #done = 0;
  #slips = 0;

  constructor(random: RandomSource) {
    // A random value of 0 gives -3 degrees and 0.5 gives a level line. The ends get opposite
    // heights, so the middle stays at the origin.
    const tilt = (random() * 2 - 1) * MAX_TILT_DEG;
    this.#from = [-HALF_LENGTH_DEG, tilt];
    this.#to = [HALF_LENGTH_DEG, -tilt];
  }

  step(_seconds: number, { held, right, up }: MiniGameInput): MiniGameResult | null {
    const atStart = Math.hypot(right - this.#from[0], up - this.#from[1]) <= START_RADIUS_DEG;
    if (this.#state !== 'draw') {
      // After a release or a slip the state stays until the start is held again, so its message
      // remains on view.
      if (atStart && held) this.#state = 'draw';
      else if (this.#state === 'aim' || this.#state === 'hold') this.#state = atStart ? 'hold' : 'aim';
      return null;
    }
    if (!held) {
      this.#state = 'again';
      this.#done = 0;
      return null;
    }
    const [dx, dy] = [this.#to[0] - this.#from[0], this.#to[1] - this.#from[1]];
    // Share of the way along: on a level line, right = 0 gives 6 * 12 / 144 = 0.5.
    const along = ((right - this.#from[0]) * dx + (up - this.#from[1]) * dy) / (dx * dx + dy * dy);
    const off = Math.abs((right - this.#from[0]) * dy - (up - this.#from[1]) * dx) / Math.hypot(dx, dy);
    if (off > MAX_DISTANCE_DEG) {
      this.#slips++;
      this.#state = 'slipped';
      this.#done = 0;
      return this.#slips >= MAX_SLIPS ? 'plain' : null;
    }
    // The furthest point counts, so moving back loses nothing.
    this.#done = Math.max(this.#done, clamp(along, 0, 1));
    if (this.#done < 0.97) return null;
    return this.#slips === 0 ? 'clean' : 'plain';
  }

  view(): MiniGameView {
    return {
      say: this.#state === 'slipped' ? 'trace.hold' : `trace.${this.#state}`,
      ...(this.#slips > 0 && { also: 'trace.slips' }),
      numbers: { n: this.#slips },
      marks: [{ shape: 'cut', from: this.#from, to: this.#to, done: this.#done }],
    };
  }
}
