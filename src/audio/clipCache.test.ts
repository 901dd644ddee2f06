/*
 * Checks with plain objects which clips `ClipCache` drops when the limit is exceeded.
 */
import { expect, it } from 'vitest';
import { ClipCache } from './clipCache';

it('removes the least recently used sounds when a new one needs their room', () => {
  const cache = new ClipCache<{ length: number }>(10);
  const kept = () => [1, 2, 3, 4].filter((id) => cache.get(id));
  cache.add(1, { length: 4 });
  cache.add(2, { length: 4 });
  cache.get(1);
  cache.add(3, { length: 4 });
  expect(kept()).toEqual([1, 3]);
  // The old clip 3 is subtracted first, so 4 + 6 exactly fills the limit of 10.
  cache.add(3, { length: 6 });
  expect(kept()).toEqual([1, 3]);
  cache.add(4, { length: 99 });
  expect(kept()).toEqual([4]);
});
