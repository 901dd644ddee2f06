/** The calendar's year: twelve months of thirty days. */

import { MINUTES_PER_DAY } from '../../core/clock';
import type { Season } from '../../core/codes/textures';

export const DAYS_PER_MONTH = 30;
export const MONTHS_PER_YEAR = 12;
export const DAYS_PER_YEAR = MONTHS_PER_YEAR * DAYS_PER_MONTH;

/** 0 for the first month of the year. */
export function monthAt(minutes: number): number {
  return Math.floor(minutes / (MINUTES_PER_DAY * DAYS_PER_MONTH)) % MONTHS_PER_YEAR;
}

/** Winter is the last month of the year and the first two. */
export function seasonAt(minutes: number): Season {
  const month = monthAt(minutes);
  return month === MONTHS_PER_YEAR - 1 || month < 2 ? 'winter' : 'summer';
}
