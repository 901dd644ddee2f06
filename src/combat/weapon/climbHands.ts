/** Hands while hanging from a ledge: one holds on while the other moves. */

import { clamp, mix } from '../../core/maths/scalar';
import type { Vec3 } from '../../core/units';

/** Metres that a hand moves per step. */
export const SHIMMY_SPAN = 0.42;
/** How far a hand reaches ahead, as a fraction of both hands' steps. */
export const SHIMMY_REACH = 1;
/** View heights per metre along the ledge, and how far a moving hand is lifted. */
export const GAIT_VIEW = 0.3;
export const SHIMMY_LIFT = 0.07;
/** Seconds in which a hand finishes its movement after the body stops. */
const SETTLE_SECONDS = 0.18;

const ease = (share: number) => share * share * (3 - 2 * share);

export interface HandOffset {
  x: number;
  y: number;
}

export class ClimbHands {
  /** Metres along the ledge since the start. */
  travel = 0;
  readonly right: HandOffset = { x: 0, y: 0 };
  readonly left: HandOffset = { x: 0, y: 0 };
  readonly #steps = { right: 0, left: 0 };

  /** Starts hanging with both hands apart. */
  begin(): void {
    this.travel = -SHIMMY_SPAN / 2;
  }

  /** `motion` is the body's movement in this frame. */
  hang(seconds: number, normal: Vec3, motion: Vec3): void {
    // Movement to the right, seen facing the wall.
    const along = normal[0] * motion[2] - normal[2] * motion[0];
    this.travel += along;
    const moves = Math.abs(along) > 0.00001;
    this.#place('right', SHIMMY_SPAN * 0.5, moves, seconds);
    this.#place('left', SHIMMY_SPAN * 1.5, moves, seconds);
  }

  #place(hand: 'right' | 'left', phase: number, moves: boolean, seconds: number): void {
    const period = SHIMMY_SPAN * 2;
    const gait = (this.travel + phase) / period;
    const anchor = Math.floor(gait) * period - phase + SHIMMY_SPAN / 2;
    const next = anchor + period * SHIMMY_REACH;
    // The hand holds on in the first half of its cycle and moves in the second.
    const wanted = clamp((gait - Math.floor(gait)) * 2 - 1, 0, 1);
    const before = this.#steps[hand];
    const step = moves ? wanted : mix(before, Math.round(wanted), 1 - Math.exp(-seconds / SETTLE_SECONDS));
    this.#steps[hand] = step;
    const at = mix(anchor, next, ease(step));
    this[hand].x = (at - this.travel) * GAIT_VIEW;
    this[hand].y = Math.sin(step * Math.PI) * SHIMMY_LIFT;
  }
}
