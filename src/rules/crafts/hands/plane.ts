/** Planing: the plane is pushed along the board, neither slashed nor dawdled, and stays on the line. */

const [SLOWEST, QUICKEST] = [0.16, 0.44];
/** Gained and lost in a second, of the board's length a second. */
const PUSH = 0.7;
const DRAG = 0.35;
/** How far from the line the hand may be, of the board's width. */
const ASTRAY = 0.5;
/** Seconds of poor planing that make a slip. */
const SLIP = 0.45;

export type PlaneWord = 'how' | 'quick' | 'slow' | 'strayed' | 'clean';

export class Plane {
  at = 0;
  slips = 0;
  word: PlaneWord = 'how';
  #speed = 0;
  #poor = 0;
  /** The plane has come into its stroke: before that nobody calls it slow. */
  #goes = false;

  constructor(private readonly strokes: number) {}

  /** How many times the board's length is done. */
  get done(): number {
    return Math.min(1, this.at / this.strokes);
  }

  step(seconds: number, pushes: boolean, astray: number): void {
    this.#speed = Math.max(0, this.#speed + (pushes ? PUSH : -DRAG) * seconds);
    this.at += this.#speed * seconds;
    this.#goes ||= this.#speed >= SLOWEST;
    this.word = this.#judge(astray);
    if (this.word === 'how' || this.word === 'clean') {
      this.#poor = 0;
      return;
    }
    this.#poor += seconds;
    if (this.#poor < SLIP) return;
    this.#poor = 0;
    this.slips++;
  }

  #judge(astray: number): PlaneWord {
    if (!this.#goes) return 'how';
    if (Math.abs(astray) > ASTRAY) return 'strayed';
    if (this.#speed > QUICKEST) return 'quick';
    return this.#speed < SLOWEST ? 'slow' : 'clean';
  }

  get end(): 'clean' | 'plain' | null {
    if (this.at < this.strokes) return null;
    return this.slips === 0 ? 'clean' : 'plain';
  }
}
