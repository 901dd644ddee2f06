/*
 * Checks journey planning, the stored map settings, loading captions and the arrival of vampires.
 * Journeys run east along row 0 over a made-up land whose sea depends on the column alone.
 * Expected values are mostly worked out from other journeys, so they hold when the table of
 * minutes changes. The settings test writes to the shared `travelMap` and leaves its last values
 * there.
 */
import { describe, expect, it } from 'vitest';
import { CLIMATE } from '../../core/codes/places';
import { planJourney, type TravelLand, untilDark } from './journey';
import { travelLoadingCaption } from './loadingCaption';
import { applyTravelMapFilters, travelMap } from './mapFilters';

const land = (sea: readonly number[], road: boolean): TravelLand => ({
  climateAt: (x) => (sea.includes(x) ? CLIMATE.Sea : CLIMATE.Woodlands),
  hasRoad: () => road,
});
const quick = { speedCautious: false, sleepModeInn: true, travelShip: true };
const way = (far: number, options = quick, sea: readonly number[] = [], road = false) =>
  planJourney({ x: 0, y: 0 }, { x: far, y: 0 }, land(sea, road), options);

describe('fast travel', () => {
  // The cautious journey is exactly twice as long because the factor applies before rounding and
  // the table holds whole minutes.
  it('takes half the time without caution, less on roads, and more without a ship', () => {
    expect(way(100, { ...quick, speedCautious: true }).minutes).toBe(way(100).minutes * 2);
    expect(way(100, quick, [], true).minutes).toBeLessThan(way(100).minutes);
    expect(way(9, { ...quick, travelShip: false }, [4, 5]).minutes).toBeGreaterThan(
      way(9, quick, [4, 5]).minutes,
    );
  });

  it('costs a bed for each night and a ship for the sea, unless the player wants neither', () => {
    const far = way(200, quick, [4, 5, 6]);
    // Each full day of 1440 minutes costs one night at 5 gold, and the three map pixels of sea
    // cost 1 each.
    expect(far.gold).toBe(Math.floor(far.minutes / 1440) * 5 + 3);
    expect(way(200, { speedCautious: false, sleepModeInn: false, travelShip: false }, [4]).gold).toBe(0);
    const dear = planJourney({ x: 0, y: 0 }, { x: 200, y: 0 }, land([4, 5, 6], false), quick, {
      beds: 4,
      passages: 2,
    });
    // Without the 3 gold for the sea, the rest is beds, here four times as dear. Double passages
    // turn 3 into 6.
    expect(dear.gold).toBe((far.gold - 3) * 4 + 6);
  });

  // A single map pixel of sea is below the minimum for a voyage, while two are enough.
  it.each([
    { water: 'a harbour', sea: [1], isAboard: false },
    { water: 'a strait', sea: [4, 5], isAboard: true },
  ])('takes a ship over $water: $isAboard', ({ sea, isAboard }) =>
    expect(way(9, quick, sea).aboard).toBe(isAboard),
  );

  // Days are rounded up to at least 1 but nights are rounded down, so a short trip pays for no
  // bed.
  it('to the next map pixel takes a day and no gold', () => {
    expect(way(1)).toMatchObject({ days: 1, gold: 0 });
  });
});

it('by default hides nothing and travels with care', () => {
  applyTravelMapFilters(null);
  expect(Object.values(travelMap.filters)).not.toContain(true);
  expect(travelMap.options).toEqual({ speedCautious: true, sleepModeInn: true, travelShip: true });
  // Here `speedCautious` is missing and stays on, while the 0 for `travelShip` turns it off.
  expect(applyTravelMapFilters({ filterTowns: true, sleepInn: false, travelShip: 0 }).towns).toBe(true);
  expect(travelMap.options).toEqual({ speedCautious: true, sleepModeInn: false, travelShip: false });
});

it.each([
  [undefined, 'Loading'],
  [' loading data ', 'Reading the game data'],
  ['streaming world 3 of 9', 'Raising the land'],
  ['waking the dead', 'Waking the dead'],
])('at the loading stage %s, the player reads "%s"', (stage, caption) => {
  expect(travelLoadingCaption(stage)).toBe(caption);
});

// The journey takes ten hours. Leaving at 2:00 would end at 12:00, so eight hours are added. From
// 14:00 it ends at midnight and stays unchanged. From 21:00 it would end at 7:00, and waiting
// until 20:00 makes 23 hours, which still count as one day.
it('a vampire arrives after dark, also when that takes another day', () => {
  const plan = { minutes: 600, days: 1, gold: 0, bySea: 0, aboard: false };
  const arrival = (now: number) => {
    const { minutes, days } = untilDark(plan, now);
    return [((now + minutes) / 60) % 24, days];
  };
  // Leaves at 2:00, 14:00 and 21:00.
  expect([2, 14, 21].map((hour) => arrival(hour * 60))).toEqual([
    [20, 1],
    [0, 1],
    [20, 1],
  ]);
});
