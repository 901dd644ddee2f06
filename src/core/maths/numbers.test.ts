/*
 * Pins the number helpers to exact values, since their results must be the same on every machine.
 * The classic generator keeps one state for the whole module, so its test sets the seed first and
 * depends on the order of its draws.
 */
import { expect, it } from 'vitest';
import { classicRand, setClassicSeed, withClassicSeed } from './corvRandom';
import { lerpFloat32, roundHalfToEven } from './mathf';
import { sampleHeightGrid129, XorshiftRandom } from './puddleMask';

it('the classic sequence continues undisturbed after a draw from another seed', () => {
  setClassicSeed(1);
  expect([classicRand(), classicRand()]).toEqual([16838, 5758]);
  expect(withClassicSeed(1, classicRand)).toBe(16838);
  // 10113 is the third draw from seed 1: the draw in between put the old state back.
  expect([classicRand(), classicRand(), classicRand()]).toEqual([10113, 17515, 31051]);
});

it.each([
  [2.5, 2],
  [3.5, 4],
  [-2.5, -2],
  [-3.5, -4],
  [0.49, 0],
  [1.5, 2],
])('%d rounds to %d', (x, rounded) => {
  expect(roundHalfToEven(x)).toBeCloseTo(rounded, 10);
});

it('interpolation and grid samples are clamped to their ends', () => {
  expect([lerpFloat32(0, 10, 2), lerpFloat32(0, 10, -1)]).toEqual([10, 0]);
  const grid = Array.from({ length: 129 * 129 }, (_, at) => at);
  // Each cell holds its own index: row -1 becomes 0 and column 200 becomes 128, so 0 * 129 + 128 =
  // 128.
  expect(sampleHeightGrid129(grid, -1, 200)).toBe(128);
});

it('xorshift draws stay within their bounds and repeat from the same seed', () => {
  // After the first step from 1 the state is 270369, which is the result of the first draw.
  expect(new XorshiftRandom(1).nextIntRange(0, 2 ** 32)).toBe(270369);
  const [a, b] = [XorshiftRandom.createFromIndex(3), XorshiftRandom.createFromIndex(3)];
  for (let i = 0; i < 1000; i++) {
    const drawn = a.nextIntRange(-2, 5);
    expect(drawn).toBe(b.nextIntRange(-2, 5));
    expect(drawn >= -2 && drawn < 5).toBe(true);
    const share = a.nextFloat();
    expect(share).toBe(b.nextFloat());
    // A float draw has 23 random bits, so it is a whole multiple of 2 ** -23.
    expect(share >= 0 && share < 1 && Number.isInteger(share * 2 ** 23)).toBe(true);
  }
});
