import { expect, test } from 'vitest';
import { CLIMATE } from '../../core/codes/places';
import {
  type Band,
  bandOf,
  bandSighting,
  lastBandSighting,
  ORC_SIGHTING_DELAY,
  orcSighting,
} from './hideouts';

const hideout = { px: 40, py: 50, region: 7 };
const robbers: Band = { key: '40,50:3', name: 1, orcs: false, giants: false, hideout };
const orcs: Band = { ...robbers, orcs: true };
const DAY = 1440;

test('a band holds its camp for two months, and then others do', () => {
  const at = (day: number) => bandOf('WOX_BanditCamp_01', hideout, CLIMATE.Woodlands, day * DAY);
  const keys = Array.from({ length: 240 }, (_, day) => at(day)!.key);
  expect(new Set(keys).size).toBeGreaterThanOrEqual(4);
  expect(new Set(keys).size).toBeLessThanOrEqual(5);
  expect(at(5)).toEqual(at(5));
  expect(bandOf('WOX_Ruins_01', hideout, CLIMATE.Woodlands, 0)).toBeNull();
});

test.each([
  ['its own band at once', robbers, bandSighting(robbers, 'a'), 0, true],
  ['a month ago', robbers, bandSighting(robbers, 'a'), 30 * DAY, true],
  ['longer ago', robbers, bandSighting(robbers, 'a'), 30 * DAY + 1, false],
  ['somebody else', robbers, 'band:40,50:31@a', 0, false],
  ['orcs of the region, too fresh', orcs, orcSighting(7, 'a'), 719, false],
  ['orcs of the region', orcs, orcSighting(7, 'a'), 720, true],
  ['orcs of region 70 are not those of 7', orcs, orcSighting(70, 'a'), 720, false],
  ['orcs from elsewhere', orcs, orcSighting(null, 'a'), ORC_SIGHTING_DELAY * 3, true],
])('word of a band: %s', (_, band, key, age, isKnown) => {
  const seen = lastBandSighting(band, new Map([[key, { t: 100_000, who: 'a miller' }]]), 100_000 + age);
  expect(seen).toEqual(isKnown ? { t: 100_000, who: 'a miller' } : null);
});

test('the last of several sightings counts', () => {
  const key = (trip: string) => bandSighting(robbers, trip);
  const sightings = new Map([
    [key('a'), { t: 10 }],
    [key('b'), { t: 30 }],
    [key('c'), { t: 20 }],
  ]);
  expect(lastBandSighting(robbers, sightings, 50)).toEqual({ t: 30, who: '' });
  expect(lastBandSighting(robbers, null, 50)).toBeNull();
});
