/** Random numbers and height samples for the ground under water, which must look the same for all players. */

import { HEIGHTS_PER_PIXEL } from '../units';
import { clamp } from './scalar';

const INDEX_OFFSET = 62;

// One word, viewed as an integer and as a float, so that a draw allocates nothing.
const shared = new ArrayBuffer(4);
const asWhole = new Uint32Array(shared);
const asFloat = new Float32Array(shared);

const single = Math.fround;

/** Marsaglia's xorshift. Never pass a seed of 0: the state would stay 0. */
export class XorshiftRandom {
  state: number;

  constructor(seed: number) {
    this.state = seed >>> 0;
    this.#step();
  }

  /** For numbered objects: neighbouring indexes get unrelated seeds. */
  static createFromIndex(index: number): XorshiftRandom {
    return new XorshiftRandom(hashIndex((index + INDEX_OFFSET) >>> 0));
  }

  /** From 0 up to, but not including, 1. */
  nextFloat(): number {
    // Bits of a float from 1 to 2; minus 1 it is the result.
    asWhole[0] = 0x3f800000 | (this.#step() >>> 9);
    return asFloat[0]! - 1;
  }

  nextFloatRange(a: number, b: number): number {
    return single(single(this.nextFloat() * single(b - a)) + a);
  }

  /** Integer from a up to, but not including, b. */
  nextIntRange(a: number, b: number): number {
    return Number((BigInt(this.#step()) * BigInt(b - a)) >> 32n) + a;
  }

  /** Returns the state before the step. */
  #step(): number {
    const before = this.state;
    let next = before ^ (before << 13);
    next ^= next >>> 17;
    next ^= next << 5;
    this.state = next >>> 0;
    return before;
  }
}

/** Hashes an index, so that neighbours differ in all 32 bits. */
function hashIndex(index: number): number {
  let hash = index ^ 61 ^ (index >>> 16);
  hash = Math.imul(hash, 9);
  hash ^= hash >>> 4;
  hash = Math.imul(hash, 0x27d4eb2d);
  return (hash ^ (hash >>> 15)) >>> 0;
}

/** Height at a row (eastwards) and column (northwards) of a map pixel, clamped to the grid. */
export function sampleHeightGrid129(grid: ArrayLike<number>, row: number, column: number): number {
  const last = HEIGHTS_PER_PIXEL - 1;
  return grid[clamp(row, 0, last) * HEIGHTS_PER_PIXEL + clamp(column, 0, last)]!;
}
