/*
 * Checks that `numberFrom` clamps to whichever limits are given, and that blank, overflowing or
 * non-numeric text gives null.
 */
import { expect, test } from 'vitest';
import { numberFrom } from './numberInput';

test.each([
  ['1.5', { min: 0, max: 1 }, 1],
  ['-3', { min: 0 }, 0],
  ['-3', {}, -3],
  ['', { min: 1 }, null],
  [' ', {}, null],
  ['1e999', {}, null],
  ['two', {}, null],
])('"%s" with limits %j gives %s', (text, limits, value) => expect(numberFrom(text, limits)).toBe(value));
