/*
 * Replays a download of 500 bytes on a fake clock and compares the percents that pass the limit.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { progressReports } from './progressReports';

afterEach(() => vi.useRealTimers());

// Each step is 0.2 percent. At 500 ms per step, 0.4 comes after 1000 ms, and 1 as a new whole
// percent.
test.each([
  ['a fast download reports only whole percents', 1, [0, 1, 2]],
  ['a slow download also reports once a second', 500, [0, 0.4, 0.8, 1, 1.4, 1.8, 2]],
])('%s', (_, msPerStep, expected) => {
  vi.useFakeTimers({ toFake: ['performance'] });
  const percents: number[] = [];
  const onProgress = progressReports(({ percent }) => percents.push(percent));
  for (let transferred = 0; transferred <= 10; transferred++) {
    onProgress({ transferred, total: 500 });
    vi.advanceTimersByTime(msPerStep);
  }
  expect(percents).toEqual(expected);
});
