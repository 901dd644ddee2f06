/** Times of lightning strikes. They depend on the time only, so that light and sound belong to the same strikes. */

import { hashPoint } from '../ground/noise';

/** Seconds in which at most one strike occurs. */
const SLOT_S = 4;

const SPEED_OF_SOUND = 340;
/** Distance of the nearest and the farthest strike in metres, and strikes per hour of a storm overhead. */
const NEAREST_M = 300;
const FARTHEST_M = 3500;
const OVERHEAD_STRIKES_PER_HOUR = 240;
/** Slots to look back: thunder from the farthest strike takes that long. */
const SLOTS_BACK = 4;

export interface Strike {
  /** Seconds since the strike. */
  readonly age: number;
  /** Metres. */
  readonly distance: number;
}

/** Strikes whose light or thunder may not be over, latest first. `perHour` is the air's `lightning`. */
function* strikesBefore(seconds: number, perHour: number): Generator<Strike> {
  const slot = Math.floor(seconds / SLOT_S);
  // A storm with few strikes is still far away.
  const nearest =
    NEAREST_M + (1 - Math.min(1, perHour / OVERHEAD_STRIKES_PER_HOUR)) * (FARTHEST_M - NEAREST_M) * 0.8;
  for (let number = slot; number >= slot - SLOTS_BACK; number--) {
    if (hashPoint(number, 0, 41) >= (perHour * SLOT_S) / 3600) continue;
    const age = seconds - (number + hashPoint(number, 1, 41)) * SLOT_S;
    if (age >= 0) yield { age, distance: nearest + hashPoint(number, 2, 41) * (FARTHEST_M - nearest) };
  }
}

/** The last strike before a time, or null if there is none. */
export const lastStrike = (seconds: number, perHour: number): Strike | null =>
  strikesBefore(seconds, perHour).next().value ?? null;

/** The strike whose thunder arrived within the last `passed` seconds. */
export function thunderAt(seconds: number, passed: number, perHour: number): Strike | null {
  for (const strike of strikesBefore(seconds, perHour)) {
    const heardFor = strike.age - strike.distance / SPEED_OF_SOUND;
    if (heardFor >= 0 && heardFor < passed) return strike;
  }
  return null;
}

/** Brightness of the flash: two or three flickers within half a second. */
export function flashOf({ age, distance }: Strike): number {
  if (age > 0.7) return 0;
  const beats = Math.max(0, Math.sin(age * 26)) * Math.exp(-age * 5);
  return beats * (1.3 - distance / 4000);
}
