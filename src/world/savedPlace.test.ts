import { expect, test } from 'vitest';
import { readPlace } from './savedPlace';

test.each([
  ['on the map', { x: 12, y: 30 }, true],
  ['on an island of the western sea', { x: -34, y: 210 }, true],
  ['farther out than anybody sails', { x: -400, y: 210 }, false],
  ['without a row', { x: 12 }, false],
])('a save %s: the player stands there is %s', (_, pixel, stands) => {
  expect(readPlace({ pixel, outside: [1, 2, 3] })?.pixel).toEqual(stands ? pixel : undefined);
});
