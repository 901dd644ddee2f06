/*
 * Checks that a house's box becomes block-relative edges with a yard of 6 metres, and that
 * unusable boxes give null.
 */
import { expect, test } from 'vitest';
import { houseLotRect, isWithin, type Rect } from './houseLot';

test('a house has a yard around its walls, relative to its block', () => {
  const plot = houseLotRect([100, 5, 200], [110, 6, 220, 118, 12, 227], undefined, [[111, 221, 117, 226]]);
  expect(plot).toEqual({
    house: [10, 20, 18, 27],
    walls: [[11, 21, 17, 26]],
    lot: [4, 14, 24, 33],
    y: 1,
  });
  // Without separate walls, the house rectangle stands in for them.
  expect(houseLotRect([0, 0, 0], [1, 0, 1, 2, 3, 2])?.walls).toEqual([[1, 1, 2, 2]]);
  const [inside, outside] = [4, 3.9].map((x) => isWithin(plot?.lot as Rect, x, 20));
  expect([inside, outside]).toEqual([true, false]);
});

// A missing number becomes NaN, which fails the size comparison just as a zero width does.
test.each([
  ['without a width', [3, 0, 1, 3, 4, 9]],
  ['that is incomplete', [3, 0, 1, 5, 4]],
  ['of nothing', [1, 0, 1, Number.NaN, 2, 2]],
])('a box %s has none', (_, bounds) => expect(houseLotRect([0, 0, 0], bounds)).toBeNull());
