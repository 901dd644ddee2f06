/*
 * Checks that `mapPixelAt` undoes `mapPixelOrigin` across a whole pixel, at two map corners too.
 */
import { expect, test } from 'vitest';
import { MAP_PIXEL_UNITS, mapPixelAt, mapPixelOrigin } from './units';

test.each([
  // Rows of the map count southwards, the world's z northwards.
  { px: 0, py: 499 },
  { px: 12, py: 34 },
  { px: 999, py: 0 },
])('map pixel $px,$py contains its whole square and nothing beyond', ({ px, py }) => {
  const { x, z } = mapPixelOrigin(px, py);
  const last = MAP_PIXEL_UNITS - 0.5;
  expect(mapPixelAt(x, z)).toEqual({ x: px, y: py });
  expect(mapPixelAt(x + last, z + last)).toEqual({ x: px, y: py });
  // South of the origin is the next row, so `py` 499 gives 500, which is off the map.
  expect(mapPixelAt(x - 0.5, z - 0.5)).toEqual({ x: px - 1, y: py + 1 });
});
