/*
 * Checks which band holds a camp, what it does each day and who has heard of it. Most of this is
 * drawn from seeds made of keys and days, so the tests sample many days and check counts or bounds
 * instead of single draws. Sightings and known bands are plain maps and sets, built by hand here.
 */
import { expect, test } from 'vitest';
import { CLIMATE } from '../../core/codes/places';
import {
  type Band,
  bandOf,
  bandSighting,
  captivesOf,
  diveOf,
  lastBandSighting,
  noteBand,
  ORC_SIGHTING_DELAY,
  orcSighting,
} from './hideouts';

const hideout = { px: 40, py: 50, region: 7 };
const robbers: Band = { key: '40,50:3', name: 1, orcs: false, giants: false, hideout };
const orcs: Band = { ...robbers, orcs: true };
const DAY = 1440;

test('a band has its camp for two months, then another one has it', () => {
  const at = (day: number) => bandOf('WOX_BanditCamp_01', hideout, CLIMATE.Woodlands, day * DAY);
  // 240 days are four terms of 60. Each camp's terms are shifted by its own fraction, so a fifth
  // band may appear at the edges.
  const keys = Array.from({ length: 240 }, (_, day) => at(day)!.key);
  expect(new Set(keys).size).toBeGreaterThanOrEqual(4);
  expect(new Set(keys).size).toBeLessThanOrEqual(5);
  expect(at(5)).toEqual(at(5));
  expect(bandOf('WOX_Ruins_01', hideout, CLIMATE.Woodlands, 0)).toBeNull();
});

// Both limits are inclusive: news counts at exactly 30 days and at exactly 720 minutes. Key
// prefixes end in `@`, so band `40,50:3` does not match `40,50:31`, nor region 7 region 70.
test.each([
  ['its own band, immediately', robbers, bandSighting(robbers, 'a'), 0, true],
  ['a month ago', robbers, bandSighting(robbers, 'a'), 30 * DAY, true],
  ['longer ago', robbers, bandSighting(robbers, 'a'), 30 * DAY + 1, false],
  ['another band', robbers, 'band:40,50:31@a', 0, false],
  ['orcs of the region, too fresh', orcs, orcSighting(7, 'a'), 719, false],
  ['orcs of the region', orcs, orcSighting(7, 'a'), 720, true],
  ['orcs of region 70 instead of 7', orcs, orcSighting(70, 'a'), 720, false],
  ['orcs from elsewhere', orcs, orcSighting(null, 'a'), ORC_SIGHTING_DELAY * 3, true],
])('people know a sighting of a band: %s', (_, band, key, age, isKnown) => {
  const seen = lastBandSighting(band, new Map([[key, { t: 100_000, to: 'Eskvale' }]]), 100_000 + age);
  expect(seen).toEqual(isKnown ? { t: 100_000, to: 'Eskvale' } : null);
});

test('returns the last of several sightings', () => {
  const key = (trip: string) => bandSighting(robbers, trip);
  const sightings = new Map([
    [key('a'), { t: 10, to: '' }],
    [key('b'), { t: 30, to: '' }],
    [key('c'), { t: 20, to: '' }],
  ]);
  // The latest time wins, not the last entry of the map.
  expect(lastBandSighting(robbers, sightings, 50)).toEqual({ t: 30, to: '' });
  expect(lastBandSighting(robbers, null, 50)).toBeNull();
});

test('giants keep captives alive for a week; after that only bones are left until the next ones', () => {
  // 24 days cover two cycles of 12, each with 7 days alive, so the total is 14 wherever the cycle
  // starts.
  const days = Array.from({ length: 24 }, (_, day) => captivesOf({ ...robbers, giants: true }, day * DAY)!);
  expect(days.filter(({ alive }) => alive).length).toBe(14);
  for (const { alive, days: ago } of days) expect(alive).toBe(ago < 7);
  expect(new Set(days.map(({ seed }) => seed)).size).toBeGreaterThan(1);
  expect(captivesOf(robbers, 0)).toBeNull();
});

test('bandits who enter a dungeon leave in the morning and return in the evening', () => {
  // The hours lie on either side of the dive, which lasts from 8 to 17. At a chance of 0.25, about
  // 15 of 60 days have one.
  const days = Array.from({ length: 60 }, (_, day) =>
    [6, 12, 20].map((hour) => diveOf(robbers, day * DAY + hour * 60)),
  );
  const dives = days.filter(([first]) => first !== null);
  expect(dives.length).toBeGreaterThan(5);
  expect(dives.length).toBeLessThan(30);
  for (const day of dives) expect(day).toEqual(['out', 'inside', 'home']);
});

test('a band replaces the earlier one of its camp among the known bands', () => {
  // The camps differ by one digit; the colon in the compared prefix keeps `4,50:7` when `4,5:7` is
  // replaced.
  const bands = new Set(['4,5:7', '4,50:7']);
  noteBand(bands, { key: '4,5:8' });
  expect([...bands]).toEqual(['4,50:7', '4,5:8']);
});
