/*
 * Checks that the search for a site near a town can be repeated from its seed and gives up after a
 * fixed number of tries.
 */
import { expect, test, vi } from 'vitest';
import { siteNearTown } from './bounties';

const ASHFORD = { name: 'Ashford', px: 10, py: 20 };
const OAKHAM = { name: 'Oakham', px: 90, py: 20 };

test('a seed always gives the same site, with the way from its town', () => {
  const north = ({ px, py }: typeof ASHFORD) => ({ x: px, y: py - 3 });
  const sites = [0, 1, 2, 3, 4, 5, 6, 7].map((seed) => siteNearTown(seed, [null, ASHFORD, OAKHAM], north));
  // Leaving out the null town changes nothing, because nulls are filtered before the draw.
  expect(sites).toEqual(sites.map((site) => siteNearTown(site!.seed, [ASHFORD, OAKHAM], north)));
  expect(new Set(sites.map((site) => site?.near)).size).toBe(2);
  // The site is 3 pixels north: 20 - 3 = 17, and 3 falls in the middle distance.
  expect(sites[0]).toMatchObject({ id: 'near:0', py: 17, words: `a few hours north of ${sites[0]?.near}` });
});

test('returns null without a town or after too many tries', () => {
  const nothing = vi.fn(() => null);
  expect([siteNearTown(1, [ASHFORD], nothing), siteNearTown(1, [null], nothing)]).toEqual([null, null]);
  // All 32 calls come from the first search; without a town the loop never runs.
  expect(nothing).toHaveBeenCalledTimes(32);
});
