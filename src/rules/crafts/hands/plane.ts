/**
 * Planing: the plane is taken at the end of the board and drawn to the other, neither slashed nor dawdled, and along the
 * grain. By a key it glides by itself, and has to be let go at the far end.
 */

/** Up to this share of the board the plane can be taken, and from the other one on it may be let go. */
const NEAR_END = 0.2;
export const FAR_END = 0.84;
/** Seconds for a stroke by key; and by hand, of which fewer are a slash and more a dawdle. */
const GLIDES = 1.7;
const [SLASHED, DAWDLED] = [0.45, 4];
/** How far from the grain the hand may be, of the board's width. */
const ASTRAY = 0.36;

export type Stroke = 'quick' | 'slow' | 'strayed' | 'clean';

export class Plane {
  /** How far along the board the plane is. */
  at = 0;
  /** How often it was let go on the way; then the stroke begins anew. */
  slips = 0;
  /** How each stroke went. */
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

  /** Takes the plane, with the hand at that share of the board. */
  take(by: 'key' | 'hand', at = 0): void {
    if (this.#held || this.left === 0 || at > NEAR_END) return;
    this.#held = by;
    this.at = at;
    this.#seconds = 0;
    this.#strayed = false;
  }

  /** The hand draws it there; `aside` is how far it is from the grain, of the board's width. */
  draw(to: number, aside: number): void {
    if (this.#held !== 'hand') return;
    this.at = Math.max(this.at, to);
    if (Math.abs(aside) > ASTRAY) this.#strayed = true;
    if (this.at >= 0.97) this.#finish();
  }

  step(seconds: number): void {
    if (!this.#held) return;
    this.#seconds += seconds;
    if (this.#held !== 'key') return;
    this.at += seconds / GLIDES;
    if (this.at < 1) return;
    // Off the end of the board.
    this.#strayed = true;
    this.#finish();
  }

  letGo(): void {
    if (!this.#held) return;
    if (this.at >= FAR_END) this.#finish();
    else {
      this.slips++;
      this.#lay();
    }
  }

  #finish(): void {
    this.judged.push(this.#judge());
    this.#lay();
  }

  #lay(): void {
    this.#held = null;
    this.at = 0;
  }

  #judge(): Stroke {
    if (this.#strayed) return 'strayed';
    if (this.#held === 'key') return 'clean';
    if (this.#seconds < SLASHED) return 'quick';
    return this.#seconds > DAWDLED ? 'slow' : 'clean';
  }

  get end(): 'clean' | 'plain' | null {
    if (this.left > 0) return null;
    return this.slips === 0 && this.judged.every((word) => word === 'clean') ? 'clean' : 'plain';
  }
}
