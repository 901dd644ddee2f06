/*
 * Checks the text made from a thrown error, a thrown string, an event without an error, and
 * nothing at all.
 */
import { expect, test } from 'vitest';
import { errorText } from './errorText';

const place = { message: 'Script error.', filename: 'a.js', lineno: 3, colno: 7 };

// In the first case the stack repeats the heading, which must appear only once in the result.
test.each([
  {
    name: 'a named error',
    error: { name: 'TypeError', message: 'bad', stack: 'TypeError: bad\n at x' },
    event: null,
    text: 'TypeError: bad\nat x',
  },
  { name: 'a thrown text', error: 'gone', event: null, text: 'gone' },
  { name: 'nothing but an event', error: undefined, event: place, text: 'Script error.\nat a.js:3:7' },
  { name: 'nothing at all', error: null, event: null, text: 'unknown error' },
])('$name', ({ error, event, text }) => expect(errorText(error, event)).toBe(text));
