/** Rows of breaking waves along the coasts: position, movement, and how they push a boat. */

import { clamp, smoothstep } from '../../core/maths/scalar';

export const SURF = {
  /** Metres between two crests. */
  apart: 13,
  /** Slope of a coast in metres per metre; near the shore the bed is deeper by a bank. */
  slope: 0.008,
  /** Additional depth of that bank at the shore, and how quickly it ends. */
  bank: 3,
  bankEnds: 0.8,
  /** Slopes of the bed from which waves are weaker, and from which there are none, as at walls. */
  steep: 0.09,
  wall: 0.3,
} as const;

/** Shared by the shader and the boats, so that they agree. */
export interface Breakers {
  /** Number of crests that have arrived, with a fraction for the next one. */
  phase: number;
  /** Metres from the shore at which waves begin, and within which they have their full height. */
  reach: number;
  full: number;
  /** Range in map pixels around the camera's own, in each direction. */
  around: number;
}

/** Metres to the shore from water of this depth. */
function metresOut(depth: number): number {
  const { bank, bankEnds, slope } = SURF;
  // The depth is h + bank · h / (1 + bankEnds · h), where h grows linearly.
  const half = 1 + bank - bankEnds * depth;
  return (Math.sqrt(half * half + 4 * bankEnds * depth) - half) / (2 * bankEnds * slope);
}

/** Whether there are breaking waves over water of this depth. */
export const hasSurf = (depth: number, { reach }: Breakers): boolean => depth > 0 && metresOut(depth) < reach;

/** Speed towards the shore in metres per second; `falls` is the slope of the bed. Each crest carries a boat with it. */
export function surfPush(depth: number, falls: number, breakers: Breakers): number {
  const { reach, full } = breakers;
  if (depth <= 0) return 0;
  const high =
    (1 - smoothstep(Math.min(full, reach - 1), reach, metresOut(depth))) *
    (1 - smoothstep(SURF.steep, SURF.wall, falls));
  if (high === 0) return 0;
  const behind = metresOut(depth) / SURF.apart + breakers.phase;
  return high * (0.12 + 0.5 * (1 - (behind - Math.floor(behind))) ** 2);
}

/** State of the wave animation. */
export interface WaveFrame {
  /** Completed runs of the animation; the pattern repeats after ROUNDS. */
  rounds: number;
  index: number;
  /** Seconds since the current frame began. */
  timer: number;
}
const WAVE_FRAMES = 32;
const ROUNDS = 100;
/** Duration of a frame at normal speed, in seconds. */
const FRAME_SECONDS = 0.14;

/** Waves are fastest at noon, when the sea wind is strongest. */
const paceAt = (hour: number): number => 1 - 0.2 * (Math.abs(hour - 12) / 12);

/**
 * Advances the animation. `speed` has three steps: below 100 half speed, from 100 normal, from 200 one wave frame per
 * rendered frame.
 */
export function runWaves(frame: WaveFrame, speed: number, seconds: number, hour: number): void {
  const hundreds = clamp(Math.floor(speed / 100), 0, 2);
  frame.timer += seconds * paceAt(hour) * (hundreds === 0 ? 0.5 : 1);
  const passed = hundreds === 2 ? 1 : Math.floor(frame.timer / FRAME_SECONDS);
  frame.timer = hundreds === 2 ? 0 : frame.timer - passed * FRAME_SECONDS;
  const index = frame.index + passed;
  frame.index = index % WAVE_FRAMES;
  frame.rounds = (frame.rounds + Math.floor(index / WAVE_FRAMES)) % ROUNDS;
}

/** Number of crests that have arrived, with a fraction. */
export const wavePhase = ({ rounds, index, timer }: WaveFrame): number =>
  rounds + (index + timer / FRAME_SECONDS) / WAVE_FRAMES;
