/** Steps and blows of other players. */

import { SOUND } from '../../core/codes/sounds';
import type { Vec3 } from '../../core/units';
import { moveOf } from '../../rules/online/frames';
import { readSetting } from '../../systems/settings/settings';
import type { Uses } from '../uses';

/** Metres between two steps, and the range of the sounds. */
const [STRIDE_M, RANGE_M] = [1.3, 22];

/** Milliseconds between any two steps: in a crowd more cannot be distinguished, and each sound costs time. */
const MIN_STEP_GAP_MS = 90;

/** State of one player's sounds. */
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

  /** Call once a frame. A player who is not `noticed` makes no sound, but their steps are counted. */
  hear(heard: Heard, mv: number, at: Vec3, away: number, noticed: boolean, now: number): void {
    const strikes = moveOf(mv) === 'strike';
    const gone = Math.hypot(at[0] - heard.x, at[2] - heard.z);
    heard.x = at[0];
    heard.z = at[2];
    // A larger step is a teleport, or a move of the floating origin.
    if (gone < STRIDE_M) heard.walked += gone;
    const steps = heard.walked > STRIDE_M;
    if (steps) heard.walked = 0;
    if (noticed && away < RANGE_M) {
      if (strikes && !heard.struck && readSetting('Peers', 'Attack'))
        this.world.playAt(SOUND.SwingMediumPitch, at, 0.6);
      if (steps) this.#step(at, now);
    }
    heard.struck = strikes;
  }

  #step(at: Vec3, now: number): void {
    if (now - this.#steppedAt < MIN_STEP_GAP_MS || !readSetting('Peers', 'Footsteps')) return;
    this.#steppedAt = now;
    const outside = this.world.controller.mode === 'exterior';
    this.world.playAt(outside ? SOUND.StepEarth : SOUND.StepStone, at, 0.2);
  }
}
