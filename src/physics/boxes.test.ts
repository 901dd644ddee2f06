/*
 * Checks the two box helpers on small hand-made cases: how boxes are spread over the buckets of a
 * grid, and which span of heights a sloping triangle has within a column.
 */
import { expect, test } from 'vitest';
import { clipTriangleToBox } from './clipTriangleToBox';
import { colliderBuckets } from './colliderBuckets';

test('boxes are found in every bucket that they touch, including at the upper edge', () => {
  const long = { x0: 0, x1: 1000, z0: 0, z1: 10, rayOnly: false };
  const corner = { x0: 999, x1: 1000, z0: 10, z1: 10, rayOnly: false };
  const sign = { x0: -900, x1: -800, z0: 0, z1: 1, rayOnly: true };
  const grid = colliderBuckets([long, corner, sign]);
  if (!grid.buckets) throw new Error('no grid');
  // `sign` counts towards `n`, but its x of -900 must not move the origin of the grid.
  expect(grid).toMatchObject({ n: 3, x0: 0, z0: 0, b: 1000 / 256, bx: 257, bz: 3 });
  expect(grid.buckets[0]).toEqual([long]);
  // With cells of 3.90625 m, x 1000 falls in column 256 and z 10 in row 2, the last of each.
  expect(grid.buckets[2 * 257 + 256]).toEqual([long, corner]);
  expect(colliderBuckets([sign])).toEqual({ n: 1, buckets: null });
});

test.each([
  { name: 'cut on all sides', box: [1, 2, 1, 2], heights: [1, 2] },
  { name: 'touching along an edge', box: [-5, 0, 0, 4], heights: [0, 0] },
  { name: 'outside', box: [5, 6, 0, 4], heights: null },
])('heights of a triangle within a column: $name', ({ box, heights }) => {
  const [x0, x1, z0, z1] = box as [number, number, number, number];
  // Rises by one metre for each metre eastwards.
  expect(clipTriangleToBox([0, 0, 0], [4, 4, 0], [0, 0, 4], x0, x1, z0, z1)).toEqual(heights);
});
