/** LZMA decoder: range-coded bits with adaptive probabilities, and matches that repeat earlier output. */

import { DataFileError } from '../classic/bytes';

/** Maximum compression ratio. */
export const LZMA_MAX_RATIO = 8192;
/**
 * One byte with three settings and four with the dictionary size. The decoder uses just the first,
 * since its output buffer holds all earlier bytes anyway.
 */
export const PROPERTIES_BYTES = 5;

const STATES = 12;
const HALF = 1024;
const ADAPTATION_SHIFT = 5;
/**
 * Three sets of 256: one for plain bits, two for bits after a match, chosen by the bit expected
 * there.
 */
const LITERAL_CODES = 0x300;
/** Lengths and distances are coded as bit trees; larger distances have some bits with fixed probability. */
const MOST_POSITIONS = 16;
const LENGTH_STATES = 4;
const SLOT_BITS = 6;
const MODELLED_SLOTS = 14;
const ALIGN_BITS = 4;
const SHORTEST_MATCH = 2;

const fault = (what: string) => new DataFileError(`lzma: ${what}`);
const odds = (count: number) => new Uint16Array(count).fill(HALF);

/** Range decoder: reads one bit after the other, each with its own probability. */
class BitSource {
  #range = 0xffffffff;
  #code = 0;
  #at: number;

  constructor(
    private readonly source: Uint8Array,
    start: number,
  ) {
    // The first byte is skipped and the next four fill `#code`. The `>>> 0` keeps the number
    // unsigned, otherwise comparisons with `#range` would go wrong from 2 ** 31 up.
    this.#at = start + 1;
    for (let byte = 0; byte < 4; byte++) this.#code = ((this.#code << 8) | this.#next()) >>> 0;
  }

  #next(): number {
    const byte = this.source[this.#at++];
    if (byte === undefined) throw fault('the data ends too early');
    return byte;
  }

  /**
   * Brings `#range` back to at least 2 ** 24. One byte is enough, because the probabilities stay
   * between 31 and 2017 of 2048, so neither outcome leaves less than 1/256 of the range.
   */
  #refill(): void {
    if (this.#range >= 0x1000000) return;
    this.#range = (this.#range << 8) >>> 0;
    this.#code = ((this.#code << 8) | this.#next()) >>> 0;
  }

  /**
   * `known[at]` is the probability of a 0 in 2048ths and sets how much of the range belongs to it.
   * Each bit read moves it 1/32 of the way towards that outcome: 1024 becomes 1056 after a 0 and
   * 992 after a 1.
   */
  bit(known: Uint16Array, at: number): 0 | 1 {
    const odd = known[at]!;
    const bound = (this.#range >>> 11) * odd;
    if (this.#code < bound) {
      this.#range = bound;
      known[at] = odd + ((2048 - odd) >> ADAPTATION_SHIFT);
      this.#refill();
      return 0;
    }
    this.#range -= bound;
    this.#code -= bound;
    known[at] = odd - (odd >> ADAPTATION_SHIFT);
    this.#refill();
    return 1;
  }

  /** Bits with a fixed probability of one half. */
  plain(count: number): number {
    let value = 0;
    for (let left = count; left > 0; left--) {
      this.#range >>>= 1;
      const isSet = this.#code >= this.#range;
      if (isSet) this.#code -= this.#range;
      value = value * 2 + (isSet ? 1 : 0);
      this.#refill();
    }
    return value;
  }

  /**
   * The leading 1 of `node` marks the depth, so every prefix has its own probability. The bits 1,
   * 0, 1 lead through 3 and 6 to 13, and 13 - 8 = 5.
   */
  tree(known: Uint16Array, from: number, bits: number): number {
    let node = 1;
    for (let left = bits; left > 0; left--) node = node * 2 + this.bit(known, from + node);
    return node - (1 << bits);
  }

  /** Reads a bit tree, lowest bit first. */
  reversed(known: Uint16Array, from: number, bits: number): number {
    let node = 1;
    let value = 0;
    for (let bit = 0; bit < bits; bit++) {
      const next = this.bit(known, from + node);
      node = node * 2 + next;
      value |= next << bit;
    }
    return value;
  }
}

class Lengths {
  readonly #choice = odds(2);
  readonly #low = odds(MOST_POSITIONS * 8);
  readonly #middle = odds(MOST_POSITIONS * 8);
  readonly #high = odds(256);

