/** Dates of the game's calendar: twelve months of thirty days. */

import { MINUTES_PER_DAY } from '../../core/clock';
import { DAYS_PER_MONTH, MONTHS_PER_YEAR, monthAt } from '../../land/weather/season';
import { t } from '../words';

/** The year in which the game begins. */
const FIRST_YEAR = 405;

/** Time left until a deadline, in whole days, so that it never ends sooner; in hours for the last two days. */
export function timeLeftText(minutes: number): string {
  const hours = Math.max(0, Math.ceil(minutes / 60));
  return hours > 48
    ? t('quest.journal.timeLeft', { days: Math.floor(hours / 24) })
    : t('quest.journal.hoursLeft', { hours });
}

export function dateText(minutes: number): string {
  const day = Math.floor(minutes / MINUTES_PER_DAY);
  return t('time.date', {
    day: (day % DAYS_PER_MONTH) + 1,
    month: t(`time.month.${monthAt(minutes)}`),
    year: String(FIRST_YEAR + Math.floor(day / DAYS_PER_MONTH / MONTHS_PER_YEAR)),
  });
}
