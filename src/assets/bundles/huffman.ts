/** Reads bits and Huffman codes of crunched textures, highest bit first. */

import { DataFileError } from '../classic/bytes';

export const crunchFault = (what: string): DataFileError => new DataFileError(`crunch: ${what}`);

const MAX_LENGTH = 16;
/** Codes up to this length are found by one lookup. */
const LOOKUP_BITS = 10;

export class BitReader {
  #at = 0;
  /** The next bits; `#count` of them are valid. */
  #held = 0;
  #count = 0;
  #left: number;

  constructor(private readonly bytes: Uint8Array) {
    this.#left = bytes.length * 8;
  }

  /** The next 16 bits, with zeros after the end. */
  peek(): number {
    while (this.#count < MAX_LENGTH) {
      this.#held = (this.#held << 8) | (this.bytes[this.#at++] ?? 0);
      this.#count += 8;
    }
    return (this.#held >>> (this.#count - MAX_LENGTH)) & 0xffff;
  }

  skip(bits: number): void {
    this.#left -= bits;
    if (this.#left < 0) throw crunchFault('a section ends too early');
    this.#count -= bits;
  }

  read(bits: number): number {
    const value = this.peek() >>> (MAX_LENGTH - bits);
    this.skip(bits);
    return value;
  }
}

/** A canonical code: shorter codes first, those of equal length in the order of their symbols. */
export class HuffmanCode {
  /** Symbol and length by the next bits; 0 for longer codes. */
  readonly #lookup = new Uint32Array(1 << LOOKUP_BITS);
  /** For each length: the first code after it, aligned to 16 bits, and the number to add for a place in `#symbols`. */
  readonly #ends = new Uint32Array(MAX_LENGTH + 1);
  readonly #offsets = new Int32Array(MAX_LENGTH + 1);
  readonly #symbols: number[] = [];

  constructor(lengths: readonly number[]) {
    let code = 0;
    for (let length = 1; length <= MAX_LENGTH; length++) {
      this.#offsets[length] = this.#symbols.length - code;
      for (const [symbol, own] of lengths.entries()) {
        if (own !== length) continue;
        if (length <= LOOKUP_BITS) {
          const step = 1 << (LOOKUP_BITS - length);
          this.#lookup.fill((symbol << 5) | length, code * step, (code + 1) * step);
        }
        this.#symbols.push(symbol);
        code++;
      }
      if (code > 1 << length) throw crunchFault('a code table has too many codes');
      this.#ends[length] = code << (MAX_LENGTH - length);
      code *= 2;
    }
  }

  read(bits: BitReader): number {
    const next = bits.peek();
    const known = this.#lookup[next >>> (MAX_LENGTH - LOOKUP_BITS)]!;
    if (known !== 0) {
      bits.skip(known & 31);
      return known >>> 5;
    }
    for (let length = LOOKUP_BITS + 1; length <= MAX_LENGTH; length++) {
      if (next >= this.#ends[length]!) continue;
      bits.skip(length);
      return this.#symbols[(next >>> (MAX_LENGTH - length)) + this.#offsets[length]!]!;
    }
    throw crunchFault('a code without a meaning');
  }
}

/** Lengths of a code are stored in a code of their own, whose lengths come in this order. */
const HELPER_ORDER = [17, 18, 19, 20, 0, 8, 7, 9, 6, 10, 5, 11, 4, 12, 3, 13, 2, 14, 1, 15, 16] as const;
/** Symbols after 16 repeat a length: zero or the one before, at least `least` times, plus a number of `bits`. */
const RUNS = [
  { ofZeros: true, least: 3, bits: 3 },
  { ofZeros: true, least: 11, bits: 7 },
  { ofZeros: false, least: 3, bits: 2 },
  { ofZeros: false, least: 7, bits: 6 },
] as const;

export function readCode(bits: BitReader, maxSymbols: number): HuffmanCode {
  const count = bits.read(14);
  if (count > maxSymbols)
    throw crunchFault(`a code table of ${count} symbols instead of up to ${maxSymbols}`);
  const lengths: number[] = [];
  if (count === 0) return new HuffmanCode(lengths);
  const stored = bits.read(5);
  if (stored < 1 || stored > HELPER_ORDER.length) throw crunchFault('a damaged code table');
  const helperLengths = new Array<number>(HELPER_ORDER.length).fill(0);
  for (const symbol of HELPER_ORDER.slice(0, stored)) helperLengths[symbol] = bits.read(3);
  const helper = new HuffmanCode(helperLengths);
  while (lengths.length < count) {
    const symbol = helper.read(bits);
    const run = RUNS[symbol - MAX_LENGTH - 1];
    if (!run) {
      lengths.push(symbol);
      continue;
    }
    const length = run.ofZeros ? 0 : (lengths.at(-1) ?? 0);
    const times = run.least + bits.read(run.bits);
    if ((length === 0 && !run.ofZeros) || lengths.length + times > count)
      throw crunchFault('a damaged code table');
    for (let left = times; left > 0; left--) lengths.push(length);
  }
  return new HuffmanCode(lengths);
}
