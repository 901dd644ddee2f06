/** Moves a boat up and down with the waves, and pitches her. */

import { swellAt } from '../../land/water/swell';
import { listOf } from '../../life/sea/condition';
import type { Boat } from './boat';

export interface Seaway {
  /** Metres of water below her. */
  readonly depth: number;
  readonly wind: number;
  /** False if the water is drawn flat. */
  readonly stirs: boolean;
  /** Time of the drawn waves, in seconds. */
  readonly time: number;
}

export function rideWaves(boat: Boat, { depth, wind, stirs, time }: Seaway, seconds: number): void {
  const { x, z, hull, motion } = boat;
  const { sunk } = listOf(hull, boat.condition);
  if (boat.condition.hull > 0) boat.sunk += (sunk - boat.sunk) * Math.min(1, seconds);
  const reach = hull.length * 0.35;
  const [sin, cos] = [Math.sin(motion.yaw) * reach, Math.cos(motion.yaw) * reach];
  const bow = stirs ? swellAt(x + sin, z + cos, depth, wind, time) : 0;
  const stern = stirs ? swellAt(x - sin, z - cos, depth, wind, time) : 0;
  const share = 1 - Math.exp(-6 * seconds);
  boat.heave += ((bow + stern) / 2 - boat.heave) * share;
  // Extra pitch for waves that are too short to be drawn.
  const nods = Math.sin(time * 1.7 + boat.uid) * (0.006 + wind * 0.0022) * Math.min(1, 9 / hull.length);
  boat.pitch += (Math.atan2(bow - stern, reach * 2) + nods - boat.pitch) * share;
}
