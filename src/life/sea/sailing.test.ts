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
const NORTHWARDS = { yaw: 0, speed: 6 };

/** Speed and heading after a minute and a half at the helm. */
function voyage(name: string, yaw: number, wish: Partial<HelmWish>, wind = NORTHWARDS) {
  const motion = atRest(yaw);
  const { sails = false } = wish;
  const still = { ahead: 0, side: 0, trim: null, sheet: null, cargo: 0, crew: 40, left: 1 };
  const all: HelmWish = { ...still, sails, headsail: sails, ...wish };
  for (let step = 0; step < 90 * 60; step++) sail(motion, hullOf(name), all, wind, HANDLING, 1 / 60);
  return motion;
}

describe('a boat', () => {
  it('sails with the wind and across it, and not into its eye', () => {
    const speeds = [0, 0.7, Math.PI / 2, 2.1, Math.PI].map(
      (yaw) => voyage('Large Boat', yaw, { sails: true }).speed,
    );
    const [before, quarter, across, close, eye] = speeds as [number, number, number, number, number];
    expect(quarter).toBeGreaterThan(before);
    expect(before).toBeGreaterThan(4);
    expect(across).toBeGreaterThan(close);
    expect(close).toBeGreaterThan(1);
    expect(eye).toBeLessThan(0.05);
    // Whoever is caught there still has oars.
    expect(voyage('Large Boat', Math.PI, { sails: true, ahead: 1 }).speed).toBeGreaterThan(2);
  });

  it('is slower with too much aboard, without hands, and with her yard braced the wrong way', () => {
    const free = voyage('Small Ship', 0.7, { sails: true }).speed;
    expect(voyage('Small Ship', 0.7, { sails: true, cargo: 8000 }).speed).toBeLessThan(free * 0.6);
    expect(voyage('Small Ship', 0.7, { sails: true, crew: 0 }).speed).toBeLessThan(free * 0.6);
    expect(voyage('Small Ship', 0.7, { sails: true, trim: 0.9 }).speed).toBeLessThan(free * 0.5);
  });

  it('points higher with her headsail alone, which pulls little before the wind', () => {
    const [headsail, square] = [{ headsail: true }, { sails: true, headsail: false }];
    const close = Math.PI - 0.62;
    expect(voyage('Large Boat', close, headsail).speed).toBeGreaterThan(0.3);
    expect(voyage('Large Boat', close, square).speed).toBeLessThan(0.1);
    const before = voyage('Large Boat', 0, headsail).speed;
    expect(before).toBeLessThan(voyage('Large Boat', Math.PI / 2, headsail).speed * 0.6);
    expect(voyage('Large Boat', Math.PI / 2, { ...headsail, sheet: 0.8 }).speed).toBeLessThan(0.5);
  });

  it('turns on the spot under oars, leans away from the wind, and goes astern', () => {
    expect(voyage('Rowboat', 0, { side: 1 }).yaw).toBeGreaterThan(6);
    // The wind from the left presses her over to the right.
    expect(voyage('Large Boat', -Math.PI / 2, { sails: true }).heel).toBeGreaterThan(0.05);
    expect(voyage('Rowboat', 0, { ahead: -1 }).speed).toBeLessThan(-1);
  });
});

it('the wind blows as the weather has it, whatever the hour', () => {
  const wind = { yaw: 0, speed: 0 };
  for (let hour = 0; hour < 48; hour++) {
    const { yaw, speed } = windAt(hour * 60, 6, hour * 7, wind);
    expect(Math.abs(yaw - 0.927)).toBeLessThan(0.6);
    expect(Math.abs(speed - 6)).toBeLessThan(1.5);
  }
});

describe('a ship that one meets', () => {
  const [merchant, navy, bold, wary] = ['Grey Gull', 'Steadfast', 'Merry Noose', 'Late Regret'].map(
    (name) => SEA_SHIPS.find((ship) => ship.name === name)!,
  ) as [ShipRecord, ShipRecord, ShipRecord, ShipRecord];
  const rower: Sailor = { capacity: 200, notoriety: 0, provokedAt: null };

  it.each([
    ['a merchant minds her own business', merchant, { capacity: 4000, notoriety: 90 }, false],
    ['the navy lets small sinners go', navy, { notoriety: 49 }, false],
    ['and hunts the others', navy, { notoriety: 50 }, true],
    ['nobody robs a rowboat', bold, {}, false],
    ['a bold pirate takes any other prize', bold, { capacity: 900 }, true],
    ['a wary one wants a ship', wary, { capacity: 900 }, false],
    ['a grudge is kept', merchant, { provokedAt: 701 }, true],
    ['and then forgotten', merchant, { provokedAt: 700 }, false],
  ])('%s', (_, ship, sailor, hostile) => {
    expect(shipHostileTo(ship, { ...rower, ...sailor }, 1000)).toBe(hostile);
  });
});

it.each([
  ['a rowboat has no use for hands', 0, 0, 0, { ok: false, full: false, why: 'noCrew' }],
  ['the third hand fills the ranks', 40, 2, 10, { ok: true, full: false, crew: 18, raise: 8 }],
  [
    'mates who are there already cost nobody a place',
    40,
    2,
    18,
    { ok: true, full: false, crew: 18, raise: 0 },
  ],
  ['a full ship takes nobody', 12, 2, 12, { ok: false, full: true, why: 'full' }],
  ['too many mates leave no place', 40, 0, 17, { ok: false, full: false, why: 'noPlace' }],
] as const)('%s', (_, maxCrew, hands, crew, answer) => {
  expect(takeAnotherHand({ crew, maxCrew, hands })).toEqual(answer);
});
