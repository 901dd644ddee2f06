/** Palette images as RGBA for the GPU, and their mipmap levels. */

import { type Bitmap, MASK_INDEX } from '../../assets/records';
import { METAL_RAMP, SHADES } from '../../core/codes/ramps';
import { DYES, dyePicture } from '../../rules/items/dyes';

/** RGBA, rows from top to bottom. */
export interface Pixels {
  readonly width: number;
  readonly height: number;
  readonly data: Uint8Array;
}

/** Metal has slightly less alpha: shaders use it to find what can gleam. */
const METAL_ALPHA = 250;
const PALETTE_BYTES = 256 * 4;

/** `dye` replaces the colours of cloth or metal. */
export function colourPixels(bitmap: Bitmap, dye: number = DYES.Unchanged): Pixels {
  const { width, height, data: plain, palette } = bitmap;
  const { data: indices, colours: own } = dyePicture(bitmap, dye);
  if (own) return { width, height, data: own };
  if (!plain || !indices || !palette) return STAND_IN;
  const { rgb } = palette;
  const colours = new Uint8Array(PALETTE_BYTES);
  const solid = new Uint8Array(PALETTE_BYTES);
  for (let index = 0, at = 0; at < PALETTE_BYTES; index++, at += 4) {
    colours[at] = rgb[index * 3]!;
    colours[at + 1] = rgb[index * 3 + 1]!;
    colours[at + 2] = rgb[index * 3 + 2]!;
    solid[at + 3] = Math.floor(index / SHADES) === METAL_RAMP ? METAL_ALPHA : 255;
  }
  // A whole pixel at a time: people are painted during play, and single bytes take several times as long.
  const colourOf = new Uint32Array(colours.buffer);
  const solidOf = new Uint32Array(solid.buffer);
  const out = new Uint32Array(width * height);
  for (let pixel = 0; pixel < out.length; pixel++) {
    const index = indices[pixel]!;
    if (index !== MASK_INDEX) out[pixel] = colourOf[index]! | solidOf[plain[pixel]!]!;
  }
  return { width, height, data: new Uint8Array(out.buffer) };
}

/** Copies colours into transparent neighbours, so that linear filtering finds no black at the edges. */
export function bled({ width, height, data }: Pixels): Pixels {
  const out = data.slice();
  const pixels = new Uint32Array(out.buffer);
  for (let y = 0; y < height; y++) {
    for (let x = 0; x < width; x++) {
      const at = y * width + x;
      if (pixels[at]! >>> 24 !== 0) continue;
      // Without arrays and iterators: a plant is painted within a frame.
      for (let side = 0; side < ASIDE.length; side++) {
        const px = x + ASIDE[side]!;
        const py = y + ABOVE[side]!;
        if (px < 0 || py < 0 || px >= width || py >= height) continue;
        const neighbour = pixels[py * width + px]!;
        if (neighbour >>> 24 === 0) continue;
        pixels[at] = neighbour & 0xffffff;
        break;
      }
    }
  }
  return { width, height, data: out };
}
/** The eight neighbours of a pixel, nearest first. */
const ASIDE = Int8Array.of(0, 1, -1, 0, 1, -1, 1, -1);
const ABOVE = Int8Array.of(1, 0, 0, -1, 1, 1, -1, -1);

export function hasHoles({ data }: Pixels): boolean {
  for (let at = 3; at < data.length; at += 4) if (data[at] === 0) return true;
  return false;
}

/** Fallback for a missing image: a plain grey checkerboard. */
export const STAND_IN: Pixels = (() => {
  const side = 64;
  const data = new Uint8Array(side * side * 4);
  for (let pixel = 0; pixel < side * side; pixel++) {
    const light = ((pixel >> 3) + (pixel >> 9)) % 2 === 0 ? 126 : 112;
    data.set([light, light, light + 6, 255], pixel * 4);
  }
  return { width: side, height: side, data };
})();

/** Partly transparent pixels count a little more, so that thin things stay visible far away. */
const ALPHA_GAIN = 1.25;

/** Half the width and height. Averages linear light, and ignores colours of transparent pixels. */
export function halved({ width, height, data }: Pixels): Pixels {
  const newWidth = Math.max(1, width >> 1);
  const newHeight = Math.max(1, height >> 1);
  const out = new Uint8Array(newWidth * newHeight * 4);
  const stepX = width > 1 ? 4 : 0;
  const stepY = height > 1 ? width * 4 : 0;
  for (let y = 0, at = 0; y < newHeight; y++) {
    for (let x = 0; x < newWidth; x++, at += 4) {
      const a = y * 2 * stepY + x * 2 * stepX;
      const b = a + stepX;
      const c = a + stepY;
      const d = b + stepY;
      const [ofA, ofB, ofC, ofD] = [data[a + 3]!, data[b + 3]!, data[c + 3]!, data[d + 3]!];
      const alpha = ofA + ofB + ofC + ofD;
      if (alpha === 0) continue;
      for (let part = 0; part < 3; part++) {
        const [inA, inB, inC, inD] = [data[a + part]!, data[b + part]!, data[c + part]!, data[d + part]!];
        const light = inA * inA * ofA + inB * inB * ofB + inC * inC * ofC + inD * inD * ofD;
        out[at + part] = Math.sqrt(light / alpha);
      }
      out[at + 3] = Math.min(255, (alpha / 4) * ALPHA_GAIN);
    }
  }
  return { width: newWidth, height: newHeight, data: out };
}

/** The image in another size. Halves it first if it is much larger, so that every pixel counts. */
export function fitted(pixels: Pixels, width: number, height: number): Pixels {
  let nearer = pixels;
  while (nearer.width >= width * 2 && nearer.height >= height * 2) nearer = halved(nearer);
  return resized(nearer, width, height);
}

/** Scales by taking the nearest pixels. */
function resized(pixels: Pixels, width: number, height: number): Pixels {
  if (pixels.width === width && pixels.height === height) return pixels;
  const from = new Uint32Array(pixels.data.buffer, pixels.data.byteOffset, pixels.width * pixels.height);
  const to = new Uint32Array(width * height);
  for (let y = 0; y < height; y++) {
    const row = Math.floor((y * pixels.height) / height) * pixels.width;
    for (let x = 0; x < width; x++) to[y * width + x] = from[row + Math.floor((x * pixels.width) / width)]!;
  }
  return { width, height, data: new Uint8Array(to.buffer) };
}
