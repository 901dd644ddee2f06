import { expect, test } from 'vitest';
import { timeLeftText } from './dates';

test.each([
  [48, '48 hours are left.'],
  [7 * 24, '7 days are left.'],
  // No deadline ends sooner than the player reads.
  [7 * 24 + 20, '7 days are left.'],
])('with %i hours left, the player reads: %s', (hours, text) => expect(timeLeftText(hours * 60)).toBe(text));
