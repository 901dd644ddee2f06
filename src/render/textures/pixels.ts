/** Pictures with a palette as colours for the graphics card, and their smaller versions for the distance. */

import { type Bitmap, MASK_INDEX } from '../../assets/records';
import { METAL_RAMP, SHADES } from '../../core/codes/ramps';
import { DYES, dyePicture } from '../../rules/items/dyes';

/** Four bytes a pixel, rows downwards. */
export interface Pixels {
  readonly width: number;
  readonly height: number;
  readonly data: Uint8Array;
}

/** Metal is a touch less than solid: by that a shader tells what can gleam. */
const METAL_ALPHA = 250;

/** `dye` puts other colours in place of its cloth or its metal. */
export function colourPixels(bitmap: Bitmap, dye: number = DYES.Unchanged): Pixels {
  const { width, height, data: plain, palette } = bitmap;
  const indices = dyePicture(bitmap, dye).data;
  if (!plain || !indices || !palette) return STAND_IN;
  const data = new Uint8Array(width * height * 4);
  const { rgb } = palette;
  for (let pixel = 0, at = 0; pixel < width * height; pixel++, at += 4) {
    const index = indices[pixel]!;
    if (index === MASK_INDEX) continue;
    data[at] = rgb[index * 3]!;
    data[at + 1] = rgb[index * 3 + 1]!;
    data[at + 2] = rgb[index * 3 + 2]!;
    data[at + 3] = Math.floor(plain[pixel]! / SHADES) === METAL_RAMP ? METAL_ALPHA : 255;
  }
  return { width, height, data };
}

/** Lets the colours run out over what shines through, so that a soft look at the edge finds no black there. */
export function bled({ width, height, data }: Pixels): Pixels {
  const out = data.slice();
  for (let y = 0; y < height; y++) {
    for (let x = 0; x < width; x++) {
      const at = (y * width + x) * 4;
      if (data[at + 3] !== 0) continue;
      for (const [dx, dy] of AROUND) {
        const [px, py] = [x + dx, y + dy];
        const from = (py * width + px) * 4;
        if (px < 0 || py < 0 || px >= width || py >= height || data[from + 3] === 0) continue;
        for (let part = 0; part < 3; part++) out[at + part] = data[from + part]!;
        break;
      }
    }
  }
  return { width, height, data: out };
}
const AROUND = [
  [0, 1],
  [1, 0],
  [-1, 0],
  [0, -1],
  [1, 1],
  [-1, 1],
  [1, -1],
  [-1, -1],
] as const;

export function hasHoles({ data }: Pixels): boolean {
  for (let at = 3; at < data.length; at += 4) if (data[at] === 0) return true;
  return false;
}

/** What stands for a picture that is missing: a quiet grey board that nobody takes for art. */
export const STAND_IN: Pixels = (() => {
  const side = 64;
  const data = new Uint8Array(side * side * 4);
  for (let pixel = 0; pixel < side * side; pixel++) {
    const light = ((pixel >> 3) + (pixel >> 9)) % 2 === 0 ? 126 : 112;
    data.set([light, light, light + 6, 255], pixel * 4);
  }
  return { width: side, height: side, data };
})();

/** Thin things keep their substance in the distance: what is see-through only in part counts a little more. */
const ALPHA_GAIN = 1.25;

/** Half the size a side. Light is averaged as light, and see-through pixels lend no colour. */
export function halved({ width, height, data }: Pixels): Pixels {
  const newWidth = Math.max(1, width >> 1);
  const newHeight = Math.max(1, height >> 1);
  const out = new Uint8Array(newWidth * newHeight * 4);
  const stepX = width > 1 ? 4 : 0;
  const stepY = height > 1 ? width * 4 : 0;
  for (let y = 0; y < newHeight; y++) {
    for (let x = 0; x < newWidth; x++) {
      const first = y * 2 * stepY + x * 2 * stepX;
      let red = 0;
      let green = 0;
      let blue = 0;
      let alpha = 0;
      for (let corner = 0; corner < 4; corner++) {
        const at = first + (corner & 1 ? stepX : 0) + (corner & 2 ? stepY : 0);
        const weight = data[at + 3]!;
        red += data[at]! * data[at]! * weight;
        green += data[at + 1]! * data[at + 1]! * weight;
        blue += data[at + 2]! * data[at + 2]! * weight;
        alpha += weight;
      }
      const at = (y * newWidth + x) * 4;
      if (alpha === 0) continue;
      out[at] = Math.sqrt(red / alpha);
      out[at + 1] = Math.sqrt(green / alpha);
      out[at + 2] = Math.sqrt(blue / alpha);
      out[at + 3] = Math.min(255, (alpha / 4) * ALPHA_GAIN);
    }
  }
  return { width: newWidth, height: newHeight, data: out };
}

/** Cuts or repeats a picture into another size by its nearest pixels. */
export function resized(pixels: Pixels, width: number, height: number): Pixels {
  if (pixels.width === width && pixels.height === height) return pixels;
  const from = new Uint32Array(pixels.data.buffer, pixels.data.byteOffset, pixels.width * pixels.height);
  const to = new Uint32Array(width * height);
  for (let y = 0; y < height; y++) {
    const row = Math.floor((y * pixels.height) / height) * pixels.width;
    for (let x = 0; x < width; x++) to[y * width + x] = from[row + Math.floor((x * pixels.width) / width)]!;
  }
  return { width, height, data: new Uint8Array(to.buffer) };
}
