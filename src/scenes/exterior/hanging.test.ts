/*
 * Checks with simple boxes when a model counts as hanging, how far it is lowered, and how deep a
 * rock is sunk. The ground is at height 0 throughout, and the platform in the box tests reaches
 * from -3 to 3 m along x and from 5 to 7 m in height.
 */
import { expect, test } from 'vitest';
import { boxAround, hangsFree, hoverHeight, settledHeight } from './hanging';

/**
 * Two opposite corners are enough, since `boxAt` never rotates them.
 */
const CUBE = [-1, -1, -1, 1, 1, 1];
/** A cube of 2 m, stretched along x, with its middle at a point. */
const boxAt = (x: number, y: number, z = 0, stretched = 1) =>
  boxAround(CUBE, [stretched, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, x, y, z, 1]);

// The limit is a gap of 0.4 m: the plank starts at x = 3.3, 0.3 m from the platform, while the
// post starts at 5, 2 m away.
test.each([
  { what: 'a box on the ground', box: boxAt(0, 1), hangs: false },
  { what: 'a plank beside another one', box: boxAt(4.3, 6), hangs: false },
  { what: 'a roof high above a house', box: boxAt(0, 10), hangs: true },
  { what: 'a post beside a platform, with a gap', box: boxAt(6, 6), hangs: true },
])('$what', ({ box, hangs }) => {
  expect(hangsFree(box, 0, [box, boxAt(0, 6, 0, 3)])).toBe(hangs);
});

// Only what lies directly below counts here, so the plank at 4.3 has just the ground 5 m beneath
// it, too far to be lowered.
test.each([
  ['above the ground is lowered onto it', boxAt(0, 1.2), 0.2],
  ['above a platform is lowered onto it', boxAt(0, 8.1), 0.1],
  ['that stands on a platform stays', boxAt(0, 8), 0],
  ['beside a platform, high above the ground, stays', boxAt(4.3, 6), 0],
])('a box %s', (_, box, height) => {
  expect(hoverHeight(box, 0, [box, boxAt(0, 6, 0, 3)])).toBeCloseTo(height);
});

// A rock with `y` - `tall` below 1 may have its middle at most at 2 * 0.6 = 1.2 m; at 5 the
// difference is 3, so it is left alone.
test.each([
  ['that floats close above the ground is sunk into it', 2.8, 1.2],
  ['that stands on the ground is sunk into it', 2, 1.2],
  ['that is deep in the ground stays', 0.5, 0.5],
  ['on other rocks stays', 5, 5],
])('a rock %s', (_, y, settled) => {
  expect(settledHeight({ y, tall: 2 }, 0)).toBeCloseTo(settled);
});
