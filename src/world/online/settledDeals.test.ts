/*
 * Checks which ids SettledDeals drops once saves are confirmed.
 */
import { expect, test } from 'vitest';
import { SettledDeals } from './settledDeals';

test('a deal is forgotten only after the service has a save that names it', () => {
  const deals = new SettledDeals();
  const ids = Array.from({ length: 160 }, (_, place) => `deal-${place}`);
  for (const id of ids) deals.add(id);
  expect(deals.write()).toEqual(ids);
  // Of 120 stored ids 100 are kept, so the 20 oldest go.
  deals.markStored(ids.slice(0, 120));
  expect(deals.write()).toEqual(ids.slice(20));
});
