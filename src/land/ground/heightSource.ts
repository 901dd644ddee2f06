/** A source of raw heights of map pixels. */

import type { HeightReader } from './heightSampler';

export interface CoarseSource {
  getHeightMapValue(x: number, y: number): number;
}

export interface HeightSource extends CoarseSource {
  /** 5 columns of 5 fine bytes, as in the file. */
  getLargeMapData(x: number, y: number): readonly (readonly number[])[];
}

/** Reads ranges one map pixel at a time. */
export abstract class RangedHeights implements HeightSource, HeightReader {
  abstract getHeightMapValue(x: number, y: number): number;
  abstract getLargeMapData(x: number, y: number): readonly (readonly number[])[];

  getHeightMapValuesRange1Dim(x0: number, y0: number, n: number): Uint8Array {
    const range = new Uint8Array(n * n);
    for (let row = 0; row < n; row++) {
      for (let column = 0; column < n; column++) {
        range[column + row * n] = this.getHeightMapValue(x0 + column, y0 + row);
      }
    }
    return range;
  }

  /** Rows of blocks and rows within a block both run northwards, unlike in the file. */
  getLargeHeightMapValuesRange(x0: number, y0: number, n: number): Uint8Array {
    const side = n * 3;
    const range = new Uint8Array(side * side);
    for (let block = 0; block < n * n; block++) {
      const column = block % n;
      const row = Math.floor(block / n);
      const data = this.getLargeMapData(x0 + column, y0 - row);
      for (let k = 1; k <= 3; k++) {
        for (let j = 1; j <= 3; j++) {
          range[column * 3 + j - 1 + (row * 3 + k - 1) * side] = data[j]![4 - k]!;
        }
      }
    }
    return range;
  }
}
