/**
 * The classic random numbers: one state for the whole page, so that a choice made from a seed is the same choice
 * everywhere. Whoever seeds it for a purpose of their own puts the old seed back afterwards: see `withClassicSeed`.
 */

let state = 1;

export function setClassicSeed(seed: number): void {
  state = seed >>> 0;
}

/** From 0 to 32767. */
export function classicRand(): number {
  state = (Math.imul(state, 1103515245) + 12345) >>> 0;
  return (state >>> 16) & 0x7fff;
}

/** Draws from a seed without disturbing whoever else is drawing. */
export function withClassicSeed<T>(seed: number, draw: () => T): T {
  const before = state;
  setClassicSeed(seed);
  try {
    return draw();
  } finally {
    state = before;
  }
}
