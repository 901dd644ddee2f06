/*
 * Looks at the herds of a whole row of map pixels at chosen hours, and checks which animals appear
 * by climate, by time of day and on a repeated call.
 */
import { expect, test } from 'vitest';
import { CLIMATE } from '../../core/codes/places';
import { herdsOn } from './herds';

/**
 * A herd appears only by chance, so one map pixel could be empty. The hour is added to the start
 * of day 8.
 */
const seen = (climate: number, hour: number) =>
  Array.from({ length: 120 }, (_, px) => herdsOn(px, 40, climate, 8 * 1440 + hour * 60)).flat();

test('animals appear in their climates and hours, the same on every machine', () => {
  const woods = seen(CLIMATE.Woodlands, 12);
  expect(woods.length).toBeGreaterThan(40);
  expect(new Set(woods.map(({ animal }) => animal))).toEqual(new Set(['deer', 'hare']));
  // Hour 6 lies in the morning dusk from 5 to 8, when animals marked for dusk may appear.
  expect(seen(CLIMATE.Woodlands, 6).some(({ animal }) => animal === 'fox')).toBe(true);
  expect(seen(CLIMATE.Desert, 12).every(({ animal }) => animal === 'gazelle')).toBe(true);
  // Hour 2 is before animals wake at 5.
  expect(seen(CLIMATE.Woodlands, 2)).toEqual([]);
  // The random numbers are seeded by place, day and table row, so a second call must give equal
  // herds.
  expect(seen(CLIMATE.Woodlands, 12)).toEqual(woods);
});
