/*
 * Checks holidays at the edges of days and years, which buildings they close, and that regions'
 * own days differ.
 */
import { expect, test } from 'vitest';
import { BUILDING } from '../../core/codes/places';
import { holidayAt, restsToday } from './holidays';

/**
 * Month and day count from 1: at(7, 10) is ((180 + 9) * 24 + 12) * 60 = 272880.
 */
const at = (month: number, day: number, hour = 12) => (((month - 1) * 30 + day - 1) * 24 + hour) * 60;

test.each([
  ['the first hour of the year', at(1, 1, 0), 'newYear', true],
  ['the same day years later', at(1, 1) + 360 * 1440 * 7, 'newYear', true],
  ['a holiday with open shops', at(7, 10), 'merchants', false],
  ['the day after', at(7, 11), undefined, false],
  ['the last minute of the year', at(12, 30, 24) - 1, 'oldYear', true],
])('%s', (_, minutes, key, shut) => {
  expect(holidayAt(minutes, 3)?.key).toBe(key);
  expect(restsToday(BUILDING.Bank, minutes, 3) !== null).toBe(shut);
  expect(restsToday(BUILDING.Tavern, minutes, 3)).toBeNull();
});

test('each region also has a day of its own', () => {
  const days = Array.from({ length: 360 }, (_, day) => day * 1440);
  const founded = (region: number) => days.filter((day) => holidayAt(day, region)?.key === 'founders');
  // Region 3 gets month 21 % 12 + 1 = 10 and day 33 % 30 + 1 = 4; region 4 gets month 5, day 15.
  expect([founded(3).length, founded(4).length]).toEqual([1, 1]);
  expect(founded(3)).not.toEqual(founded(4));
});
