/**
 * The classic random number generator. It has one state for the whole page, and the same seed gives the same choices on
 * every machine. To use a seed of your own, call `withClassicSeed`, which restores the old state.
 */

let state = 1;

export function setClassicSeed(seed: number): void {
  state = seed >>> 0;
}

/** Integer from 0 to 32767. */
export function classicRand(): number {
  state = (Math.imul(state, 1103515245) + 12345) >>> 0;
  return (state >>> 16) & 0x7fff;
}

/** Draws from a seed, then restores the previous state. */
export function withClassicSeed<T>(seed: number, draw: () => T): T {
  const before = state;
  setClassicSeed(seed);
  try {
    return draw();
  } finally {
    state = before;
  }
}
