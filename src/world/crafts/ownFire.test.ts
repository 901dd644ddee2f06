/*
 * Follows one saved campfire through loading, lighting, saving again and burning out, with a list
 * that stands for the fires now alight.
 */
import { expect, it } from 'vitest';
import { Emitter } from '../../core/emitter';
import { FloatingOrigin } from '../../core/floatingOrigin';
import type { Json } from '../../core/saveSection';
import type { Vec3 } from '../../core/units';
import type { OpenFires } from '../events/openFires';
import { testWorld } from '../testWorld';
import { OwnFire } from './ownFire';

it('a campfire burns on at its place after loading a game, until its wood is burnt', () => {
  const played = new Emitter<[seconds: number]>();
  const clock = { ownMinutes: 100 };
  const corner: Vec3 = [400, 0, 0];
  const burning: Vec3[] = [];
  const light = (_: unknown, [spot]: readonly Vec3[]) => {
    burning.push(spot!);
    return () => burning.pop();
  };
  const world = testWorld({
    played,
    clock,
    departing: new Emitter(),
    origin: new FloatingOrigin(),
    streamer: { current: { x: 7, y: 5 }, pixelTranslation: () => corner },
  });
  const { section } = new OwnFire(world, { light } as unknown as OpenFires, () => false);
  const saved: Json = { until: 130, x: 7, y: 5, at: [10, 2, 20] };
  section.load(saved);
  // No time step has run yet, so the fire isn't lit and `write` hands back the loaded record.
  expect(section.write()).toEqual(saved);
  played.emit(0.1);
  // The saved place counts from the pixel's corner: 400 + 10 gives 410.
  expect(burning).toEqual([[410, 2, 20]]);
  expect(section.write()).toEqual(saved);
  // The fire lasts through minute 130 and goes out only once the clock is past it.
  clock.ownMinutes = 131;
  played.emit(0.1);
  expect([burning, section.write()]).toEqual([[], null]);
});