  /**
   * Returns the length less 2, which the caller adds: 0 to 7, 8 to 15 or 16 to 271.
   */
  read(from: BitSource, position: number): number {
    if (from.bit(this.#choice, 0) === 0) return from.tree(this.#low, position * 8, 3);
    if (from.bit(this.#choice, 1) === 0) return 8 + from.tree(this.#middle, position * 8, 3);
    return 16 + from.tree(this.#high, 0, 8);
  }
}

/** Decodes a block: five bytes of properties, then the bits. */
export function decodeLzma(source: Uint8Array, size: number): Uint8Array {
  const how = source[0] ?? 255;
  if (how >= 9 * 5 * 5 || source.length < PROPERTIES_BYTES + 5) throw fault('this is no LZMA data');
  // The byte is (position * 5 + literal) * 9 + context bits. 0x5d = 93 gives 3 context bits, 0
  // literal bits and 2 position bits, so the mask is 3.
  const contextBits = how % 9;
  const literalBits = Math.floor(how / 9) % 5;
  const positionMask = (1 << Math.floor(how / 45)) - 1;
  const from = new BitSource(source, PROPERTIES_BYTES);
  const out = new Uint8Array(size);

  const isMatch = odds(STATES * MOST_POSITIONS);
  const isRepeat = odds(STATES);
  const isOlder = [odds(STATES), odds(STATES), odds(STATES)] as const;
  const isLong = odds(STATES * MOST_POSITIONS);
  const literals = odds(LITERAL_CODES << (contextBits + literalBits));
  const slots = odds(LENGTH_STATES << SLOT_BITS);
  const distances = odds(128);
  const aligned = odds(1 << ALIGN_BITS);
  const matchLengths = new Lengths();
  const repeatLengths = new Lengths();
  /** Kind of the last symbols, one of twelve; below seven the last one was a literal. */
  let state = 0;
  let [first, second, third, fourth] = [1, 1, 1, 1];
  let written = 0;

  const readLiteral = () => {
    const before = written > 0 ? out[written - 1]! : 0;
    const position = written & ((1 << literalBits) - 1);
    const own = LITERAL_CODES * ((position << contextBits) + (before >> (8 - contextBits)));
    let node = 1;
    // After a match, the byte at the last distance guides the literal up to the first bit that
    // differs. That byte exists, because the match was checked against `written`.
    if (state >= 7) {
      let match = out[written - first]!;
      while (node < 0x100) {
        const expected = (match >> 7) & 1;
        match <<= 1;
        const bit = from.bit(literals, own + ((1 + expected) << 8) + node);
        node = node * 2 + bit;
        if (bit !== expected) break;
      }
    }
    while (node < 0x100) node = node * 2 + from.bit(literals, own + node);
    out[written++] = node;
    state = state < 4 ? 0 : state < 10 ? state - 3 : state - 6;
  };

  const readDistance = (length: number) => {
    const slot = from.tree(slots, Math.min(length, LENGTH_STATES - 1) << SLOT_BITS, SLOT_BITS);
    if (slot < 4) return slot;
    const bits = (slot >> 1) - 1;
    // Powers instead of shifts, since slot 63 gives 3 * 2 ** 30, too large for a signed 32-bit
    // number.
    const base = (2 | (slot & 1)) * 2 ** bits;
    // `base - slot` lays the trees side by side: slot 4 uses entry 1, slot 5 entry 2, slot 6
    // entries 3 to 5.
    if (slot < MODELLED_SLOTS) return base + from.reversed(distances, base - slot, bits);
    return base + from.plain(bits - ALIGN_BITS) * 2 ** ALIGN_BITS + from.reversed(aligned, 0, ALIGN_BITS);
  };

  /** Repeats the second, third or fourth of the last distances, and moves it to the front. */
  const recall = () => {
    let again = second;
    if (from.bit(isOlder[1], state) === 1) {
      again = third;
      if (from.bit(isOlder[2], state) === 1) {
        again = fourth;
        fourth = third;
      }
      third = second;
    }
    second = first;
    first = again;
  };

  while (written < size) {
    const position = written & positionMask;
    if (from.bit(isMatch, state * MOST_POSITIONS + position) === 0) {
      readLiteral();
      continue;
    }
    let length: number;
    if (from.bit(isRepeat, state) === 0) {
      // The old distances move back before `first` is replaced. The length comes before the
      // distance in the data and also chooses its slot table.
      [fourth, third, second] = [third, second, first];
      length = matchLengths.read(from, position);
      state = state < 7 ? 7 : 10;
      first = readDistance(length) + 1;
    } else {
      const isOld = from.bit(isOlder[0], state) === 1;
      if (isOld || from.bit(isLong, state * MOST_POSITIONS + position) === 1) {
        if (isOld) recall();
        length = repeatLengths.read(from, position);
        state = state < 7 ? 8 : 11;
      } else {
        // Becomes a length of 1 below: a single byte from the last distance.
        length = 1 - SHORTEST_MATCH;
        state = state < 7 ? 9 : 11;
      }
    }
    const end = written + length + SHORTEST_MATCH;
    if (first > written) throw fault('it repeats what was never written');
    if (end > size) throw fault('it is longer than it says');
    // Byte by byte, since a match may overlap its own output: distance 1 repeats the last byte.
    for (; written < end; written++) out[written] = out[written - first]!;
  }
  return out;
}
