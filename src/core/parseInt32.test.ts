/*
 * Checks which texts are read as 32-bit integers and which error the others raise.
 */
import { expect, it } from 'vitest';
import { FormatError, OverflowError, parseInt32 } from './parseInt32';

it.each([
  ['  +42 ', 42],
  ['-2147483648', -2147483648],
  [null, 0],
  ['-0', 0],
])('reads %j', (written, value) => {
  // `toBe` tells 0 from -0, so '-0' must come out as plain 0.
  expect(parseInt32(written)).toBe(value);
});

it.each([
  ['4.2', FormatError],
  ['', FormatError],
  ['0x10', FormatError],
  ['1e3', FormatError],
  ['2147483648', OverflowError],
])('refuses %j with an error that quotes it', (written, kind) => {
  expect(() => parseInt32(written)).toThrow(kind);
  // A string argument only has to occur somewhere in the message.
  expect(() => parseInt32(written)).toThrow(`("${written}")`);
});
