/** Rows of breakers that roll in along the coasts: where they are, how they come on, and how they carry a boat. */

import { clamp, smoothstep } from '../../core/maths/scalar';

export const SURF = {
  /** Metres from crest to crest. */
  apart: 13,
  /** Metres that a coast's own slope falls in one; beside the shore its bed lies deeper by a bank. */
  slope: 0.008,
  /** How much deeper that bank is right at the shore, and how soon it ends. */
  bank: 3,
  bankEnds: 0.8,
  /** Beds that fall by so much in a metre begin to take the waves' strength, and take all of it: walls have no surf. */
  steep: 0.09,
  wall: 0.3,
} as const;

/** What the picture and the boats must agree about. */
export interface Breakers {
  /** Crests that have come in, with the share of the way that the next ones have come after them. */
  phase: number;
  /** Metres from the shore at which they begin, and within which they have their full height. */
  reach: number;
  full: number;
  /** Map pixels around the eye's own in which they are laid, each way. */
  around: number;
}

/** Metres to the shore from water of that depth. */
function metresOut(depth: number): number {
  const { bank, bankEnds, slope } = SURF;
  // The depth is h + bank · h / (1 + bankEnds · h), and h grows steadily.
  const half = 1 + bank - bankEnds * depth;
  return (Math.sqrt(half * half + 4 * bankEnds * depth) - half) / (2 * bankEnds * slope);
}

/** Whether breakers roll over water of that depth. */
export const hasSurf = (depth: number, { reach }: Breakers): boolean => depth > 0 && metresOut(depth) < reach;

/** Metres a second towards the shore, over a bed that falls by so much in a metre: each crest takes along what it lifts. */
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

/** Where the waves are in their round of pictures. */
export interface WaveFrame {
  /** Those that are over; the picture repeats itself after ROUNDS. */
  rounds: number;
  index: number;
  /** Seconds since that picture came. */
  timer: number;
}
const WAVE_FRAMES = 32;
const ROUNDS = 100;
/** Seconds that a picture stays at their own speed. */
const FRAME_SECONDS = 0.14;

/** Waves run quickest at noon, when the wind from the sea is up. */
const paceAt = (hour: number): number => 1 - 0.2 * (Math.abs(hour - 12) / 12);

/** Lets them run on; `speed` counts in whole hundreds: half as fast, as they are, or a new picture in each frame. */
export function runWaves(frame: WaveFrame, speed: number, seconds: number, hour: number): void {
  const hundreds = clamp(Math.floor(speed / 100), 0, 2);
  frame.timer += seconds * paceAt(hour) * (hundreds === 0 ? 0.5 : 1);
  const passed = hundreds === 2 ? 1 : Math.floor(frame.timer / FRAME_SECONDS);
  frame.timer = hundreds === 2 ? 0 : frame.timer - passed * FRAME_SECONDS;
  const index = frame.index + passed;
  frame.index = index % WAVE_FRAMES;
  frame.rounds = (frame.rounds + Math.floor(index / WAVE_FRAMES)) % ROUNDS;
}

/** How many crests have come in. */
export const wavePhase = ({ rounds, index, timer }: WaveFrame): number =>
  rounds + (index + timer / FRAME_SECONDS) / WAVE_FRAMES;
