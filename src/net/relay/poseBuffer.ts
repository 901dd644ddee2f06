/**
 * Buffer of another player's poses. They arrive at uneven times, so they are shown with a small delay and
 * interpolated. Allocates nothing.
 */

import { yawBetween } from '../../core/maths/scalar';
import type { Pose } from '../../rules/online/frames';

/** Players are shown this many milliseconds in the past. */
const INTERPOLATION_DELAY_MS = 180;
/** Milliseconds: a longer gap between two poses was a pause. The movement is shown only in its last part. */
const MAX_GAP_MS = 250;
/** Metres: between poses farther apart, a player has not walked but teleported. */
const MAX_STEP_M = 12;
const MAX_POSES = 6;
/** The clocks of two machines drift apart by less than this. */
const CLOCK_DRIFT = 1e-4;

export interface ShownPose {
  x: number;
  y: number;
  z: number;
  a: number;
  mv: number;
}

export class PoseBuffer {
  readonly #poses: Pose[] = [];
  readonly #times: number[] = [];
  /**
   * The smallest difference between our clock and theirs: that of the pose with the least delay. It rises slowly, or
   * after an hour together the other player would move in jerks.
   */
  #lead = Number.POSITIVE_INFINITY;

  /** `now` is in milliseconds, on the same clock as for `at`. */
  add(pose: Pose, now: number): void {
    const sent = pose.ts ?? now;
    const newest = this.#times.at(-1);
    if (newest !== undefined && sent <= newest) return;
    this.#lead = Math.min(this.#lead + (sent - (newest ?? sent)) * CLOCK_DRIFT, now - sent);
    this.#poses.push(pose);
    this.#times.push(sent);
    if (this.#poses.length <= MAX_POSES) return;
    this.#poses.shift();
    this.#times.shift();
  }

  /** Writes the pose for `now`. Returns false if none was received yet. */
  at(now: number, out: ShownPose): boolean {
    const time = now - this.#lead - INTERPOLATION_DELAY_MS;
    const last = this.#poses.length - 1;
    if (last < 0) return false;
    let next = last;
    while (next > 0 && this.#times[next - 1]! > time) next--;
    const to = this.#poses[next]!;
    const from = this.#poses[next - 1];
    out.x = to.x;
    out.y = to.y;
    out.z = to.z;
    out.a = to.a;
    out.mv = to.mv;
    if (!from || time >= this.#times[next]! || Math.hypot(to.x - from.x, to.z - from.z) > MAX_STEP_M)
      return true;
    const end = this.#times[next]!;
    const begin = Math.max(this.#times[next - 1]!, end - MAX_GAP_MS);
    const left = 1 - Math.max(0, (time - begin) / (end - begin));
    out.x -= (to.x - from.x) * left;
    out.y -= (to.y - from.y) * left;
    out.z -= (to.z - from.z) * left;
    out.a -= yawBetween(from.a, to.a) * left;
    // The player still walks until the end of the last segment.
    if (left > 0 && to.mv !== from.mv) out.mv = from.mv;
    return true;
  }
}
