/** Operations on paletted images before they are drawn. */

import type { Bitmap } from './records';

/** The image with other palette indices. Drops its true colours, which would no longer match. */
export const withIndices = ({ width, height, palette }: Bitmap, data: Uint8Array): Bitmap => ({
  width,
  height,
  data,
  palette,
});

/**
 * Scales `picture` to the size of another bitmap with nearest-neighbour sampling, as all layers of an image need one
 * size.
 */
export function inSizeOf({ width, height }: Bitmap, picture: Bitmap): Bitmap {
  if (!picture.data || (picture.width === width && picture.height === height)) return picture;
  const from = Uint32Array.from({ length: width * height }, (_, pixel) => {
    const x = Math.floor(((pixel % width) * picture.width) / width);
    return Math.floor((Math.floor(pixel / width) * picture.height) / height) * picture.width + x;
  });
  const { data, palette, colours } = picture;
  const own =
    colours &&
    Uint8Array.from({ length: from.length * 4 }, (_, at) => colours[from[at >> 2]! * 4 + (at & 3)]!);
  return {
    width,
    height,
    data: Uint8Array.from(from, (pixel) => data[pixel]!),
    palette,
    ...(own && { colours: own }),
  };
}
