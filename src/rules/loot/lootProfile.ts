/** Condition of found items, and the chance that one is magic, by level. */

export interface LootProfile {
  /** Fraction of the maximum condition. */
  readonly condition: number;
  /** Chance of a magic item, 0 to 1. */
  readonly magicChance: number;
}

const MIN_CONDITION = 0.4;
const FULL_CONDITION_LEVEL = 20;
const MAGIC_PER_LEVEL = 0.008;
const MAX_MAGIC_CHANCE = 0.2;

export function lootProfileOf(level: number): LootProfile {
  const depth = Math.max(0, Math.min(1, (level - 1) / FULL_CONDITION_LEVEL));
  return {
    condition: MIN_CONDITION + (1 - MIN_CONDITION) * depth,
    magicChance: Math.min(MAX_MAGIC_CHANCE, Math.max(0, level) * MAGIC_PER_LEVEL),
  };
}
