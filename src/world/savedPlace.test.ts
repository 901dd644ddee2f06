/*
 * Checks that readPlace returns the pixel for positions on the map or slightly beyond it, and no
 * place for other input.
 */
import { expect, test } from 'vitest';
import { readPlace } from './savedPlace';

test.each([
  ['on the map', { x: 12, y: 30 }, true],
  ['on an island of the western sea', { x: -34, y: 210 }, true],
  ['too far out at sea', { x: -400, y: 210 }, false],
  ['without a row', { x: 12 }, false],
])('a saved place %s is accepted: %s', (_, pixel, stands) => {
  expect(readPlace({ pixel, outside: [1, 2, 3] })?.pixel).toEqual(stands ? pixel : undefined);
});
