/** The one clock of the shared world: a day is an hour of real time, and midnight falls on the hour. */

import { MINUTES_PER_DAY } from '../../core/clock';

export const DAY_MS = 3_600_000;
/** Game minutes in a real one. */
export const SHARED_PACE = (MINUTES_PER_DAY * 60_000) / DAY_MS;
const FIRST_MIDNIGHT = Date.UTC(2026, 0, 1);

/** Game minutes since the first midnight of the calendar, at a moment of the wall clock. */
export const worldMinutesAt = (ms: number): number =>
  Math.max(0, ((ms - FIRST_MIDNIGHT) / DAY_MS) * MINUTES_PER_DAY);

/** The next moment at which the world's clock shows an hour. */
export function nextHourAt(hour: number, now: number): number {
  const at = Math.floor(now / DAY_MS) * DAY_MS + (hour / 24) * DAY_MS;
  return at > now ? at : at + DAY_MS;
}
