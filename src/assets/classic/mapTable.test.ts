/*
 * Checks that `coordinatesOf` and `mapPixelOf` are inverse, at opposite corners and inside the
 * map.
 */
import { expect, it } from 'vitest';
import { coordinatesOf, mapPixelOf } from './mapTable';

it.each([
  { x: 0, y: 0 },
  { x: 999, y: 499 },
  { x: 12, y: 34 },
])('longitude and latitude of the map pixel $x,$y lead back to it', (pixel) => {
  expect(mapPixelOf(coordinatesOf(pixel))).toEqual(pixel);
});
