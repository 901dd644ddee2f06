/** Steps and blows of other players, as one hears them from where one stands. */

import { SOUND } from '../../core/codes/sounds';
import type { Vec3 } from '../../core/units';
import { moveOf } from '../../rules/online/frames';
import { readSetting } from '../../systems/settings/settings';
import type { Uses } from '../uses';

/** Metres between two steps, and from which nobody hears them. */
const [STRIDE, HEARD] = [1.3, 22];

/** Milliseconds between two steps of whomever: the feet of a crowd are no more than a patter, and each sound has its price. */
const STEPS_APART = 90;

/** What was heard of one player. */
export interface Heard {
  x: number;
  z: number;
  walked: number;
  struck: boolean;
}
export const silent = (): Heard => ({ x: 0, z: 0, walked: 0, struck: false });

export class PeerSounds {
  #steppedAt = 0;

  constructor(private readonly world: Uses<'controller' | 'playAt'>) {}

  /** Once a frame. Who is not `noticed` walks on silently, and sounds from the next step on when they are. */
  hear(heard: Heard, mv: number, at: Vec3, away: number, noticed: boolean, now: number): void {
    const strikes = moveOf(mv) === 'strike';
    const gone = Math.hypot(at[0] - heard.x, at[2] - heard.z);
    heard.x = at[0];
    heard.z = at[2];
    // The floating origin has moved, or they have come another way.
    if (gone < STRIDE) heard.walked += gone;
    const steps = heard.walked > STRIDE;
    if (steps) heard.walked = 0;
    if (noticed && away < HEARD) {
      if (strikes && !heard.struck && readSetting('Peers', 'Attack'))
        this.world.playAt(SOUND.SwingMediumPitch, at, 0.6);
      if (steps) this.#step(at, now);
    }
    heard.struck = strikes;
  }

  #step(at: Vec3, now: number): void {
    if (now - this.#steppedAt < STEPS_APART || !readSetting('Peers', 'Footsteps')) return;
    this.#steppedAt = now;
    const outside = this.world.controller.mode === 'exterior';
    this.world.playAt(outside ? SOUND.StepEarth : SOUND.StepStone, at, 0.2);
  }
}
