/** When lightning strikes, for the eye and for the ear: both ask the same clock and get the same storm. */

import { hashPoint } from '../ground/noise';

/** Seconds in which at most one strike falls. */
const SLOT = 4;

const SPEED_OF_SOUND = 340;
/** Metres to the nearest and the farthest strike of a storm, and strikes an hour of one that is overhead. */
const NEAREST = 300;
const FARTHEST = 3500;
const OVERHEAD = 240;
/** Slots to look back: thunder from the farthest strike is under way for as long. */
const SLOTS_BACK = 4;

export interface Strike {
  /** Seconds since it fell. */
  readonly age: number;
  /** Metres away. */
  readonly distance: number;
}

/** The strikes whose light or thunder may still be under way, the latest first. `perHour` comes with the air. */
function* strikesBefore(seconds: number, perHour: number): Generator<Strike> {
  const slot = Math.floor(seconds / SLOT);
  // One that strikes seldom is still on its way.
  const nearest = NEAREST + (1 - Math.min(1, perHour / OVERHEAD)) * (FARTHEST - NEAREST) * 0.8;
  for (let number = slot; number >= slot - SLOTS_BACK; number--) {
    if (hashPoint(number, 0, 41) >= (perHour * SLOT) / 3600) continue;
    const age = seconds - (number + hashPoint(number, 1, 41)) * SLOT;
    if (age >= 0) yield { age, distance: nearest + hashPoint(number, 2, 41) * (FARTHEST - nearest) };
  }
}

/** The last strike before a moment, or null for a quiet one. */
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

/** Brightness of the flash: two or three beats within half a second. */
export function flashOf({ age, distance }: Strike): number {
  if (age > 0.7) return 0;
  const beats = Math.max(0, Math.sin(age * 26)) * Math.exp(-age * 5);
  return beats * (1.3 - distance / 4000);
}
