/** One found thing, as the level of its danger makes it. */

import type { RandomSource } from '../../core/random';
import { initItemCondition } from '../items/condition';
import type { ItemRecord } from '../items/item';
import { drawArmour, drawFind, drawWeapon } from './drawItems';
import { lootProfileOf } from './lootProfile';
import { applyRarity, lootRarityOn } from './rarity';

const TRIES = 8;

/** The first maker: arms and armour. */
const makeArms = (level: number, rolls: RandomSource): ItemRecord =>
  rolls() < 0.5 ? drawWeapon({ level }, rolls) : drawArmour({ level }, rolls);

/** The second maker: treasure, potions and books. */
const makeTreasure = (level: number, rolls: RandomSource): ItemRecord => {
  const kinds = ['treasure', 'potion', 'book'] as const;
  return drawFind(kinds[Math.floor(rolls() * kinds.length)] ?? 'treasure', { level }, rolls);
};

/** Worth picking up at all. */
const isAcceptable = (item: ItemRecord, level: number) => item.value >= Math.min(20, level);

/** Found things are not new: how worn they are depends on where they lay. */
export function wearFound(item: ItemRecord, level: number): ItemRecord {
  const full = Number(initItemCondition(item).maxCondition) || 0;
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
  item ??= makeArms(1, () => 0.4);
  wearFound(item, level);
  if (rarityOn && magicChance > 0 && rolls() < magicChance) applyRarity(item, 'magic', rolls);
  return item;
}
