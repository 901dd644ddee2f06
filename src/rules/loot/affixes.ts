/** Affixes (bonus lines) of rare items: their values and effects. */

import affixesSource from '../../../data/tables/affixes.csv?raw';
import { oneOf, type Row, readTable, text, whole } from '../../core/table';
import { POWERS, powerType } from '../items/artifacts';
import type { Enchantment, ItemRecord } from '../items/item';
import { switches } from '../switches';
import { gemPower } from './gems';

const columns = {
  id: text,
  power: oneOf(POWERS.map((power) => power.key)),
  word: text,
  on: oneOf(['weapon', 'armour', 'jewellery', 'all']),
  magic: whole,
  rare: whole,
  legendary: whole,
};
export type AffixRow = Row<typeof columns>;

export const AFFIXES: readonly AffixRow[] = readTable('affixes', affixesSource, columns);
const byId = new Map(AFFIXES.map((row) => [row.id, row]));

export const TECHNIQUE = 'technique';

export const LOOT_RARITIES = Object.freeze(['magic', 'rare', 'legendary'] as const);
export type LootRarity = (typeof LOOT_RARITIES)[number];

export const affixRow = (id: string): AffixRow | undefined => byId.get(id);

/**
 * In an exalted or named legendary item, affixes from this index on have the legendary value; those before
 * keep the rare one.
 */
const LEGENDARY_FROM = 1;

/** Whether a legendary item has its full strength: exalted, or part of a set. */
const isAwake = (item: ItemRecord): boolean => item.exalted === true || typeof item.legendary === 'string';

function legendaryThreshold(item: ItemRecord): number | null {
  return (item.affixes?.length ?? 0) > LEGENDARY_FROM ? LEGENDARY_FROM : null;
}

/** The value of an affix by the item's rarity; null if it has a gem, or no value of its own yet. */
export function affixTierValue(item: ItemRecord, index: number): number | null {
  const line = item.affixes?.[index];
  const row = line && byId.get(line.id);
  if (!row || (line.gem !== undefined && line.gem !== null)) return null;
  if (item.rarity === 'magic' || item.rarity === 'rare') return row[item.rarity];
  if (item.rarity !== 'legendary') return null;
  if (row.id === TECHNIQUE) return row.legendary;
  const threshold = isAwake(item) ? legendaryThreshold(item) : null;
  return threshold !== null && index >= threshold ? row.legendary : null;
}

/** The enchantment of an affix, or of its gem if it holds one; null if it has none. */
export function linePower(item: ItemRecord, index: number): Enchantment | null {
  const line = item.affixes?.[index];
  const rarity = LOOT_RARITIES.find((one) => one === item.rarity);
  const row = line && byId.get(line.id);
  if (!row || !rarity) return null;
  if (typeof line.gem === 'number') return gemPower(line.gem, rarity);
  const value = affixTierValue(item, index) ?? (rarity === 'legendary' ? row.rare : 0);
  return value > 0 ? { type: powerType(row.power), param: value } : null;
}

/** The enchantments of all affixes. */
export function affixPowers(item: ItemRecord): Enchantment[] {
  if (!switches.lootRarity) return [];
  return (item.affixes ?? []).flatMap((_, index) => linePower(item, index) ?? []);
}
