/** Decodes BC7: blocks of 4 x 4 pixels in one of eight modes. */

import { ANCHORS, PARTITIONS } from './bc7Tables';
import { BLOCK, type DecodeBlock, decodeBlocks } from './colourBlocks';

/**
 * Number of bits of each part of a block. `pairs` counts the pairs of end colours between which pixels are
 * interpolated.
 */
interface Mode {
  readonly pairs: number;
  readonly partition: number;
  readonly rotation: number;
  readonly selection: number;
  readonly colour: number;
  readonly alpha: number;
  /** One more bit for each end colour, or one shared by a pair. */
  readonly extra: 'none' | 'each' | 'pair';
  readonly index: number;
  /** Bits of the second index, which is then the index of the alpha. */
  readonly second: number;
}

const mode = (
  pairs: number,
  partition: number,
  [rotation, selection]: readonly [number, number],
  [colour, alpha]: readonly [number, number],
  extra: Mode['extra'],
  [index, second]: readonly [number, number],
): Mode => ({ pairs, partition, rotation, selection, colour, alpha, extra, index, second });

const MODES: readonly Mode[] = [
  mode(3, 4, [0, 0], [4, 0], 'each', [3, 0]),
  mode(2, 6, [0, 0], [6, 0], 'pair', [3, 0]),
  mode(3, 6, [0, 0], [5, 0], 'none', [2, 0]),
  mode(2, 6, [0, 0], [7, 0], 'each', [2, 0]),
  mode(1, 0, [2, 1], [5, 6], 'none', [2, 3]),
  mode(1, 0, [2, 0], [7, 8], 'none', [2, 2]),
  mode(1, 0, [0, 0], [7, 7], 'each', [4, 0]),
  mode(2, 6, [0, 0], [5, 5], 'each', [2, 0]),
];

/** Weight of the second end colour in 64ths, by the bits of the index. */
const WEIGHTS: readonly (readonly number[])[] = [
  [],
  [],
  [0, 21, 43, 64],
  [0, 9, 18, 27, 37, 46, 55, 64],
  [0, 4, 9, 13, 17, 21, 26, 30, 34, 38, 43, 47, 51, 55, 60, 64],
];

const BLOCK_BYTES = 16;
const PIXELS = BLOCK * BLOCK;

/** The block that is being decoded, and the position in it. */
let bytes = new Uint8Array();
let bit = 0;
function take(count: number): number {
  let value = 0;
  for (let have = 0; have < count; ) {
    const some = Math.min(count - have, 8 - (bit & 7));
    value |= ((bytes[bit >> 3]! >> (bit & 7)) & ((1 << some) - 1)) << have;
    have += some;
    bit += some;
  }
  return value;
}

/** Red, green, blue and alpha of up to six end colours. */
const ends = new Uint8Array(24);
const indices = new Uint8Array(PIXELS);
const alphaIndices = new Uint8Array(PIXELS);

function readEnds({ pairs, colour, alpha, extra }: Mode): void {
  const count = pairs * 2;
  for (let part = 0; part < 4; part++) {
    for (let end = 0; end < count; end++) ends[end * 4 + part] = take(part < 3 ? colour : alpha);
  }
  const more = extra === 'none' ? 0 : 1;
  let last = 0;
  for (let end = 0; end < count; end++) {
    if (extra === 'each' || (extra === 'pair' && end % 2 === 0)) last = take(1);
    for (let part = 0; part < 4; part++) {
      const bits = part < 3 ? colour : alpha;
      const at = end * 4 + part;
      if (bits === 0) ends[at] = 255;
      else {
        const whole = ((ends[at]! << more) | (more * last)) << (8 - bits - more);
        ends[at] = whole | (whole >> (bits + more));
      }
    }
  }
}

function readIndices(
  into: Uint8Array,
  bits: number,
  anchors: readonly Uint8Array[],
  partition: number,
): void {
  for (let pixel = 0; pixel < PIXELS; pixel++) {
    const isShort = pixel === 0 || anchors.some((anchor) => anchor[partition] === pixel);
    into[pixel] = take(isShort ? bits - 1 : bits);
  }
}

const between = (first: number, second: number, weight: number) =>
  (first * (64 - weight) + second * weight + 32) >> 6;

const decodeBc7Block: DecodeBlock = (source, offset, out, width, height, blockX, blockY) => {
  const number = 31 - Math.clz32(source[offset]! & -source[offset]!);
  const kind = MODES[number];
  // Reserved mode, which no encoder writes: the block stays transparent.
  if (!kind) return;
  bytes = source.subarray(offset, offset + BLOCK_BYTES) as Uint8Array<ArrayBuffer>;
  bit = number + 1;
  const partition = take(kind.partition);
  const rotation = take(kind.rotation);
  const isSwapped = take(kind.selection) === 1;
  readEnds(kind);
  readIndices(indices, kind.index, ANCHORS[kind.pairs]!, partition);
  if (kind.second > 0) readIndices(alphaIndices, kind.second, [], 0);
  const pairOf = PARTITIONS[kind.pairs]![partition]!;
  const plain = [indices, WEIGHTS[kind.index]!] as const;
  const other = kind.second > 0 ? ([alphaIndices, WEIGHTS[kind.second]!] as const) : plain;
  const [colourIndices, colourWeights] = isSwapped ? other : plain;
  const [opacities, alphaWeights] = isSwapped ? plain : other;
  const [left, top] = [blockX * BLOCK, blockY * BLOCK];
  for (let pixel = 0; pixel < PIXELS; pixel++) {
    const [x, y] = [left + (pixel % BLOCK), top + (pixel >> 2)];
    if (x >= width || y >= height) continue;
    const first = pairOf[pixel]! * 8;
    const to = (y * width + x) * 4;
    const weight = colourWeights[colourIndices[pixel]!]!;
    for (let part = 0; part < 3; part++) {
      out[to + part] = between(ends[first + part]!, ends[first + part + 4]!, weight);
    }
    out[to + 3] = between(ends[first + 3]!, ends[first + 7]!, alphaWeights[opacities[pixel]!]!);
    if (rotation > 0) {
      const alpha = out[to + 3]!;
      out[to + 3] = out[to + rotation - 1]!;
      out[to + rotation - 1] = alpha;
    }
  }
};

export const decodeBc7 = (source: Uint8Array, width: number, height: number): Uint8Array =>
  decodeBlocks(source, width, height, BLOCK_BYTES, decodeBc7Block);
