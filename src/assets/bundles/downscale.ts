/** Box filter for smaller images: each new pixel averages all pixels that it covers. */

import { roundHalfToEven } from '../../core/maths/mathf';
import { clamp } from '../../core/maths/scalar';

/** Four bytes per pixel, rows downwards. */
export interface RgbaImage {
  readonly width: number;
  readonly height: number;
  readonly data: Uint8Array;
}

/** Alpha from which a pixel becomes opaque, and below which it becomes transparent. */
const SOLID = 127.5;
const FAINT = 8;

const snapped = (alpha: number) => (alpha >= SOLID ? 255 : alpha < FAINT ? 0 : alpha);
const toByte = (value: number) => clamp(roundHalfToEven(value), 0, 255);

/** The old pixels that each new pixel covers along one axis: the first of them, and the weight of each. */
function shares(
  from: number,
  to: number,
): readonly { readonly first: number; readonly parts: readonly number[] }[] {
  const scale = from / to;
  return Array.from({ length: to }, (_, at) => {
    const [start, end] = [at * scale, (at + 1) * scale];
    const first = Math.floor(start);
    const last = Math.min(from, Math.ceil(end - 1e-9));
    const parts = Array.from({ length: last - first }, (_, part) => {
      const pixel = first + part;
      return Math.min(end, pixel + 1) - Math.max(start, pixel);
    });
    return { first, parts };
  });
}

export function boxDownscaleRgba(image: RgbaImage, targetWidth: number, targetHeight: number): RgbaImage {
  const width = Math.max(1, Math.round(targetWidth));
  const height = Math.max(1, Math.round(targetHeight));
  if (width === image.width && height === image.height) return image;
  const columns = shares(image.width, width);
  const rows = shares(image.height, height);
  const data = new Uint8Array(width * height * 4);
  let to = 0;
  for (const row of rows) {
    for (const column of columns) {
      let [red, green, blue, alphas, area] = [0, 0, 0, 0, 0];
      for (let y = 0; y < row.parts.length; y++) {
        let from = ((row.first + y) * image.width + column.first) * 4;
        for (let x = 0; x < column.parts.length; x++, from += 4) {
          const share = row.parts[y]! * column.parts[x]!;
          const weight = share * image.data[from + 3]!;
          red += weight * image.data[from]!;
          green += weight * image.data[from + 1]!;
          blue += weight * image.data[from + 2]!;
          alphas += weight;
          area += share;
        }
      }
      if (alphas > 0) {
        data[to] = toByte(red / alphas);
        data[to + 1] = toByte(green / alphas);
        data[to + 2] = toByte(blue / alphas);
        data[to + 3] = toByte(snapped(alphas / area));
      }
      to += 4;
    }
  }
  return { width, height, data };
}
