/*
 * Finds a rainy evening that is followed by a sunny morning and lets SkyAbove pass the night in
 * eight steps of an hour.
 */
import { expect, it } from 'vitest';
import { WorldClock } from '../core/clock';
import { CLIMATE } from '../core/codes/places';
import { weatherAt } from '../land/weather/chooseWeather';
import type { WorldData } from '../scenes/worldData';
import { SkyAbove } from './skyAbove';

it('after a night of sleep the air is that of the morning', () => {
  const at = { x: 300, y: 200 };
  const weatherOn = (minutes: number) => weatherAt(minutes, at, CLIMATE.Marsh, 'summer');
  let evening = 150 * 1440 + 22 * 60;
  while (weatherOn(evening) !== 'rain' || weatherOn(evening + 480) !== 'sunny') evening += 1440;
  const clock = new WorldClock(evening);
  const sky = new SkyAbove(clock, { maps: { getClimateIndex: () => CLIMATE.Marsh } } as unknown as WorldData);
  // Each draw lasts only 0.02 seconds, so the rain can fade only if the game minutes that passed
  // on the clock count as played time.
  const draw = () => sky.update(0.02, at, { kind: 'outdoors' }, false);
  sky.setFromMap(at);
  draw();
  expect(sky.environment.air.rain).toBeGreaterThan(0.5);
  for (let hour = 0; hour < 8; hour++) {
    clock.advance(60);
    draw();
  }
  expect(sky.environment.air.rain).toBeLessThan(0.01);
});
