/** Plays an animation and blends it with the one before. */

import type { Clip, Skeleton } from '../../assets/tarnwick/body';
import { mixPose, type Pose, poseAt, restPose } from '../../assets/tarnwick/tarnSkin';

/** Seconds of blending. */
export const BLEND_SECONDS = 0.18;

export class Movement {
  clip: Clip | null = null;
  seconds = 0;
  readonly pose: Pose;
  readonly #before: Pose;
  /** Weight of the pose before the change, fading to 0. */
  #left = 0;
  #fades = BLEND_SECONDS;

  constructor(private readonly skeleton: Skeleton) {
    this.pose = restPose(skeleton);
    this.#before = restPose(skeleton);
  }

  /** Starts an animation. Between two walking animations the phase of the step is kept. */
  play(clip: Clip | null, fades = BLEND_SECONDS): void {
    const { pose, clip: old } = this;
    if (clip === old) return;
    const isStride = old !== null && clip !== null && old.pace > 0 && clip.pace > 0;
    this.seconds = isStride ? (this.seconds / old.seconds) * clip.seconds : 0;
    // A body that first appears lying down does not play the fall.
    if (!old && clip && !clip.repeats) this.seconds = clip.seconds;
    this.clip = clip;
    this.#before.turns.set(pose.turns);
    this.#before.place.set(pose.place);
    this.#left = old ? 1 : 0;
    this.#fades = fades;
  }

  step(seconds: number, pace: number): void {
    const { clip } = this;
    if (!clip) return;
    this.seconds += seconds * pace;
    if (clip.repeats) this.seconds %= clip.seconds;
    this.#left = Math.max(0, this.#left - seconds / this.#fades);
  }

  updatePose(): void {
    if (!this.clip) return;
    poseAt(this.skeleton, this.clip, this.seconds, this.pose);
    const left = this.#left;
    if (left > 0) mixPose(this.pose, this.#before, left * left * (3 - 2 * left));
  }
}
