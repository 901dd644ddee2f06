/*
 * Checks which lamps are written when there are too many: the light of all thirty reaches the eye,
 * so only the small share of their real distance sorts them.
 */
import { expect, it } from 'vitest';
import type { FrameUniforms } from '../frameBlock';
import type { View } from '../view';
import { PointLights } from './pointLights';

it('a room with more lamps than can be drawn is lit by the nearest', () => {
  const lights = new PointLights();
  for (let lamp = 0; lamp < 30; lamp++) lights.create([lamp * 0.1, 0, 0], [1, 1, 1], 8, false);
  const strengths: number[] = [];
  const block = { setLight: (...told: unknown[]) => strengths.push(told[6] as number) };
  const view = { eye: [0, 0, 0], version: 1, wide: { seesAround: () => true } };
  lights.write(block as unknown as FrameUniforms, view as unknown as View, 0, 1);
  expect(strengths).toHaveLength(16);
  expect(strengths.every((strength) => strength >= 0 && strength <= 1)).toBe(true);
  // Lamp 0 is at the eye: its distance of 0 lies below where fading begins, so it keeps full
  // strength.
  expect(strengths[0]).toBe(1);
});
