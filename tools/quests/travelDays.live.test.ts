/*
 * Plans a journey from every town to every place of the same region, on the built map data, and
 * compares the longest with the day limit that `judgeQuest` exports.
 */
import { readFileSync } from 'node:fs';
import { expect, it } from 'vitest';
import { MapsFile } from '../../src/assets/classic/mapsFile';
import { mapPixelOf } from '../../src/assets/classic/mapTable';
import { MINUTES_PER_DAY } from '../../src/core/clock';
import { isTown } from '../../src/core/codes/places';
import { planJourney } from '../../src/rules/travel/journey';
import { MAX_TRAVEL_DAYS } from './judgeQuest';

const CAUTIOUSLY = { speedCautious: true, sleepModeInn: true, travelShip: true };

it('no place is farther from a town of its region than the travel time that deadlines are checked with', () => {
  const maps = new MapsFile(readFileSync('build/province/MAPS.QBA'));
  const land = { climateAt: (x: number, y: number) => maps.getClimateIndex(x, y), hasRoad: () => false };
  let farthest = 0;
  for (const { mapTable } of maps.regions) {
    const places = mapTable.map((row) => ({ ...row, pixel: mapPixelOf(row) }));
    for (const from of places) {
      if (!isTown(from.locationType)) continue;
      for (const to of places) {
        const { minutes } = planJourney(from.pixel, to.pixel, land, CAUTIOUSLY);
        farthest = Math.max(farthest, minutes / MINUTES_PER_DAY);
      }
    }
  }
  // The two bounds hold the limit to the longest journey rounded up to whole days: if that takes
  // 10.4 days, 11 passes, while 10 is too short and 12 too generous.
  expect(farthest).toBeGreaterThan(MAX_TRAVEL_DAYS - 1);
  expect(farthest).toBeLessThanOrEqual(MAX_TRAVEL_DAYS);
});
