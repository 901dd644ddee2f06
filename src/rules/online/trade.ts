/** Goods that players exchange. */

import * as v from 'valibot';
import { intUpTo, isRecord, recordOf } from '../../core/loose';
import { count, readBy, readStrict, text } from '../../core/schema';
import { isPlayable } from '../cards/nimbrel/cardSet';
import type { Entity } from '../entity';
import type { ItemRecord } from '../items/item';
import { fieldsThat } from '../items/itemFields';
import { receive, takeOut } from '../items/pack';
import { readItemRecord } from '../items/readItem';
import { alike, countOf, sameKind } from '../items/stacks';

export interface Goods {
  /** As `readItemRecord` returns them, so that both sides and the service have equal records. */
  readonly items: readonly ItemRecord[];
  readonly gold: number;
  readonly silver: number;
  /** A card of Nimbrel Hand that was lost in a game. Only deals of the service have one: players cannot trade cards. */
  readonly card?: string;
}

/** Where a character's silver is: the goods of its work record. */
export interface Purse {
  silver: number;
}

const MAX_MONEY = 1_000_000_000;

const REASONS = [
  ...(['came', 'sold', 'waits', 'filled', 'won', 'outbid', 'unsold'] as const),
  /** The winner of a duel has claimed the item, has collected it, or has not. */
  ...(['claimed', 'taken', 'back'] as const),
] as const;

/** Why goods come or go that the player did not ask for just now. */
const NOTE = v.object({
  why: v.picklist(REASONS),
  /** The item that was sold, or bid for. */
  item: v.exactOptional(readBy(readItemRecord)),
  /** Gold that waits at the market of a region. */
  gold: v.exactOptional(count(MAX_MONEY)),
  region: v.exactOptional(text(40)),
  /** The winner's name, and the minutes for which the item is held. */
  who: v.exactOptional(text(60)),
  minutes: v.exactOptional(count(1000)),
});
export type DealNote = Readonly<v.InferOutput<typeof NOTE>>;

/** An exchange that was carried out. The character's save may not contain it yet. */
export interface Deal {
  readonly id: string;
  readonly gives: Goods;
  readonly gets: Goods;
  readonly note?: DealNote;
}

export const NO_GOODS: Goods = Object.freeze({ items: Object.freeze([]), gold: 0, silver: 0 });
export const MAX_GOODS = 20;

/** Reads goods from another player; null if any part is not valid. */
export function readGoods(value: unknown): Goods | null {
  if (!isRecord(value) || !Array.isArray(value['items']) || value['items'].length > MAX_GOODS) return null;
  const items = value['items'].flatMap((item) => readItemRecord(item) ?? []);
  const gold = intUpTo(value['gold'], MAX_MONEY);
  const silver = intUpTo(value['silver'] ?? 0, MAX_MONEY);
  const isValid = gold !== null && silver !== null && items.length === value['items'].length;
  return isValid ? { items, gold, silver } : null;
}

function readDealGoods(value: unknown): Goods | null {
  const goods = readGoods(value);
  const { card } = recordOf(value);
  return goods && typeof card === 'string' && isPlayable(card) ? { ...goods, card } : goods;
}

export function readDeals(value: unknown): readonly Deal[] {
  if (!Array.isArray(value)) return [];
  return value.flatMap((deal: unknown) => {
    const gives = isRecord(deal) ? readDealGoods(deal['gives']) : null;
    const gets = isRecord(deal) ? readDealGoods(deal['gets']) : null;
    if (!isRecord(deal) || typeof deal['id'] !== 'string' || !gives || !gets) return [];
    const note = readStrict(NOTE, deal['note']);
    return [{ id: deal['id'], gives, gets, ...(note ? { note } : {}) }];
  });
}

/** Compares an owned item with a record. The owned one may be worn, and have fields that others do not see. */
function isIt(own: ItemRecord, wanted: ItemRecord): boolean {
  const plain = readItemRecord(own);
  return plain !== null && sameKind(plain, wanted);
}

/** Whether the character still has all of the goods. */
export function hasGoods(bearer: Entity, purse: Readonly<Purse>, { items, gold, silver }: Goods): boolean {
  if (bearer.gold < gold || purse.silver < silver) return false;
  const left = bearer.items.map((item) => ({ item, count: countOf(item) }));
  return items.every((wanted) => {
    const stack = left.find(({ item, count }) => count >= countOf(wanted) && isIt(item, wanted));
    if (stack) stack.count -= countOf(wanted);
    return stack !== undefined;
  });
}

export function receiveItems(bearer: Entity, items: readonly ItemRecord[]): void {
  for (const item of items) receive(bearer, readItemRecord(item) ?? { ...item });
}

/** Removes up to `owed` pieces of an item from a list, worn ones last. */
function removeFrom(
  bearer: Entity,
  list: ItemRecord[],
  wanted: ItemRecord,
  owed: number,
  matches: typeof isIt,
): readonly ItemRecord[] {
  const isWorn = ({ equipSlot }: ItemRecord) => typeof equipSlot === 'number';
  const removed: ItemRecord[] = [];
  let left = owed;
  for (const own of [...list].sort((one, other) => Number(isWorn(one)) - Number(isWorn(other)))) {
    if (left === 0) break;
    if (!matches(own, wanted)) continue;
    const count = Math.min(left, countOf(own));
    removed.push(takeOut(bearer, own, count, list)!);
    left -= count;
  }
  return removed;
}

/** Returns what was removed. Some may be missing: the character's save may be older than the deal. */
export const removeItems = (bearer: Entity, items: readonly ItemRecord[]): readonly ItemRecord[] =>
  items.flatMap((wanted) => removeFrom(bearer, bearer.items, wanted, countOf(wanted), isIt));

const STATE_FIELDS = fieldsThat('state');
const lasting = (item: ItemRecord) =>
  Object.fromEntries(
    Object.entries(item).filter(([field]) => !STATE_FIELDS.includes(field as keyof ItemRecord)),
  );

/** The same, but the owned item may have been used since. */
function wasIt(own: ItemRecord, wanted: ItemRecord): boolean {
  const plain = readItemRecord(own);
  return plain !== null && alike(lasting(plain), lasting(wanted));
}

/**
 * Removes what a deal has given away. The player may have fought with it since or put it away, because the winner of a
 * duel has some minutes to choose. `elsewhere` are the player's chests, and what lies on the ground.
 */
export function handOver(
  bearer: Entity,
  items: readonly ItemRecord[],
  elsewhere: readonly ItemRecord[][] = [],
): void {
  const { items: pack, wagonItems = [], atSmiths = [] } = bearer;
  for (const wanted of items) {
    let owed = countOf(wanted);
    for (const matches of [isIt, wasIt])
      for (const list of [pack, wagonItems, atSmiths, ...elsewhere])
        for (const item of removeFrom(bearer, list, wanted, owed, matches)) owed -= countOf(item);
  }
}

/**
 * Applies deals to a character. All that comes in is first: the character may have given away what only an earlier
 * deal of these has brought, and it would be missing.
 */
export function settleDeals(
  bearer: Entity,
  purse: Purse,
  deals: readonly Omit<Deal, 'id'>[],
  elsewhere: readonly ItemRecord[][] = [],
): void {
  for (const { gets } of deals) {
    receiveItems(bearer, gets.items);
    bearer.gold += gets.gold;
    purse.silver += gets.silver;
  }
  for (const { gives } of deals) {
    handOver(bearer, gives.items, elsewhere);
    bearer.gold = Math.max(0, bearer.gold - gives.gold);
    purse.silver = Math.max(0, purse.silver - gives.silver);
  }
}
