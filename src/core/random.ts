/** Randomness is always an argument: a function that returns a number from 0 up to, but not including, 1. */
export type RandomSource = () => number;

/** A small, fast generator whose sequence repeats from its seed. */
export function seededRandom(seed: number): RandomSource {
  let state = seed >>> 0;
  return () => {
    state = (state + 0x6d2b79f5) >>> 0;
    let t = state;
    t = Math.imul(t ^ (t >>> 15), t | 1);
    t ^= t + Math.imul(t ^ (t >>> 7), t | 61);
    return ((t ^ (t >>> 14)) >>> 0) / 4294967296;
  };
}

/** A single draw that depends only on `seed`: for thousands of small decisions that are not stored. */
export function chanceOf(seed: number): number {
  let t = Math.imul(seed ^ (seed >>> 16), 0x45d9f3b);
  t = Math.imul(t ^ (t >>> 15), 0x2c1b3c6d);
  return ((t ^ (t >>> 13)) >>> 0) / 4294967296;
}

/** Integer from min to max, both included. */
export function rollBetween(random: RandomSource, min: number, max: number): number {
  return min + Math.floor(random() * (max - min + 1));
}

export function pick<T>(random: RandomSource, choices: readonly T[]): T {
  const chosen = choices[Math.floor(random() * choices.length)];
  if (chosen === undefined) throw new Error('[random] nothing to pick from');
  return chosen;
}

/** One of the choices, with probability proportional to its weight. */
export function pickWeighted<T>(
  random: RandomSource,
  choices: readonly T[],
  weight: (choice: T) => number,
): T {
  let left = random() * choices.reduce((sum, choice) => sum + weight(choice), 0);
  for (const choice of choices) {
    left -= weight(choice);
    if (left < 0) return choice;
  }
  return pick(() => 0, choices);
}
