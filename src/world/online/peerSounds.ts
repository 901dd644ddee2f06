/** What others do, by ear: steps, hoofs, strokes, tools and blows. */

import { SOUND } from '../../core/codes/sounds';
import type { Vec3 } from '../../core/units';
import { MOVE_LOOKS, moveOf, RIDES } from '../../rules/online/frames';
import { readSetting } from '../../systems/settings/settings';
import { GALLOP_STRIDE_M, plainStepSound, STROKE_M, underfootAt } from '../underfoot';
import type { Uses } from '../uses';

/** Metres between two sounds of each way to move. */
const STRIDES = { step: 1.3, hoofs: GALLOP_STRIDE_M, stroke: STROKE_M } as const;
export const HEARD_RANGE_M = 22;
/** Milliseconds between two blows of a tool. */
const TOOL_INTERVAL_MS = 900;
/** Milliseconds between any two steps: in a crowd more cannot be distinguished, and each sound costs time. */
const MIN_STEP_GAP_MS = 90;
/** Metres above the feet from which the ground is searched, and how far. */
const [KNEE_M, GROUND_WITHIN_M] = [0.5, 1];
const DOWN: Vec3 = [0, -1, 0];

/** State of one player's sounds. */
export interface Heard {
  x: number;
  z: number;
  walked: number;
  struck: boolean;
  workedAt: number;
}
export const silent = (): Heard => ({ x: 0, z: 0, walked: 0, struck: false, workedAt: 0 });

/** How a player moves, as far as it can be heard. Null for silence: in a boat, in the air, or climbing. */
function gaitOf(mv: number, isAboard: boolean): keyof typeof STRIDES | null {
  if (isAboard) return null;
  if ((mv & RIDES) !== 0) return 'hoofs';
  const { footing } = MOVE_LOOKS[moveOf(mv)];
  return footing === 'ground' ? 'step' : footing === 'water' ? 'stroke' : null;
}

export class PeerSounds {
  #steppedAt = 0;

  constructor(
    private readonly world: Uses<'climateHere' | 'controller' | 'playAt' | 'renderer' | 'sky' | 'streamer'>,
  ) {}

  /** Call once a frame. A player who is not `noticed` makes no sound, but their steps are counted. */
  hear(heard: Heard, mv: number, at: Vec3, isAboard: boolean, noticed: boolean, now: number): void {
    const move = moveOf(mv);
    const strikes = move === 'strike';
    const gone = Math.hypot(at[0] - heard.x, at[2] - heard.z);
    heard.x = at[0];
    heard.z = at[2];
    const gait = gaitOf(mv, isAboard);
    // A larger step is a teleport, or a move of the floating origin.
    if (gait && gone < STRIDES[gait]) heard.walked += gone;
    const steps = gait !== null && heard.walked > STRIDES[gait];
    if (steps || !gait) heard.walked = 0;
    if (noticed) {
      const isLoud = readSetting('Peers', 'Attack');
      if (strikes && !heard.struck && isLoud) this.world.playAt(SOUND.SwingMediumPitch, at, 0.6);
      if (move === 'gather' && isLoud && now - heard.workedAt > TOOL_INTERVAL_MS) {
        heard.workedAt = now;
        this.world.playAt(SOUND.Pounding, at, 0.4);
      }
      if (steps) this.#step(gait, at, move === 'sneak' ? 0.5 : 1, now);
    }
    heard.struck = strikes;
  }

  #step(gait: keyof typeof STRIDES, at: Vec3, loudness: number, now: number): void {
    if (now - this.#steppedAt < MIN_STEP_GAP_MS || !readSetting('Peers', 'Footsteps')) return;
    this.#steppedAt = now;
    const { world } = this;
    if (gait === 'hoofs') world.playAt(SOUND.HoofsTrot, at, 0.4);
    else if (gait === 'stroke') world.playAt(SOUND.Swim, at, 0.3);
    else world.playAt(this.#groundSound(at), at, 0.2 * loudness);
  }

  #groundSound(at: Vec3): number {
    const { world } = this;
    const { collider } = world.controller.scene.stage;
    const { key } = collider.raycastHit([at[0], at[1] + KNEE_M, at[2]], DOWN, GROUND_WITHIN_M);
    return plainStepSound(underfootAt(world, at, key));
  }
}
