/** The leader's track: without known ways, followers take the same way around corners. */

import { copyPoint, shiftPoint } from '../../core/maths/points';
import type { MutableVec3, Vec3 } from '../../core/units';

/** Metres between two stored positions, distance at which one counts as reached, and their maximum number. */
const FOLLOW_CRUMB_FAR = 1.6;
const FOLLOW_CRUMB_REACH = 0.9;
const MAX_PRINTS = 24;

export class LeaderTrack {
  readonly #prints: MutableVec3[] = [];
  /** Reused positions, so that walking allocates no memory. */
  readonly #spare: MutableVec3[] = [];
  #leader: object | null = null;

  offsetOrigin(dx: number, dz: number): void {
    for (const print of this.#prints) shiftPoint(print, dx, 0, dz);
  }

  /** The next position for a follower who sees the leader (`sees`) or follows the track. */
  next(leader: { readonly feet: Vec3 }, feet: Vec3, sees: boolean): Vec3 {
    if (leader !== this.#leader || sees) this.#forget();
    this.#leader = leader;
    const last = this.#prints.at(-1);
    if (!last || apart(last, leader.feet) > FOLLOW_CRUMB_FAR) this.#leave(leader.feet);
    while (this.#prints.length > 1 && apart(this.#prints[0]!, feet) < FOLLOW_CRUMB_REACH)
      this.#spare.push(this.#prints.shift()!);
    return sees ? leader.feet : this.#prints[0]!;
  }

  #leave(at: Vec3): void {
    const print =
      this.#prints.length >= MAX_PRINTS ? this.#prints.shift()! : (this.#spare.pop() ?? [0, 0, 0]);
    copyPoint(print, at);
    this.#prints.push(print);
  }

  #forget(): void {
    this.#spare.push(...this.#prints.splice(0));
  }
}

const apart = (a: Vec3, b: Vec3): number => Math.hypot(a[0] - b[0], a[2] - b[2]);
