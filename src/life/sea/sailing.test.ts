/*
 * Checks how boats move under sail and oars, how steady the wind is, which ships turn hostile and
 * when a crew can be hired. The boat tests run `sail` from rest for 90 seconds and look only at
 * the final motion, by which time speed has had time to settle. Hulls come from the table, while
 * the handling figures are fixed here, so the limits in the tests depend on both.
 */
import { describe, expect, it } from 'vitest';
import { windAt } from '../../land/weather/wind';
import { takeAnotherHand } from './crew';
import { atRest, type Handling, type HelmWish, sail } from './handling';
import { HULLS } from './hulls';
import { type Sailor, SEA_SHIPS, type ShipRecord, shipHostileTo } from './ships';

const HANDLING: Handling = {
  oarSpeed: 5,
  oarAcceleration: 1,
  oarTurning: 20,
  oarTurnAcceleration: 1,
  sailSpeed: 15,
  sailAcceleration: 1,
  sailTurning: 10,
  sailTurnAcceleration: 1,
};
const hullOf = (name: string) => HULLS.find((hull) => hull.name === name)!;
/**
 * The yaw is where the wind blows to: a boat with yaw 0 runs before it, and one with yaw π points
 * straight into it.
 */
const NORTHWARDS = { yaw: 0, speed: 6 };

/** Speed and heading after a minute and a half with this helm. */
function voyage(name: string, yaw: number, wish: Partial<HelmWish>, wind = NORTHWARDS) {
  const motion = atRest(yaw);
  const { sails = false } = wish;
  // No cargo, no damage and 40 sailors; null leaves yard and headsail to the crew.
  const still = { ahead: 0, side: 0, trim: null, sheet: null, cargo: 0, crew: 40, left: 1 };
  // The headsail follows `sails` unless the wish names it, because `wish` is spread last.
  const all: HelmWish = { ...still, sails, headsail: sails, ...wish };
  // 5400 steps of a sixtieth of a second. The motion is changed in place.
  for (let step = 0; step < 90 * 60; step++) sail(motion, hullOf(name), all, wind, HANDLING, 1 / 60);
  return motion;
}

describe('a boat', () => {
  it('sails with the wind and across it, but not against it', () => {
    // Yaw 0.7 is 2.44 from the wind's eye, short of the 2.5 where the square sail begins to lose
    // drive. Straight before the wind it keeps only 0.82, so the quarter is faster.
    const speeds = [0, 0.7, Math.PI / 2, 2.1, Math.PI].map(
      (yaw) => voyage('Large Boat', yaw, { sails: true }).speed,
    );
    const [before, quarter, across, close, eye] = speeds as [number, number, number, number, number];
    expect(quarter).toBeGreaterThan(before);
    expect(before).toBeGreaterThan(4);
    expect(across).toBeGreaterThan(close);
    expect(close).toBeGreaterThan(1);
    expect(eye).toBeLessThan(0.05);
    // Oars still work there.
    expect(voyage('Large Boat', Math.PI, { sails: true, ahead: 1 }).speed).toBeGreaterThan(2);
  });

  it('is slower with too much cargo, without a crew, or with the yard at a wrong angle', () => {
    const free = voyage('Small Ship', 0.7, { sails: true }).speed;
    // Above its capacity a hull's speed falls to capacity divided by cargo, so this holds for a
    // capacity below 4800 kg.
    expect(voyage('Small Ship', 0.7, { sails: true, cargo: 8000 }).speed).toBeLessThan(free * 0.6);
    expect(voyage('Small Ship', 0.7, { sails: true, crew: 0 }).speed).toBeLessThan(free * 0.6);
    // The best angle here is -0.35. At 0.9 the yard is 1.25 off, the cosine of 1.75 is negative,
    // and the square sail gives nothing.
    expect(voyage('Small Ship', 0.7, { sails: true, trim: 0.9 }).speed).toBeLessThan(free * 0.5);
  });

  it('sails closer to the wind with the headsail alone, which is weak before the wind', () => {
    const [headsail, square] = [{ headsail: true }, { sails: true, headsail: false }];
    // Only 0.62 from the wind's eye. The headsail begins to draw 0.18 closer to the wind than the
    // square sail.
    const close = Math.PI - 0.62;
    expect(voyage('Large Boat', close, headsail).speed).toBeGreaterThan(0.3);
    expect(voyage('Large Boat', close, square).speed).toBeLessThan(0.1);
    const before = voyage('Large Boat', 0, headsail).speed;
    expect(before).toBeLessThan(voyage('Large Boat', Math.PI / 2, headsail).speed * 0.6);
    // The best sheet is about -0.79, so 0.8 is on the wrong side and the drive drops to 0.
    expect(voyage('Large Boat', Math.PI / 2, { ...headsail, sheet: 0.8 }).speed).toBeLessThan(0.5);
  });

  it('turns in place with oars, heels away from the wind, and can go astern', () => {
    // Yaw is not wrapped, so it adds up the whole turn; 6 is nearly a full circle.
    expect(voyage('Rowboat', 0, { side: 1 }).yaw).toBeGreaterThan(6);
    // Wind from the left: it heels to the right.
    expect(voyage('Large Boat', -Math.PI / 2, { sails: true }).heel).toBeGreaterThan(0.05);
    expect(voyage('Rowboat', 0, { ahead: -1 }).speed).toBeLessThan(-1);
  });
});

