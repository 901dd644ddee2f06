/*
 * Checks that rented rooms and shop shelves survive a save that passes through JSON, that shelves
 * refill in a later period, and that a town's map id changes what its shop stocks. Each test
 * builds fresh ledgers and gives them plain minute counts in place of a clock.
 */
import { expect, it } from 'vitest';
import { BUILDING } from '../../core/codes/places';
import type { BuildingSite } from '../../scenes/scene';
import { TownLedger } from './townLedger';

const shop = (key: number, mapId = 77): BuildingSite =>
  ({
    key,
    building: { data: { buildingType: BUILDING.GeneralStore, quality: 8, nameSeed: 5 } },
    location: { mapTableData: { mapId } },
  }) as unknown as BuildingSite;

it('a paid room and emptied shelves are saved, and shelves are refilled after some days', () => {
  const before = new TownLedger();
  before.rent(shop(1), 1000, 1440);
  before.rent(shop(1), 1100, 1440);
  const things = before.shelves(shop(2), 1000);
  const full = things.length;
  // Cuts the array that the ledger itself keeps, as a purchase does.
  things.splice(1);

  const after = new TownLedger();
  after.section.load(JSON.parse(JSON.stringify(before.section.write())));
  // The second rental starts where the first ends, at 2440, and so ends at 3880.
  expect(after.rentedUntil(shop(1))).toBe(1000 + 2 * 1440);
  expect(after.shelves(shop(2), 1200)).toEqual(things);
  expect(full).toBeGreaterThan(3);
  expect(after.shelves(shop(2), 1000 + 10 * 1440).length).toBeGreaterThan(3);
});

it('emptied shelves are saved, also when the clock is behind that of earlier ones', () => {
  const [before, after] = [new TownLedger(), new TownLedger()];
  // A character that comes back from the shared world, whose calendar is years ahead.
  before.shelves(shop(1), 9000 * 1440);
  // Period 0 differs from period 3000 of the first shop, whose entry is dropped here.
  before.shelves(shop(2), 1000).splice(1);
  after.section.load(JSON.parse(JSON.stringify(before.section.write())));
  expect(after.shelves(shop(2), 1200)).toHaveLength(1);
});

it('shops of towns that are built alike have different goods', () => {
  const ledger = new TownLedger();
  const goods = [77, 78, 79].map((mapId) =>
    ledger
      .shelves(shop(1, mapId), 1000)
      .map(({ name }) => name)
      .join(),
  );
  expect(new Set(goods).size).toBe(3);
});
