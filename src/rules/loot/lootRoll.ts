/** Draws one found item for a level. */

import type { RandomSource } from '../../core/random';
import { initItemCondition } from '../items/condition';
import type { ItemRecord } from '../items/item';
import { drawArmour, drawFind, drawWeapon } from './drawItems';
import { lootProfileOf } from './lootProfile';
import { applyRarity, lootRarityOn } from './rarity';

/**
 * Limits how often an item too cheap for the level is drawn again.
 */
const TRIES = 8;

/** Weapons and armour. */
const makeArms = (level: number, rolls: RandomSource): ItemRecord =>
  rolls() < 0.5 ? drawWeapon({ level }, rolls) : drawArmour({ level }, rolls);

/** Treasure, potions and books. */
const makeTreasure = (level: number, rolls: RandomSource): ItemRecord => {
  // Each kind is equally likely.
  const kinds = ['treasure', 'potion', 'book'] as const;
  return drawFind(kinds[Math.floor(rolls() * kinds.length)] ?? 'treasure', { level }, rolls);
};

/** Whether it is valuable enough for the level. */
const isAcceptable = (item: ItemRecord, level: number) => item.value >= Math.min(20, level);

/** Wears a found item down by the level of its place. */
export function wearFound(item: ItemRecord, level: number): ItemRecord {
  // Items without a maximum condition count as 0 and are left as they are.
  const full = Number(initItemCondition(item).maxCondition) || 0;
  // At level 3, 100 points become 46. At least 1 is left, so a found item does not start at 0.
  if (full > 0) item.currentCondition = Math.max(1, Math.round(full * lootProfileOf(level).condition));
  return item;
}

export interface LootRollOptions {
  readonly rolls?: RandomSource;
  readonly rarityOn?: boolean;
}

export function rollLootItem(level: number, options: LootRollOptions = {}): ItemRecord {
  const { rolls = Math.random, rarityOn = lootRarityOn() } = options;
  const { magicChance } = lootProfileOf(level);
  let item: ItemRecord | undefined;
  for (let tries = 0; tries < TRIES && !item; tries++) {
    const made = (rolls() < 0.5 ? makeArms : makeTreasure)(level, rolls);
    if (isAcceptable(made, level)) item = made;
  }
  // After eight refusals, a level 1 weapon is taken whatever its value. The fixed 0.4 is below
  // 0.5, which chooses weapons, and above ARROW_CHANCE, which rules out arrows.
  item ??= makeArms(1, () => 0.4);
  wearFound(item, level);
  // With rarities off, no number is drawn here, which matters for seeded sources.
  if (rarityOn && magicChance > 0 && rolls() < magicChance) applyRarity(item, 'magic', rolls);
  return item;
}
