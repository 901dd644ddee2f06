import { describe, expect, it } from 'vitest';
import { windAt } from '../../land/weather/wind';
import { atRest, type Handling, type HelmWish, sail } from './handling';
import { HULLS } from './hulls';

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
  const all: HelmWish = { ahead: 0, side: 0, sails: false, trim: null, cargo: 0, ...wish };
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

  it('is slower with too much aboard, and with her yard braced the wrong way', () => {
    const free = voyage('Small Ship', 0.7, { sails: true }).speed;
    expect(voyage('Small Ship', 0.7, { sails: true, cargo: 8000 }).speed).toBeLessThan(free * 0.6);
    expect(voyage('Small Ship', 0.7, { sails: true, trim: 0.9 }).speed).toBeLessThan(free * 0.5);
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
