/*
 * Follows an actor through `concealmentVisual` and `concealedOpacity` for each look, before and
 * after it turns invisible.
 */
import { expect, test } from 'vitest';
import { testCharacter } from '../character/testCharacter';
import { addEffect } from './activeEffects';
import { type ConcealedLook, concealedOpacity, concealmentVisual } from './concealment';

test.each<[look: ConcealedLook, least: number, most: number]>([
  ['none', 0, 0],
  ['shimmer', 0.05, 0.2],
  ['clear', 0.35, 1],
])('an invisible foe that is drawn as %s has an opacity from %d to %d', (look, least, most) => {
  const entity = testCharacter('Thief');
  // The clock stands at 7 seconds, so a `hitAt` of 7 gives a full reveal share: 0.4 + 0.5 = 0.9.
  const opacity = (hitAt: number) =>
    concealedOpacity(concealmentVisual({ entity, hitAt, phase: 0 }, look, 7));
  expect(opacity(-Infinity)).toBe(1);
  addEffect(entity, { kind: 'invisibility', source: 'x', name: '', magnitude: 0, minutesLeft: 9 });
  // Without a hit, the wave at 7 seconds is about 0.96: 0.13 for 'shimmer', 0.72 for 'clear'.
  expect(opacity(-Infinity)).toBeGreaterThanOrEqual(least);
  expect(opacity(-Infinity)).toBeLessThanOrEqual(most);
  // A blow shows them for a moment.
  expect(opacity(7) > 0.8).toBe(look !== 'none');
});
