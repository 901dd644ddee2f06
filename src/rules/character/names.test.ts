/*
 * Checks how `drawName` joins the parts of a name, on a sample drawn from a fixed seed.
 */
import { expect, test } from 'vitest';
import { seededRandom } from '../../core/random';
import { drawName } from './names';

test('a first name has no double vowel where its two parts meet', () => {
  const random = seededRandom(1);
  const elves = Array.from({ length: 2000 }, () => drawName('sunelf', 'female', random));
  expect(elves.filter((name) => name.includes('ii'))).toEqual([]);
  // Shows that the shared vowel is kept once, not lost.
  expect(elves).toContain('Miriel');
});
