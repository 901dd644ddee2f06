/*
 * Checks travellers whose trips, members and positions are computed anew from a road and a time,
 * with nothing stored between calls. Most tests use one straight road of 8000 metres along x, so a
 * party's `x` is the distance it has walked. Times are game minutes, while departures are in
 * walking time, which stands still at night.
 */
import { expect, test } from 'vitest';
import { testRoad } from './testRoad';
import {
  arrivalOf,
  clockTime,
  hirerOf,
  isInYard,
  isResting,
  lastTimeTogether,
  membersOf,
  placeOf,
  remainsOn,
  type Trip,
  tripsOn,
  WAYFARERS,
  waitsForGuard,
  walkingTime,
} from './wayfarers';

const road = testRoad(8000);
const NOON = 100 * 1440 + 12 * 60;

/** A trip that has started and not ended yet. */
function someTrip(): Trip {
  // Departures are random, so this steps on by the hour until a party is on the road.
  for (let minutes = NOON; ; minutes += 60) {
    const trip = tripsOn(road, minutes)[0];
    if (trip) return trip;
  }
}

test('travellers walk by day and rest at night, and every call returns the same ones', () => {
  const met = new Set<string>();
  let before = new Map<string, number>();
  for (let minutes = NOON; minutes < NOON + 3 * 1440; minutes += 30) {
    const trips = tripsOn(road, minutes);
    expect(tripsOn(road, minutes)).toEqual(trips);
    const now = new Map(trips.map((trip) => [trip.key, placeOf(trip, minutes).x]));
    // If walking time did not advance since the last sample, it is night and nobody may have
    // moved.
    const night = walkingTime(minutes) === walkingTime(minutes - 30);
    for (const [key, x] of now) {
      met.add(key);
      const was = before.get(key);
      if (was === undefined) continue;
      if (night) expect(x).toBe(was);
      else expect(x).toBeGreaterThan(was);
    }
    before = now;
  }
  expect(met.size).toBeGreaterThan(5);
});

test('a party arrives after the whole distance, and its members stay the same', () => {
  const trip = someTrip();
  const there = arrivalOf(trip);
  expect(placeOf(trip, there).x).toBeCloseTo(8000);
  expect(placeOf(trip, there - 10).x).toBeLessThan(8000);
  // 12345 is 12 days of 960 walking minutes plus 825. That is minute 18405 on the clock, and
  // converts back to 12345.
  expect(walkingTime(clockTime(12345))).toBeCloseTo(12345);
  const { least, most } = trip.row;
  expect(membersOf(trip)).toEqual(membersOf(trip));
  expect(membersOf(trip).length).toBeGreaterThanOrEqual(least);
  expect(membersOf(trip).length).toBeLessThanOrEqual(most);
});

test('merchants wait in the yard before a town for a while', () => {
  const stays = new Map<string, number>();
  for (let minutes = NOON; minutes < NOON + 6 * 1440; minutes += 20) {
    // Only merchants stop at the yard, 100 metres before the end; the others walk the whole road
    // and are never in it.
    for (const trip of tripsOn({ ...road, yard: 7900 }, minutes)) {
      if (isInYard(trip, minutes)) stays.set(trip.row.key, placeOf(trip, minutes).x);
    }
  }
  expect([...stays]).toEqual([['merchants', 7900]]);
});

test('robbed wagons are beside the road, not on it', () => {
  // Steps of five days give each sample a new draw. The road has z = 0, so `z` alone is the
  // distance from it.
  const wagons = Array.from({ length: 40 }, (_, turn) => remainsOn(road, turn * 5 * 1440));
  const away = wagons.flatMap((wagon) => (wagon ? Math.abs(wagon.z) : []));
  expect(away.length).toBeGreaterThan(5);
  expect(Math.min(...away)).toBeGreaterThan(4);
});

test('a player who stays behind is with the party until it is out of range', () => {
  // The party sets out at noon from where the player stands. It passes 300 metres after about 34
  // minutes, so the check at 30 minutes (264 metres) is the last one in range, and the one at 35
  // (308 metres) is not.
  const trip: Trip = { ...someTrip(), setsOut: walkingTime(NOON) };
  const until = lastTimeTogether(trip, { x: 0, z: 0 }, NOON, NOON + 200);
  expect(placeOf(trip, until).x).toBeLessThanOrEqual(300);
  expect(placeOf(trip, until + 5).x).toBeGreaterThan(300);
  expect(lastTimeTogether(trip, null, NOON, NOON + 200)).toBe(NOON);
  expect(lastTimeTogether(trip, { x: 0, z: 0 }, NOON, Number.NaN)).toBe(NOON);
});

// By day the limit is 60 walking minutes, after a night 180. From 21:30 to 7:30 only the 150
// minutes since 5:00 count, so the party waits; by noon it is 420.
test.each([
  { from: 12, to: 12.5, waits: true },
  { from: 12, to: 15, waits: false },
  // Until morning: the rest window wakes the player after seven.
  { from: 21.5, to: 31.5, waits: true },
  { from: 21.5, to: 36, waits: false },
])('a party waits for a guard who sleeps from hour $from to $to: $waits', ({ from, to, waits }) => {
  const midnight = NOON - 720;
  expect(waitsForGuard(midnight + from * 60, midnight + to * 60)).toBe(waits);
});

test("travellers with a merchant's goods name the same merchant each time, and know their current position", () => {
  const keeper = { id: '1.0', name: 'Ann', job: 'keeper', work: 1 } as const;
  const roster = [{ ...keeper, id: '0.0', name: 'Ben', job: 'priest' } as const, keeper];
  // The trips differ only in their key, which seeds the draw, so some have a hirer and some have
  // none.
  const merchants = Array.from({ length: 20 }, (_, turn): Trip => {
    const row = WAYFARERS.find(({ key }) => key === 'merchants')!;
    return { key: `1>2@${turn}`, row, road, setsOut: walkingTime(NOON) };
  });
  const hirers = merchants.map((trip) => hirerOf(trip, membersOf(trip)[0]!.seed, roster, NOON + 10));
  expect(new Set(hirers.map((hirer) => hirer?.name))).toEqual(new Set(['Ann', undefined]));
  // Ten minutes after departure at 8.8 metres a minute.
  expect(hirers.find((hirer) => hirer !== null)?.head.x).toBeCloseTo(88);
  const [trip] = merchants;
  // Seeds of members start at 0, so -1 belongs to nobody in the party.
  expect(hirerOf(trip!, -1, roster, NOON)).toBeNull();
  expect(
    hirerOf({ ...trip!, row: WAYFARERS.find(({ key }) => key === 'pilgrims')! }, 0, roster, NOON),
  ).toBeNull();
});

test.each([
  { hour: 3, rests: true },
  { hour: 12, rests: false },
  { hour: 23, rests: true },
])('at $hour:00 wayfarers rest: $rests', ({ hour, rests }) => {
  expect(isResting(NOON + (hour - 12) * 60)).toBe(rests);
});