it('the wind has the strength of the weather at every hour', () => {
  const wind = { yaw: 0, speed: 0 };
  for (let hour = 0; hour < 48; hour++) {
    const { yaw, speed } = windAt(hour * 60, 6, hour * 7, wind);
    expect(Math.abs(yaw - 0.927)).toBeLessThan(0.6);
    expect(Math.abs(speed - 6)).toBeLessThan(1.5);
  }
});

describe('another ship', () => {
  const [merchant, navy, bold, wary] = ['Grey Gull', 'Steadfast', 'Merry Noose', 'Late Regret'].map(
    (name) => SEA_SHIPS.find((ship) => ship.name === name)!,
  ) as [ShipRecord, ShipRecord, ShipRecord, ShipRecord];
  // A harmless player in a rowboat; each row below overrides only what it tests.
  const rower: Sailor = { capacity: 200, notoriety: 0, provokedAt: null };

  it.each([
    ['a merchant does not attack', merchant, { capacity: 4000, notoriety: 90 }, false],
    ['the navy ignores low notoriety', navy, { notoriety: 49 }, false],
    ['the navy hunts high notoriety', navy, { notoriety: 50 }, true],
    ['no pirate attacks a rowboat', bold, {}, false],
    ['a bold pirate attacks any other boat', bold, { capacity: 900 }, true],
    ['a wary pirate attacks only ships', wary, { capacity: 900 }, false],
    ['an attacked ship takes revenge', merchant, { provokedAt: 701 }, true],
    ['but not after some hours', merchant, { provokedAt: 700 }, false],
  ])('%s', (_, ship, sailor, hostile) => {
    // The time is 1000: an attack at 701 was 299 ago and still counts, one at 700 no longer does.
    expect(shipHostileTo(ship, { ...rower, ...sailor }, 1000)).toBe(hostile);
  });
});

// The first row has as many sailors as places, 0 of 0, yet answers `noCrew`, so that check must
// come before the one for a full ship.
it.each([
  ['a rowboat takes no crew', 0, 0, 0, { ok: false, full: false, why: 'noCrew' }],
  ['the third hand completes the group', 40, 2, 10, { ok: true, full: false, crew: 18, raise: 8 }],
  ['sailors already aboard are counted', 40, 2, 18, { ok: true, full: false, crew: 18, raise: 0 }],
  ['a full ship takes no more', 12, 2, 12, { ok: false, full: true, why: 'full' }],
  ['too many sailors leave no room for a group', 40, 0, 17, { ok: false, full: false, why: 'noPlace' }],
] as const)('%s', (_, maxCrew, hands, crew, answer) => {
  expect(takeAnotherHand({ crew, maxCrew, hands })).toEqual(answer);
});
