/** Reads numbers and texts of asset bundles, in either byte order. */

import { DataFileError } from '../classic/bytes';

/**
 * Can be shared by all readers: without the `stream` option it keeps nothing between calls.
 * Malformed bytes become replacement characters and do not throw.
 */
const utf8 = new TextDecoder();

export const bundleFault = (what: string): DataFileError => new DataFileError(`unity bundle: ${what}`);

export class UnityByteReader {
  /**
   * Counts from the start of the given bytes, not of the buffer beneath them. Callers may set it
   * to jump.
   */
  position = 0;
  readonly #bytes: Uint8Array;
  readonly #view: DataView;

  constructor(
    bytes: Uint8Array,
    public littleEndian = false,
  ) {
    this.#bytes = bytes;
    // The offset and length matter when `bytes` is itself a part of a larger buffer; without them
    // the view would start at the beginning of that buffer.
    this.#view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
  }

  get remaining(): number {
    return this.#bytes.length - this.position;
  }

  u8(): number {
    if (this.remaining <= 0) throw bundleFault('read past the end');
    return this.#bytes[this.position++]!;
  }
  i8(): number {
    // Moves the sign bit to the top and back, which extends it: 0xff becomes -1, 0x7f stays 127.
    return (this.u8() << 24) >> 24;
  }
  u16(): number {
    // `#step` checks the range and moves on before the number is read, and returns where the
    // number starts.
    return this.#view.getUint16(this.#step(2), this.littleEndian);
  }
  i16(): number {
    return this.#view.getInt16(this.#step(2), this.littleEndian);
  }
  u32(): number {
    return this.#view.getUint32(this.#step(4), this.littleEndian);
  }
  i32(): number {
    return this.#view.getInt32(this.#step(4), this.littleEndian);
  }
  f32(): number {
    return this.#view.getFloat32(this.#step(4), this.littleEndian);
  }
  f64(): number {
    return this.#view.getFloat64(this.#step(8), this.littleEndian);
  }
  i64(): bigint {
    return this.#view.getBigInt64(this.#step(8), this.littleEndian);
  }
  u64(): bigint {
    return this.#view.getBigUint64(this.#step(8), this.littleEndian);
  }

  /** An offset or size of 8 bytes as a number. */
  size64(): number {
    const size = this.i64();
    // Beyond this limit `Number` would round, and the offset would point to a wrong byte.
    if (size < 0 || size > Number.MAX_SAFE_INTEGER) throw bundleFault(`a size of ${size} bytes`);
    return Number(size);
  }

  /** Length of a list whose entries take at least a byte each. */
  count(): number {
    const count = this.i32();
    // Stops a damaged count before the caller builds a list from it: with 20 bytes left, a count
    // of 1000 throws.
    if (count < 0 || count > this.remaining) throw bundleFault(`a list of ${count} runs past the end`);
    return count;
  }

  /** A view of the next bytes, not a copy. */
  bytesOf(length: number): Uint8Array {
    const start = this.#step(length);
    return this.#bytes.subarray(start, start + length);
  }

  /** Text up to a zero byte or the end. */
  cstr(): string {
    const zero = this.#bytes.indexOf(0, this.position);
    const end = zero < 0 ? this.#bytes.length : zero;
    const text = utf8.decode(this.#bytes.subarray(this.position, end));
    // Skips the zero byte, so that the next read starts behind it.
    this.position = zero < 0 ? end : zero + 1;
    return text;
  }

  /**
   * Rounds the position up to a multiple of `step`: 5 becomes 8, and 8 stays. This can lead past
   * the end, in which case the next number read throws.
   */
  align(step = 4): void {
    this.position = Math.ceil(this.position / step) * step;
  }

  #step(length: number): number {
    const start = this.position;
    // Lengths often come from signed numbers in the file, so negative ones are refused too. The
    // position has not moved yet when this throws.
    if (length < 0 || length > this.remaining) throw bundleFault(`read of ${length} bytes past the end`);
    this.position = start + length;
    return start;
  }
}
