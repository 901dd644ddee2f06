/** When lightning strikes, for the eye and for the ear: both ask the same clock and get the same storm. */

import { hashPoint } from '../ground/noise';

/** Seconds in which at most one strike falls. */
const SLOT = 4;

export interface Strike {
  /** Seconds since it fell. */
  readonly age: number;
  /** Metres away; thunder takes a second for every 340. */
  readonly distance: number;
}

/** The last strike before a moment, or null for a quiet one. `perHour` comes with the air. */
export function lastStrike(seconds: number, perHour: number): Strike | null {
  const slot = Math.floor(seconds / SLOT);
  for (let back = 0; back < 5; back++) {
    const number = slot - back;
    if (hashPoint(number, 0, 41) >= (perHour * SLOT) / 3600) continue;
    const age = seconds - (number + hashPoint(number, 1, 41)) * SLOT;
    if (age >= 0) return { age, distance: 300 + hashPoint(number, 2, 41) * 3200 };
  }
  return null;
}

/** Brightness of the flash: two or three beats within half a second. */
export function flashOf({ age, distance }: Strike): number {
  if (age > 0.7) return 0;
  const beats = Math.max(0, Math.sin(age * 26)) * Math.exp(-age * 5);
  return beats * (1.3 - distance / 4000);
}
