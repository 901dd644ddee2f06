/** Smooth heights between the bytes of the height file. */

import type { WoodsWldReader } from '../../assets/classic/woodsFile';
import { HEIGHTS_PER_PIXEL } from '../../core/units';
import { baseElevation } from './elevation';

export type HeightReader = Pick<
  WoodsWldReader,
  'getHeightMapValuesRange1Dim' | 'getLargeHeightMapValuesRange'
>;

/** A curve through four values; at 0 it is at the second, at 1 at the third. */
export function cubic(a: number, b: number, c: number, d: number, share: number): number {
  return b + 0.5 * share * (c - a + share * (2 * a - 5 * b + 4 * c - d + share * (3 * (b - c) + d - a)));
}

export interface HeightSampler {
  /** The pixel's own byte and its neighbours'. */
  base(column: number, row: number): number;
  /** The finer bytes, three to a side of the pixel. */
  noise(column: number, row: number): number;
}

/** Answers for points of one map pixel, columns eastwards and rows northwards, `dim` to a side. */
export function mapPixelHeightSampler(
  reader: HeightReader,
  x: number,
  y: number,
  dim = HEIGHTS_PER_PIXEL,
): HeightSampler {
  const last = dim - 1;
  const spacing = last / 3;
  const small = reader.getHeightMapValuesRange1Dim(x - 2, y - 2, 4);
  const large = reader.getLargeHeightMapValuesRange(x - 1, y, 3);
  const along = (grid: Uint8Array, at: number, share: number) =>
    cubic(grid[at]!, grid[at + 1]!, grid[at + 2]!, grid[at + 3]!, share);
  return {
    base(column, row) {
      const u = column / last;
      // Rows of the map run southwards, rows of the samples northwards.
      return cubic(
        along(small, 12, u),
        along(small, 8, u),
        along(small, 4, u),
        along(small, 0, u),
        row / last,
      );
    },
    noise(column, row) {
      const i = Math.floor(column / spacing);
      const j = Math.floor(row / spacing);
      const u = (column - i * spacing) / spacing;
      const v = (row - j * spacing) / spacing;
      const first = i + 9 * j;
      return cubic(
        along(large, first, u),
        along(large, first + 9, u),
        along(large, first + 18, u),
        along(large, first + 27, u),
        v,
      );
    },
  };
}

/** Metres of the wide shape of the land at a point in map pixels, x eastwards and y southwards over the map. */
export function wideHeight(reader: HeightReader, x: number, y: number): number {
  // A pixel's byte holds at its south-eastern corner.
  const column = Math.floor(x - 1);
  const row = Math.floor(y - 1);
  const bytes = reader.getHeightMapValuesRange1Dim(column - 1, row - 1, 4);
  const along = (at: number) =>
    cubic(bytes[at]!, bytes[at + 1]!, bytes[at + 2]!, bytes[at + 3]!, x - 1 - column);
  return baseElevation(cubic(along(0), along(4), along(8), along(12), y - 1 - row));
}
