/** Operations on paletted images before they are drawn. */

import { type Bitmap, MASK_INDEX } from './records';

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

/** A line of one colour around the visible part of a picture. `colour` has red, green and blue from 0 to 1. */
export function outlineOf(picture: Bitmap, colour: readonly number[]): Bitmap {
  const { width, height, data } = picture;
  const isDrawn = (x: number, y: number) =>
    x >= 0 && x < width && y >= 0 && y < height && (data?.[y * width + x] ?? MASK_INDEX) !== MASK_INDEX;
  const line = new Uint8Array(width * height).fill(MASK_INDEX);
  const colours = new Uint8Array(line.length * 4);
  for (let pixel = 0; pixel < line.length; pixel++) {
    const [x, y] = [pixel % width, Math.floor(pixel / width)];
    const isBeside = isDrawn(x - 1, y) || isDrawn(x + 1, y) || isDrawn(x, y - 1) || isDrawn(x, y + 1);
    if (!isBeside || isDrawn(x, y)) continue;
    line[pixel] = 0;
    for (const channel of [0, 1, 2]) colours[pixel * 4 + channel] = 255 * (colour[channel] ?? 0);
    colours[pixel * 4 + 3] = 255;
  }
  return { ...withIndices(picture, line), colours };
}
