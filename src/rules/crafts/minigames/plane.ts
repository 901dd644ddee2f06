/**
 * Mini-game for planing: the plane is pulled from one end of the board to the other, neither too fast nor too
 * slow, and along the grain. With a key it moves automatically, and must be released at the far end.
 */

/** The stroke must begin before the first fraction of the board, and may end after the second. */
const NEAR_END = 0.2;
export const FAR_END = 0.84;
/**
 * Seconds for a stroke by key. By hand, a shorter stroke than the first is too quick, and a longer one than
 * the second too slow.
 */
const STROKE_SECONDS = 1.7;
const [MIN_STROKE_SECONDS, MAX_STROKE_SECONDS] = [0.45, 4];
/** Maximum distance from the grain, as a fraction of the board's width. */
const MAX_ASIDE = 0.36;

export type Stroke = 'quick' | 'slow' | 'strayed' | 'clean';

export class Plane {
  /** Position on the board from 0 to 1. */
  at = 0;
  /** Number of strokes that were released too early. They start again. */
  slips = 0;
  /** Whether the last stroke was one of them. */
  hasSlipped = false;
  /** Result of each stroke. */
  readonly judged: Stroke[] = [];
  #held: 'key' | 'hand' | null = null;
  #seconds = 0;
  #strayed = false;

  constructor(readonly strokes: number) {}

  get left(): number {
    return this.strokes - this.judged.length;
  }

  get isHeld(): boolean {
    return this.#held !== null;
  }

  /** Starts a stroke at a position on the board. */
  take(by: 'key' | 'hand', at = 0): void {
    if (this.#held || this.left === 0 || at > NEAR_END) return;
    this.#held = by;
    this.at = at;
    this.#seconds = 0;
    this.#strayed = false;
  }

  /** Moves the plane by hand; `aside` is the distance from the grain as a fraction of the board's width. */
  draw(to: number, aside: number): void {
    if (this.#held !== 'hand') return;
    this.at = Math.max(this.at, to);
    if (Math.abs(aside) > MAX_ASIDE) this.#strayed = true;
    if (this.at >= 0.97) this.#finish();
  }

  step(seconds: number): void {
    if (!this.#held) return;
    this.#seconds += seconds;
    if (this.#held !== 'key') return;
    this.at += seconds / STROKE_SECONDS;
    if (this.at < 1) return;
    // It slid off the end of the board.
    this.#strayed = true;
    this.#finish();
  }

  letGo(): void {
    if (!this.#held) return;
    if (this.at >= FAR_END) this.#finish();
    else {
      this.slips++;
      this.hasSlipped = true;
      this.#lay();
    }
  }

  #finish(): void {
    this.judged.push(this.#judge());
    this.hasSlipped = false;
    this.#lay();
  }

  #lay(): void {
    this.#held = null;
    this.at = 0;
  }

  #judge(): Stroke {
    if (this.#strayed) return 'strayed';
    if (this.#held === 'key') return 'clean';
    if (this.#seconds < MIN_STROKE_SECONDS) return 'quick';
    return this.#seconds > MAX_STROKE_SECONDS ? 'slow' : 'clean';
  }

  get end(): 'clean' | 'plain' | null {
    if (this.left > 0) return null;
    return this.slips === 0 && this.judged.every((word) => word === 'clean') ? 'clean' : 'plain';
  }
}
