/*
 * Turns the gap between two times in milliseconds into translated words. It picks the largest unit
 * that fits and rounds down, so 90 minutes read as 1 hour.
 */
import { t } from '../words';

const MINUTE = 60_000;
const HOUR = 60 * MINUTE;
const DAY = 24 * HOUR;

/** The time since `then` in words, for example "3 hours ago". */
export function agoText(then: number, now: number): string {
  const passed = now - then;
  // A `then` that lies in the future gives a negative gap and also ends up here.
  if (passed < MINUTE) return t('menu.save.agoNow');
  if (passed < HOUR) return t('menu.save.agoMinutes', { n: Math.floor(passed / MINUTE) });
  if (passed < DAY) return t('menu.save.agoHours', { n: Math.floor(passed / HOUR) });
  return t('menu.save.agoDays', { n: Math.floor(passed / DAY) });
}
