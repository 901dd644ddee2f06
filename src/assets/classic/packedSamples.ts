/**
 * Lossless compression of 16-bit samples to about half their size. Each sample is predicted from those before it, and the
 * difference is stored: its low bits as they are, and the rest as a row of ones that a zero ends.
 *
 * The number of samples (u32) comes first, then blocks of 256 samples. A block begins with the order of its prediction (2
 * bits) and the number of low bits (4 bits).
 */

import type { Steps } from '../../core/steps';
import { DataFileError } from './bytes';

const HEAD_BYTES = 4;
const BLOCK = 256;
/** Longer rows of ones mean that the whole difference follows. */
const MAX_ONES = 20;
/** Of the greatest difference, after its sign has become the lowest bit. */
const WHOLE_BITS = 20;

/** Continues the last samples, newest first, by a constant, a line or a parabola. */
const predicted = (order: number, first: number, second: number, third: number): number =>
  order === 0 ? 0 : order === 1 ? first : order === 2 ? 2 * first - second : 3 * (first - second) + third;

/** Small numbers of both signs become small positive ones. */
const folded = (difference: number): number => (difference < 0 ? -2 * difference - 1 : 2 * difference);
const unfolded = (value: number): number => (value & 1 ? -((value + 1) >> 1) : value >> 1);

export function packSamples(samples: Int16Array): Uint8Array {
  const bytes = new Uint8Array(HEAD_BYTES + samples.length * 5 + 8);
  new DataView(bytes.buffer).setUint32(0, samples.length, true);
  let place = HEAD_BYTES * 8;
  const write = (value: number, bits: number) => {
    for (let bit = bits - 1; bit >= 0; bit--, place++)
      if ((value >> bit) & 1) bytes[place >> 3]! |= 128 >> (place & 7);
  };
  for (let start = 0; start < samples.length; start += BLOCK) {
    const end = Math.min(samples.length, start + BLOCK);
    const { order, mean } = bestPrediction(samples, start, end);
    const low = Math.min(15, Math.max(0, Math.floor(Math.log2(mean * 1.4 + 1e-9) + 1)));
    write(order, 2);
    write(low, 4);
    for (let at = start; at < end; at++) {
      const value = folded(samples[at]! - expectedAt(samples, at, order));
      const ones = value >> low;
      if (ones >= MAX_ONES) {
        write(2 ** MAX_ONES - 1, MAX_ONES);
        write(value, WHOLE_BITS);
      } else {
        write(2 ** (ones + 1) - 2, ones + 1);
        write(value & ((1 << low) - 1), low);
      }
    }
  }
  return bytes.slice(0, Math.ceil(place / 8));
}

const expectedAt = (samples: Int16Array, at: number, order: number): number =>
  predicted(order, samples[at - 1] ?? 0, samples[at - 2] ?? 0, samples[at - 3] ?? 0);

/** The order with the smallest mean difference in a block. */
function bestPrediction(samples: Int16Array, start: number, end: number) {
  let best = { order: 0, mean: Number.POSITIVE_INFINITY };
  for (let order = 0; order < 4; order++) {
    let sum = 0;
    for (let at = start; at < end; at++) sum += Math.abs(samples[at]! - expectedAt(samples, at, order));
    if (sum / (end - start) < best.mean) best = { order, mean: sum / (end - start) };
  }
  return best;
}

/** Samples that are unpacked in a step: about a millisecond of work. */
const SAMPLES_PER_STEP = 64 * BLOCK;

export function* unpackSamples(bytes: Uint8Array): Steps<Int16Array> {
  if (bytes.length < HEAD_BYTES) throw new DataFileError('ends before its samples');
  const count = new DataView(bytes.buffer, bytes.byteOffset, bytes.length).getUint32(0, true);
  // Each sample has at least one bit.
  if (count > (bytes.length - HEAD_BYTES) * 8)
    throw new DataFileError(`has too few bytes for ${count} samples`);
  const samples = new Int16Array(count);
  let place = HEAD_BYTES * 8;
  const read = (bits: number): number => {
    const byte = place >> 3;
    // Four bytes have at least the 25 bits from any place on.
    const word =
      ((bytes[byte]! << 24) | (bytes[byte + 1]! << 16) | (bytes[byte + 2]! << 8) | bytes[byte + 3]!) <<
      (place & 7);
    place += bits;
    return bits === 0 ? 0 : word >>> (32 - bits);
  };
  let [first, second, third] = [0, 0, 0];
  for (let start = 0; start < count; start += BLOCK) {
    if (start % SAMPLES_PER_STEP === 0) yield;
    const order = read(2);
    const low = read(4);
    const end = Math.min(count, start + BLOCK);
    for (let at = start; at < end; at++) {
      const ones = Math.clz32(~(read(MAX_ONES) << (32 - MAX_ONES)));
      let value: number;
      if (ones >= MAX_ONES) value = read(WHOLE_BITS);
      else {
        place += ones + 1 - MAX_ONES;
        value = (ones << low) | read(low);
      }
      const sample = predicted(order, first, second, third) + unfolded(value);
      samples[at] = sample;
      third = second;
      second = first;
      first = sample;
    }
  }
  if (place > bytes.length * 8) throw new DataFileError('ends within a sample');
  return samples;
}
