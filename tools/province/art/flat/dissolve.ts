/** Makes pictures partly transparent by leaving out single pixels. */

import { type Bitmap, MASK_INDEX } from '../../../../src/assets/records';

/** Thresholds that spread holes evenly. */
const SPREAD = [0, 8, 2, 10, 12, 4, 14, 6, 3, 11, 1, 9, 15, 7, 13, 5];

/** Punches holes into a picture. `share` returns how many at a height: 0 is the upper edge, 1 the lower one. */
export function dissolve(picture: Bitmap, share: (height: number) => number): Bitmap {
  const { width, height, data } = picture;
  const holed = data?.map((index, at) => {
    const [x, y] = [at % width, Math.floor(at / width)];
    return (SPREAD[(y % 4) * 4 + (x % 4)]! + 0.5) / 16 < share(y / height) ? MASK_INDEX : index;
  });
  return { ...picture, data: holed ?? null };
}
