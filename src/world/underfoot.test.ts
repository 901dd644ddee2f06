/*
 * Checks that isAfloat tells deep water from a bridge over it and from a shallow ford, for a
 * player who is not swimming.
 */
import { expect, it } from 'vitest';
import { testWorld } from './testWorld';
import { isAfloat } from './underfoot';

// The first two rows share a bed 20 m below water at 0, so groundKey alone decides between them.
it.each([
  { where: 'on the water by magic', groundKey: null, bed: -20, expected: true },
  { where: 'on a bridge', groundKey: 'town/3', bed: -20, expected: false },
  { where: 'in a ford', groundKey: null, bed: -0.5, expected: false },
])('a player $where is afloat: $expected', ({ groundKey, bed, expected }) => {
  const raycastHit = () => ({ dist: 25, normal: [0, 1, 0] as const, key: null, back: false });
  const world = testWorld({
    body: { pos: [0, 0, 0], isPlayerSwimming: false, groundKey },
    controller: { mode: 'exterior', scene: { waterAt: () => 0, stage: { collider: { raycastHit } } } },
    groundHeight: () => bed,
  });
  expect(isAfloat(world)).toBe(expected);
});
