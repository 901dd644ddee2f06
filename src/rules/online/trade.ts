/** Goods that change hands between players. */

import { intUpTo, isRecord } from '../../core/loose';
import type { Entity } from '../entity';
import { unequipItem } from '../items/equip';
import type { ItemRecord } from '../items/item';
import { fieldsThat } from '../items/itemFields';
import { readItemRecord } from '../items/readItem';
import { addItemToList, alike, countOf, sameKind, takeFromList } from '../items/stacks';

export interface Goods {
  /** As `readItemRecord` gives them, so that both sides and the service write the same. */
  readonly items: readonly ItemRecord[];
  readonly gold: number;
}

/** Goods that have changed hands for good, and that the character's save may not know of yet. */
export interface Deal {
  readonly id: string;
  readonly gives: Goods;
  readonly gets: Goods;
}

export const NO_GOODS: Goods = Object.freeze({ items: Object.freeze([]), gold: 0 });
export const MOST_GOODS = 20;
const MOST_GOLD = 1_000_000_000;

/** Goods as they come from the other side, or null when anything in them is wrong. */
export function readGoods(value: unknown): Goods | null {
  if (!isRecord(value) || !Array.isArray(value['items']) || value['items'].length > MOST_GOODS) return null;
  const items = value['items'].flatMap((item) => readItemRecord(item) ?? []);
  const gold = intUpTo(value['gold'], MOST_GOLD);
  return gold === null || items.length < value['items'].length ? null : { items, gold };
}

export function readDeals(value: unknown): readonly Deal[] {
  if (!Array.isArray(value)) return [];
  return value.flatMap((deal: unknown) => {
    const gives = isRecord(deal) ? readGoods(deal['gives']) : null;
    const gets = isRecord(deal) ? readGoods(deal['gets']) : null;
    return isRecord(deal) && typeof deal['id'] === 'string' && gives && gets
      ? [{ id: deal['id'], gives, gets }]
      : [];
  });
}

/** Whether an item is what a buyer ordered: of the same kind, metal and powers, and in no worse condition. */
export function meetsOrder(ordered: ItemRecord, item: ItemRecord): boolean {
  const isSame = (field: keyof ItemRecord) => alike(ordered[field], item[field]);
  const wear = ({ currentCondition, maxCondition }: ItemRecord) =>
    maxCondition ? (currentCondition ?? 0) / maxCondition : 1;
  return (
    isSame('group') &&
    isSame('templateIndex') &&
    fieldsThat('piece').every(isSame) &&
    wear(item) >= wear(ordered)
  );
}

/** What one owns may be worn, and carries marks that no stranger sees. */
function isIt(own: ItemRecord, wanted: ItemRecord): boolean {
  const plain = readItemRecord(own);
  return plain !== null && sameKind(plain, wanted);
}

/** Whether the bearer still has all that was promised. */
export function hasGoods(bearer: Entity, { items, gold }: Goods): boolean {
  if (bearer.gold < gold) return false;
  const left = bearer.items.map((item) => ({ item, count: countOf(item) }));
  return items.every((wanted) => {
    const stack = left.find(({ item, count }) => count >= countOf(wanted) && isIt(item, wanted));
    if (stack) stack.count -= countOf(wanted);
    return stack !== undefined;
  });
}

/** What a settled deal does to one side. A save that is older than the deal may lack some of what was given away. */
export function settleDeal(bearer: Entity, { gives, gets }: Omit<Deal, 'id'>): void {
  for (const wanted of gives.items) {
    let owed = countOf(wanted);
    for (const own of [...bearer.items]) {
      if (owed === 0) break;
      if (!isIt(own, wanted)) continue;
      const count = Math.min(owed, countOf(own));
      if (typeof own.equipSlot === 'number') unequipItem(bearer, own);
      takeFromList(bearer.items, own, count);
      owed -= count;
    }
  }
  bearer.gold = Math.max(0, bearer.gold - gives.gold) + gets.gold;
  for (const item of gets.items) addItemToList(bearer.items, readItemRecord(item) ?? { ...item });
}
