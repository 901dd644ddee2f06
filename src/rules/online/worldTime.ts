/** The clock of the shared world: a day takes one real hour, and midnight is on the hour. */

import { MINUTES_PER_DAY } from '../../core/clock';

export const DAY_MS = 3_600_000;
/** Game minutes per real minute. */
export const SHARED_PACE = (MINUTES_PER_DAY * 60_000) / DAY_MS;
const FIRST_MIDNIGHT = Date.UTC(2026, 0, 1);

/** Game minutes since the calendar's first midnight, for a Unix time in milliseconds. */
export const worldMinutesAt = (ms: number): number =>
  Math.max(0, ((ms - FIRST_MIDNIGHT) / DAY_MS) * MINUTES_PER_DAY);

/** The day of the shared world at a Unix time in milliseconds. */
export const worldDayAt = (ms: number): number => Math.floor(worldMinutesAt(ms) / MINUTES_PER_DAY);

/** The next Unix time at which the world's clock shows this hour. */
export function nextHourAt(hour: number, now: number): number {
  const at = Math.floor(now / DAY_MS) * DAY_MS + (hour / 24) * DAY_MS;
  return at > now ? at : at + DAY_MS;
}
