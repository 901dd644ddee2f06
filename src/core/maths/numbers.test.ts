import { expect, it } from 'vitest';
import {
  advanceClassicSeed,
  classicRand,
  classicRandRange,
  getClassicSeed,
  setClassicSeed,
  withClassicSeed,
} from './corvRandom';
import { lerpFloat32, roundHalfToEven } from './mathf';
import { XorshiftRandom } from './puddleMask';

it.each([
  [2.5, 2],
  [3.5, 4],
  [-2.5, -2],
  [-3.5, -4],
  [0.49, 0],
  [1.5, 2],
  [-0.51, -1],
])('%d rounds to %d', (x, rounded) => {
  expect(roundHalfToEven(x)).toBeCloseTo(rounded, 10);
});

it('never blends beyond its ends', () => {
  expect(lerpFloat32(0, 10, 2)).toBe(10);
  expect(lerpFloat32(0, 10, -1)).toBe(0);
});

it('draws the classic sequence', () => {
  setClassicSeed(1);
  expect([classicRand(), classicRand(), classicRand(), classicRand(), classicRand()]).toEqual([
    16838, 5758, 10113, 17515, 31051,
  ]);
  setClassicSeed(1);
  classicRand();
  expect(getClassicSeed()).toBe(1103527590);
  expect(classicRandRange(5, 5)).toBe(5);
  expect(getClassicSeed()).not.toBe(1103527590);
  setClassicSeed(0);
  advanceClassicSeed(-1);
  expect(getClassicSeed()).toBe(0xffffffff);
});

it('leaves the shared sequence alone when someone draws from a seed of their own', () => {
  setClassicSeed(7);
  expect(withClassicSeed(1, classicRand)).toBe(16838);
  expect(getClassicSeed()).toBe(7);
});

it('draws xorshift numbers within their bounds, the same from the same seed', () => {
  const one = new XorshiftRandom(1);
  // After the first step from 1 the state is 270369, and that is what the first draw gives.
  expect(one.nextIntRange(0, 2 ** 32)).toBe(270369);
  const a = XorshiftRandom.createFromIndex(3);
  const b = XorshiftRandom.createFromIndex(3);
  for (let i = 0; i < 1000; i++) {
    const drawn = a.nextIntRange(-2, 5);
    expect(drawn).toBe(b.nextIntRange(-2, 5));
    expect(drawn >= -2 && drawn < 5).toBe(true);
    const share = a.nextFloat();
    expect(share).toBe(b.nextFloat());
    expect(share >= 0 && share < 1 && Number.isInteger(share * 2 ** 23)).toBe(true);
  }
});
