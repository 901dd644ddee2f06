import { expect, test } from 'vitest';
import { hurriedSteps } from './clock';

test.each([
  { framesPerSecond: 240, haste: 5, passes: 15 },
  { framesPerSecond: 60, haste: 5, passes: 15 },
  { framesPerSecond: 30, haste: 5, passes: 15 },
  { framesPerSecond: 144, haste: 1, passes: 3 },
  // A very slow machine does not make up for all of it, but time is never slower than normal.
  { framesPerSecond: 15, haste: 5, passes: 7.5 },
  { framesPerSecond: 4, haste: 1, passes: 1 },
  { framesPerSecond: 60, haste: 0, passes: 1 },
])('at $framesPerSecond frames a second, haste $haste lets $passes s pass in one', (row) => {
  const { count, seconds } = hurriedSteps(1 / row.framesPerSecond, row.haste);
  expect(count * seconds * row.framesPerSecond).toBeCloseTo(row.passes, 6);
  // Foes and horses take no longer steps.
  expect(seconds).toBeLessThan(0.1);
});
