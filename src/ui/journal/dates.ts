/** Time as people tell it: twelve months of thirty days. */

import { MINUTES_PER_DAY } from '../../core/clock';
import { DAYS_PER_MONTH, MONTHS_PER_YEAR, monthAt } from '../../land/weather/season';
import { t } from '../words';

/** The year in which the story begins. */
const FIRST_YEAR = 405;

/** How long something has time: in the last two days every hour counts. */
export function timeLeftText(minutes: number): string {
  const hours = Math.max(0, Math.ceil(minutes / 60));
  return hours > 48
    ? t('quest.journal.timeLeft', { days: Math.round(hours / 24) })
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
