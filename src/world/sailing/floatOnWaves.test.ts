/*
 * Steps a swimmer's wave lift through 30 seconds and compares the lifted eyes with the swell at
 * the same spot.
 */
import { expect, it } from 'vitest';
import type { Vec3 } from '../../core/units';
import { swellAt } from '../../land/water/swell';
import { testWorld } from '../testWorld';
import { floatOnWaves } from './floatOnWaves';

it.each([
  { eye: 0.2, swims: true, rides: true },
  { eye: -5, swims: true, rides: false },
  { eye: 0.2, swims: false, rides: false },
])('waves lift eyes $eye m above the sea, while swimming ($swims): $rides', ({ eye, swims, rides }) => {
  const at: Vec3 = [400, eye, 380];
  const wind = 10;
  const control = { waves: (_seconds: number) => 0 };
  const renderer = { look: { stirs: true }, waveSeconds: 0 };
  const world = testWorld({
    body: { eye: at, isPlayerSwimming: swims },
    control,
    controller: { mode: 'exterior', scene: { waterAt: () => 0 } },
    // With the water level at 0 this makes the depth 20, the value passed to swellAt below.
    groundHeight: () => -20,
    renderer,
    sky: { environment: { air: { wind } } },
    streamer: { current: { x: 0, y: 0 }, pixelTranslation: (): Vec3 => [0, 0, 0] },
  });
  // Replaces the stub in control.waves, so it must run before the loop.
  floatOnWaves(world);
  let lowest = Infinity;
  let highest = -Infinity;
  // Advances the clock that the lift reads; each lift is for 0.05 s later, hence the same offset
  // in the swell.
  for (; renderer.waveSeconds < 30; renderer.waveSeconds += 0.05) {
    const lift = control.waves(0.05);
    highest = Math.max(highest, lift);
    lowest = Math.min(lowest, eye + lift - swellAt(at[0], at[2], 20, wind, renderer.waveSeconds + 0.05));
  }
  expect(lowest > 0).toBe(rides);
  expect(highest > 0).toBe(rides);
});
