/** Interpolates between the bytes of the height file. */

import type { WoodsWldReader } from '../../assets/classic/woodsFile';
import { baseElevation } from './elevation';

export type HeightReader = Pick<
  WoodsWldReader,
  'getHeightMapValuesRange1Dim' | 'getLargeHeightMapValuesRange'
>;

/** Cubic interpolation (Catmull-Rom): the second value at 0, the third at 1. */
export function cubic(a: number, b: number, c: number, d: number, share: number): number {
  return b + 0.5 * share * (c - a + share * (2 * a - 5 * b + 4 * c - d + share * (3 * (b - c) + d - a)));
}

/** Height in metres without hills and details, at a point in map pixels: x eastwards and y southwards. */
export function wideHeight(reader: HeightReader, x: number, y: number): number {
  // A pixel's byte is the height of its south-eastern corner.
  const column = Math.floor(x - 1);
  const row = Math.floor(y - 1);
  const bytes = reader.getHeightMapValuesRange1Dim(column - 1, row - 1, 4);
  const along = (at: number) =>
    cubic(bytes[at]!, bytes[at + 1]!, bytes[at + 2]!, bytes[at + 3]!, x - 1 - column);
  return baseElevation(cubic(along(0), along(4), along(8), along(12), y - 1 - row));
}
