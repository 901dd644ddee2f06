/** Chance and heights for what lies under water and must look alike for everybody. */

import { HEIGHTS_PER_PIXEL } from '../units';
import { clamp } from './scalar';

const INDEX_OFFSET = 62;

// One word seen as a whole number and as a single-precision one, so that a draw allocates nothing.
const shared = new ArrayBuffer(4);
const asWhole = new Uint32Array(shared);
const asFloat = new Float32Array(shared);

const single = Math.fround;

/** Marsaglia's xorshift. A seed of 0 stays 0 for ever, so nobody should pass it. */
export class XorshiftRandom {
  state: number;

  constructor(seed: number) {
    this.state = seed >>> 0;
    this.#step();
  }

  /** For things that are numbered: neighbours get unlike seeds. */
  static createFromIndex(index: number): XorshiftRandom {
    return new XorshiftRandom(hashIndex((index + INDEX_OFFSET) >>> 0));
  }

  /** From 0 up to, but not including, 1. */
  nextFloat(): number {
    // The bits of a number from 1 to 2: its fraction is the draw.
    asWhole[0] = 0x3f800000 | (this.#step() >>> 9);
    return asFloat[0]! - 1;
  }

  nextFloatRange(a: number, b: number): number {
    return single(single(this.nextFloat() * single(b - a)) + a);
  }

  /** A whole number from a up to, but not including, b. */
  nextIntRange(a: number, b: number): number {
    return Number((BigInt(this.#step()) * BigInt(b - a)) >> 32n) + a;
  }

  /** Answers the state before the step. */
  #step(): number {
    const before = this.state;
    let next = before ^ (before << 13);
    next ^= next >>> 17;
    next ^= next << 5;
    this.state = next >>> 0;
    return before;
  }
}

/** Spreads neighbouring numbers over all 32 bits. */
function hashIndex(index: number): number {
  let hash = index ^ 61 ^ (index >>> 16);
  hash = Math.imul(hash, 9);
  hash ^= hash >>> 4;
  hash = Math.imul(hash, 0x27d4eb2d);
  return (hash ^ (hash >>> 15)) >>> 0;
}

/** A height of a map pixel's grid, or of its edge for a sample beyond it; the ground's own rows run northwards. */
export function sampleHeightGrid129(grid: ArrayLike<number>, row: number, column: number): number {
  const last = HEIGHTS_PER_PIXEL - 1;
  return grid[clamp(row, 0, last) * HEIGHTS_PER_PIXEL + clamp(column, 0, last)]!;
}
