/** Disenchanting crafted items: gives essence and experience in enchanting. */

import type { Entity } from '../entity';
import { type ItemRecord, mayPartWith } from '../items/item';
import { takeOut } from '../items/pack';
import { forgeOf } from '../loot/reforge';
import { powerPoints } from '../magic/enchanting';
import { hasPath } from './paths';
import { learn } from './professions';
import { STORES_CAPACITY } from './stores';
import type { WorkRecord } from './workRecord';

/** Enchantment points for one essence, and for one point of experience. */
const POINTS = { essence: 60, xp: 2 } as const;
/** Percent off the price of enchanting for each rank from Journeyman on. */
const DISCOUNT_PER_RANK = 4;
const JOURNEYMAN = 3;

export interface Essence {
  readonly points: number;
  readonly essence: number;
  readonly xp: number;
}

/** What an item would give; null for loot, worn items, and those with too few points. */
export function essenceIn(item: ItemRecord, work: WorkRecord): Essence | null {
  if (!item.made || !mayPartWith(item) || typeof item.equipSlot === 'number') return null;
  const powers = [...(item.enchantments ?? []), ...(item.customEnchantments ?? [])];
  const points = powers.reduce((sum, power) => sum + powerPoints(power), 0);
  const essence = Math.floor(points / POINTS.essence);
  const twice = hasPath(work, 'disenchanter') ? 2 : 1;
  return essence > 0 ? { points, essence, xp: Math.round(points / POINTS.xp) * twice } : null;
}

/** How much more essence the Stores can hold. */
export const essenceRoom = (who: Entity): number => Math.max(0, STORES_CAPACITY - forgeOf(who).essence);

/** Destroys an item for its essence. Returns the result, or null if that is not possible. */
export function disenchant(who: Entity, item: ItemRecord, work: WorkRecord, fee: number): Essence | null {
  const left = essenceIn(item, work);
  if (!left || left.essence > essenceRoom(who) || who.gold < fee || !takeOut(who, item, 1)) return null;
  who.gold -= fee;
  forgeOf(who).essence += left.essence;
  return { ...left, xp: learn(work.practice, 'enchanting', left.xp) };
}

export const makerDiscount = (rank: number): number =>
  rank >= JOURNEYMAN ? (rank - JOURNEYMAN + 1) * DISCOUNT_PER_RANK : 0;
