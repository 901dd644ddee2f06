/** Decodes compressed GPU textures (BC1, BC3): blocks of 4 x 4 pixels, interpolated between two colours. */

import { bundleFault } from './unityByteReader';

/**
 * Splits an image into blocks of 4 x 4 and hands each, with its block column and row, to a decoder
 * that writes RGBA bytes into one shared output. The decoders clip at the right and bottom edges,
 * so image sizes need not be multiples of four. They build their palettes in two module-level
 * arrays that the next block overwrites, which works because a block is decoded in one synchronous
 * call.
 */
export const BLOCK = 4;
export const BC1_BYTES = 8;
export const BC3_BYTES = 16;

export type DecodeBlock = (
  source: Uint8Array,
  offset: number,
  out: Uint8Array,
  width: number,
  height: number,
  blockX: number,
  blockY: number,
) => void;

/** Decodes all blocks of an image, row by row. */
export function decodeBlocks(
  source: Uint8Array,
  width: number,
  height: number,
  blockBytes: number,
  decode: DecodeBlock,
): Uint8Array {
  // Blocks cut by an edge are stored whole: 5x5 pixels take 2 x 2 blocks, which is 32 bytes in
  // BC1.
  const [columns, rows] = [Math.ceil(width / BLOCK), Math.ceil(height / BLOCK)];
  const wanted = columns * rows * blockBytes;
  if (source.length < wanted) {
    throw bundleFault(`${source.length} bytes of the ${wanted} that ${width}x${height} pixels take`);
  }
  const out = new Uint8Array(width * height * 4);
  for (let y = 0, offset = 0; y < rows; y++) {
    for (let x = 0; x < columns; x++, offset += blockBytes) decode(source, offset, out, width, height, x, y);
  }
  return out;
}

/** The four colours and eight alpha values of the block that is being decoded. */
const colours = new Uint8Array(16);
const alphas = new Uint8Array(8);

function readColour(packed: number, at: number): void {
  const [red, green, blue] = [packed >> 11, (packed >> 5) & 63, packed & 31];
  // Repeating the top bits in the low ones stretches the range to full scale: 31 becomes 248 | 7 =
  // 255, and 0 stays 0.
  colours[at] = (red << 3) | (red >> 2);
  colours[at + 1] = (green << 2) | (green >> 4);
  colours[at + 2] = (blue << 3) | (blue >> 2);
  colours[at + 3] = 255;
}

/** With `punchThrough` a block may have three colours and transparent pixels. */
export function decodeBc1Block(
  source: Uint8Array,
  offset: number,
  out: Uint8Array,
  width: number,
  height: number,
  blockX: number,
  blockY: number,
  punchThrough: boolean,
): void {
  const first = source[offset]! | (source[offset + 1]! << 8);
  const second = source[offset + 2]! | (source[offset + 3]! << 8);
  readColour(first, 0);
  readColour(second, 4);
  // The order of the two packed colours selects the mode, so they are compared before unpacking.
  // BC3 passes false and gets four colours in either order.
  const hasHoles = punchThrough && first <= second;
  for (let part = 0; part < 3; part++) {
    const [a, b] = [colours[part]!, colours[part + 4]!];
    colours[part + 8] = hasHoles ? (a + b) / 2 : (2 * a + b) / 3;
    colours[part + 12] = hasHoles ? 0 : (a + 2 * b) / 3;
  }
  colours[11] = 255;
  colours[15] = hasHoles ? 0 : 255;
  const [left, top] = [blockX * BLOCK, blockY * BLOCK];
  for (let y = 0; y < BLOCK && top + y < height; y++) {
    const row = source[offset + 4 + y]!;
    for (let x = 0; x < BLOCK && left + x < width; x++) {
      // Two bits for each pixel, the leftmost in the lowest bits: a row byte of 0b11100100 picks
      // colours 0, 1, 2, 3.
      const from = ((row >> (2 * x)) & 3) * 4;
      const to = ((top + y) * width + left + x) * 4;
      for (let part = 0; part < 4; part++) out[to + part] = colours[from + part]!;
    }
  }
}

export const decodeBc4AlphaBlock: DecodeBlock = (source, offset, out, width, height, blockX, blockY) => {
  const [first, second] = [source[offset]!, source[offset + 1]!];
  // Seven steps fill entries 2 to 7; five fill only 2 to 5, which leaves room for the fixed 0 and
  // 255. With 70 and 0 the entries from 2 on are 60, 50, 40, 30, 20, 10.
  const steps = first > second ? 7 : 5;
  alphas[0] = first;
  alphas[1] = second;
  for (let step = 1; step < steps; step++) {
    alphas[step + 1] = ((steps - step) * first + step * second) / steps;
  }
  if (steps === 5) {
    alphas[6] = 0;
    alphas[7] = 255;
  }
  const [left, top] = [blockX * BLOCK, blockY * BLOCK];
  for (let pixel = 0; pixel < BLOCK * BLOCK; pixel++) {
    const [x, y] = [left + (pixel % BLOCK), top + (pixel >> 2)];
    if (x >= width || y >= height) continue;
    // The 48 index bits are read as two halves of 24, each for two rows, because bitwise operators
    // work on 32 bits.
    const half = offset + (pixel < 8 ? 2 : 5);
    const bits = source[half]! | (source[half + 1]! << 8) | (source[half + 2]! << 16);
    out[(y * width + x) * 4 + 3] = alphas[(bits >> (3 * (pixel % 8))) & 7]!;
  }
};

export const decodeDxt1 = (source: Uint8Array, width: number, height: number): Uint8Array =>
  decodeBlocks(source, width, height, BC1_BYTES, (...block) => decodeBc1Block(...block, true));

export const decodeDxt5 = (source: Uint8Array, width: number, height: number): Uint8Array =>
  decodeBlocks(source, width, height, BC3_BYTES, (from, offset, ...block) => {
    // The colours come second in the block but are decoded first: that step sets each alpha to
    // 255, which the alpha step then replaces.
    decodeBc1Block(from, offset + BC1_BYTES, ...block, false);
    decodeBc4AlphaBlock(from, offset, ...block);
  });
