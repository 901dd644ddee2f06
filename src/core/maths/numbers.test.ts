import { expect, it } from 'vitest';
import { classicRand, setClassicSeed, withClassicSeed } from './corvRandom';

it('draws the classic sequence, undisturbed by whoever draws from a seed of their own', () => {
  setClassicSeed(1);
  expect([classicRand(), classicRand()]).toEqual([16838, 5758]);
  expect(withClassicSeed(1, classicRand)).toBe(16838);
  expect([classicRand(), classicRand(), classicRand()]).toEqual([10113, 17515, 31051]);
});
