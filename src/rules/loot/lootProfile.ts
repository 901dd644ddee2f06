/** Condition of found items, and the chance that one is magic, by level. */

export interface LootProfile {
  /** Fraction of the maximum condition. */
  readonly condition: number;
  /** Chance of a magic item, 0 to 1. */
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
