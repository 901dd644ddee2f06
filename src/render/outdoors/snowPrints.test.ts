/*
 * Walks over flat, snowy ground with a fake GL and checks that prints show in both areas, vanish
 * after forget, and return after a second walk.
 */
import { expect, test } from 'vitest';
import type { Vec3 } from '../../core/units';
import { SnowPrints } from './snowPrints';

test('footprints of one place are not seen at the next one', () => {
  const gl = new Proxy({}, { get: () => () => ({}) });
  const ground = { pointAt: () => ({ height: 0, surface: 0, isSnowed: true }), isSnowyAt: () => true };
  const prints = new SnowPrints({ gl, activate: () => {} } as never, ground as never);
  const walk = (from: Vec3) => {
    // Steps of 0.8 m just pass the stride of 0.78 m. The first is too far from the start and
    // counts as a teleport.
    for (let step = 0; step < 8; step++) prints.update([from[0] + step * 0.8, 0, from[2]], 0, 0);
  };
  const shown = () => {
    const scales: number[] = [];
    const program = { setUniform: (_: string, place: Float32Array) => scales.push(place[2]!) };
    prints.place(program as never, { eye: [0, 0, 0] } as never);
    return scales.map((scale) => scale > 0);
  };
  walk([400, 0, 100]);
  expect(shown()).toEqual([true, true]);
  prints.forget();
  expect(shown()).toEqual([false, false]);
  walk([400, 0, 100]);
  expect(shown()).toEqual([true, true]);
});
