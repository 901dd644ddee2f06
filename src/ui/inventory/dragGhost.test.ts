/*
 * Checks that the picture's position is held 40 pixels from the sides and 16 from the bottom, and
 * that a size of 0 leaves it unchanged.
 */
import { expect, it } from 'vitest';
import { ghostPosition } from './dragGhost';

const SCREEN = { width: 800, height: 600 };

it.each([
  ['at the left edge', 10, 300, SCREEN, { left: 40, top: 300 }],
  ['at the right edge', 790, 300, SCREEN, { left: 760, top: 300 }],
  ['at the bottom', 400, 595, SCREEN, { left: 400, top: 584 }],
  ['on a screen without a size', 5, 5, { width: 0, height: 0 }, { left: 5, top: 5 }],
])('the dragged item stays on the screen %s', (_, x, y, screen, place) => {
  expect(ghostPosition(x, y, screen)).toEqual(place);
});
