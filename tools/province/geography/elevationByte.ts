/** The byte whose height is closest: the inverse of `baseElevation`. */

import { baseElevation } from '../../../src/land/ground/elevation';

const METRES = Array.from({ length: 256 }, (_, byte) => baseElevation(byte));

export function elevationByte(metres: number): number {
  let low = 0;
  let high = 255;
  while (high - low > 1) {
    const middle = (low + high) >> 1;
    if ((METRES[middle] ?? 0) <= metres) low = middle;
    else high = middle;
  }
  return metres - (METRES[low] ?? 0) < (METRES[high] ?? 0) - metres ? low : high;
}
