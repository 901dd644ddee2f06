/** How worn found things are, and how often one is more than it seems, by the level of the danger. */

export interface LootProfile {
  /** Part of the full condition. */
  readonly condition: number;
  /** Chance of a magic thing, 0 to 1. */
  readonly magicChance: number;
}

const WORN_AT_FIRST = 0.4;
const WHOLE_FROM_LEVEL = 20;
const MAGIC_PER_LEVEL = 0.008;
const MOST_MAGIC = 0.2;

export function lootProfileOf(level: number): LootProfile {
  const depth = Math.max(0, Math.min(1, (level - 1) / WHOLE_FROM_LEVEL));
  return {
    condition: WORN_AT_FIRST + (1 - WORN_AT_FIRST) * depth,
    magicChance: Math.min(MOST_MAGIC, Math.max(0, level) * MAGIC_PER_LEVEL),
  };
}
