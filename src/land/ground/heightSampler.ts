/** Interpolates between the bytes of the height file. */

import type { WoodsWldReader } from '../../assets/classic/woodsFile';

export type HeightReader = Pick<
  WoodsWldReader,
  'getHeightMapValuesRange1Dim' | 'getLargeHeightMapValuesRange'
>;

/** Cubic interpolation (Catmull-Rom): the second value at 0, the third at 1. */
export function cubic(a: number, b: number, c: number, d: number, share: number): number {
  return b + 0.5 * share * (c - a + share * (2 * a - 5 * b + 4 * c - d + share * (3 * (b - c) + d - a)));
}
