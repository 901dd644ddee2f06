/**
 * Materials for crafting. They are in the Materials Bag, in the Stores that every town shares, or loose in
 * the pack. What the player gathered counts as `own` in the bag and the Stores; from the pack it counts as
 * `loose`.
 */

import * as v from 'valibot';
import materialsSource from '../../../data/tables/workMaterials.csv?raw';
import { numbered } from '../../core/saveSection';
import { book, count, type Value } from '../../core/schema';
import { readTable, whole } from '../../core/table';
import type { Entity } from '../entity';
import { planCarryTransfer } from '../items/carry';
import { type ItemRecord, mayPartWith } from '../items/item';
import { makeItem } from '../items/makeItem';
import { addItemToList, countOf, takeFromList } from '../items/stacks';
import { templateNamed, templateOf } from '../items/templates';

const ROWS = readTable('workMaterials', materialsSource, {
  tier: whole,
  things: (cell) => cell.split(';').map((name) => templateNamed(name.trim()).index),
});

export interface Material {
  readonly index: number;
  readonly name: string;
  readonly tier: number;
  /** Silver for one. */
  readonly worth: number;
}

/** Minimum value per tier. */
const MIN_WORTH = 3;

export const MATERIALS_OF_WORK: ReadonlyMap<number, Material> = new Map(
  ROWS.flatMap(({ tier, things }) =>
    things.map((index) => {
      const { name, value } = templateOf(index)!;
      return [index, { index, name, tier, worth: Math.max(MIN_WORTH * tier, value) }] as const;
    }),
  ),
);

/** Number of a material by its origin. */
export interface Kept {
  /** Gathered, or made at a station. */
  own: number;
  /** How many of `own` are undamaged. */
  fine: number;
  bought: number;
  /** From the pack. */
  loose: number;
}
export type Shelf = Map<number, Kept>;

export const allOf = ({ own, bought, loose }: Kept): number => own + bought + loose;
export const heldOn = (shelf: Shelf, index: number): number => {
  const kept = shelf.get(index);
  return kept ? allOf(kept) : 0;
};
export const piecesOn = (shelf: Shelf): number =>
  [...shelf.values()].reduce((sum, kept) => sum + allOf(kept), 0);

export function put(shelf: Shelf, index: number, more: Partial<Kept>): void {
  const kept = shelf.get(index) ?? { own: 0, fine: 0, bought: 0, loose: 0 };
  for (const from of ['own', 'fine', 'bought', 'loose'] as const) kept[from] += more[from] ?? 0;
  shelf.set(index, kept);
}

/** Takes up to `count`, the least valuable origin first. Returns what was taken. */
export function draw(shelf: Shelf, index: number, count: number, ownOnly = false): Kept {
  const kept = shelf.get(index);
  const taken: Kept = { own: 0, fine: 0, bought: 0, loose: 0 };
  if (!kept) return taken;
  let left = count;
  for (const from of ownOnly ? (['own'] as const) : (['loose', 'bought', 'own'] as const)) {
    const some = Math.min(left, kept[from]);
    kept[from] -= some;
    taken[from] = some;
    left -= some;
  }
  taken.fine = Math.min(kept.fine, taken.own);
  kept.fine -= taken.fine;
  if (allOf(kept) === 0) shelf.delete(index);
  return taken;
}

/** Total number of pieces in the Materials Bag. */
export const BAG_CAPACITY = 60;
/** Maximum of each material in the Stores. */
export const STORES_CAPACITY = 5000;

export interface Goods {
  readonly bag: Shelf;
  readonly stores: Shelf;
  /** Gathered pieces that went into the pack. Some may have been sold or used since. */
  readonly overflow: Map<number, number>;
  /** The player's silver from trading materials. */
  silver: number;
}

/** Silver and gold together: both are accepted for materials. */
export const purseOf = ({ silver }: Goods, { gold }: Entity): number => silver + gold;

/** Pays with silver first; false if both together are too little. */
export function payInSilver(goods: Goods, who: Entity, cost: number): boolean {
  if (purseOf(goods, who) < cost) return false;
  const silver = Math.min(goods.silver, cost);
  goods.silver -= silver;
  who.gold -= cost - silver;
  return true;
}

/** Turns all silver into as much gold. Returns the amount. */
export function changeSilver(purse: Pick<Goods, 'silver'>, who: Entity): number {
  const { silver } = purse;
  who.gold += silver;
  purse.silver = 0;
  return silver;
}

export const noGoods = (): Goods => ({
  bag: new Map(),
  stores: new Map(),
  overflow: new Map(),
  silver: 0,
});

/** Whether bag and Stores take a material. Gems stay in the pack, from which they are set into magic items. */
const isKept = (index: number): boolean =>
  MATERIALS_OF_WORK.has(index) && templateOf(index)?.group !== 'Gems';

/** Puts gathered material into the bag, and the rest into the pack. */
export function stow(goods: Goods, pack: ItemRecord[], index: number, count: number, fine = 0): void {
  const { bag } = goods;
  const room = isKept(index) ? Math.max(0, BAG_CAPACITY - piecesOn(bag)) : 0;
  const own = Math.min(room, count);
  if (own > 0) put(bag, index, { own, fine: Math.min(fine, own) });
  const rest = count - own;
  if (rest > 0) putInPack(goods, pack, index, rest, MATERIALS_OF_WORK.has(index) ? rest : 0);
}

/** Puts material into the pack, and remembers how many were gathered. */
function putInPack(goods: Goods, pack: ItemRecord[], index: number, count: number, own: number): void {
  if (own > 0) goods.overflow.set(index, gatheredInPack(goods, pack, index) + own);
  addItemToList(pack, makeItem(index, count));
}

/** Sends gathered material directly to the Stores, and the rest into bag and pack. */
export function sendToStores(goods: Goods, pack: ItemRecord[], index: number, count: number, fine = 0): void {
  const room = isKept(index) ? Math.max(0, STORES_CAPACITY - heldOn(goods.stores, index)) : 0;
  const own = Math.min(room, count);
  if (own > 0) put(goods.stores, index, { own, fine: Math.min(fine, own) });
  if (count > own) stow(goods, pack, index, count - own);
}

const plain = (item: ItemRecord, index: number) =>
  item.templateIndex === index && mayPartWith(item) && typeof item.equipSlot !== 'number';

export const inPack = (pack: readonly ItemRecord[], index: number): number =>
  pack.reduce((sum, item) => (plain(item, index) ? sum + countOf(item) : sum), 0);

/** Number of a material in the pack that was gathered. */
export const gatheredInPack = (
  { overflow }: Pick<Goods, 'overflow'>,
  pack: readonly ItemRecord[],
  index: number,
): number => Math.min(overflow.get(index) ?? 0, inPack(pack, index));

/** Takes up to `count` from the pack. Returns how many. */
function takeFromPack(pack: ItemRecord[], index: number, count: number): number {
  let left = count;
  for (const item of pack.filter((candidate) => plain(candidate, index))) {
    const some = Math.min(left, countOf(item));
    takeFromList(pack, item, some);
    left -= some;
  }
  return count - left;
}

/** Takes up to `count` gathered pieces from the pack. Returns how many. */
export function takeOverflow(goods: Goods, pack: ItemRecord[], index: number, count: number): number {
  const gathered = gatheredInPack(goods, pack, index);
  const taken = takeFromPack(pack, index, Math.min(count, gathered));
  goods.overflow.set(index, gathered - taken);
  return taken;
}

/** Where the materials for a work can come from. The Stores are only available near a town. */
export interface AtHand {
  readonly goods: Goods;
  readonly pack: ItemRecord[];
  readonly nearStores: boolean;
}

export const reachable = ({ goods, pack, nearStores }: AtHand, index: number): number =>
  inPack(pack, index) + heldOn(goods.bag, index) + (nearStores ? heldOn(goods.stores, index) : 0);

/** Uses materials. The caller has checked that there are enough. Returns where they came from. */
export function use({ goods, pack, nearStores }: AtHand, index: number, count: number): Kept {
  let left = count;
  const used: Kept = { own: 0, fine: 0, bought: 0, loose: 0 };
  for (const shelf of nearStores ? [goods.stores, goods.bag] : [goods.bag]) {
    const taken = draw(shelf, index, left);
    for (const from of ['own', 'fine', 'bought', 'loose'] as const) used[from] += taken[from];
    left -= allOf(taken);
  }
  used.loose += takeFromPack(pack, index, left);
  return used;
}

/** Moves everything possible from bag and pack to the Stores. Returns the number of pieces. */
export function storeAll({ bag, stores, overflow }: Goods, pack: ItemRecord[]): number {
  let moved = 0;
  const room = (index: number) => Math.max(0, STORES_CAPACITY - heldOn(stores, index));
  for (const index of [...bag.keys()]) {
    const taken = draw(bag, index, room(index));
    put(stores, index, taken);
    moved += allOf(taken);
  }
  for (const item of [...pack]) {
    if (!isStored(item)) continue;
    const { templateIndex: index } = item;
    const taken = takeFromList(pack, item, Math.min(countOf(item), room(index)));
    if (!taken) continue;
    const gathered = overflow.get(index) ?? 0;
    const own = Math.min(gathered, countOf(taken));
    overflow.set(index, gathered - own);
    put(stores, index, { own, loose: countOf(taken) - own });
    moved += countOf(taken);
  }
  return moved;
}

/** Whether the Stores accept an item from the pack: not food and gems. */
function isStored(item: ItemRecord): boolean {
  const { templateIndex } = item;
  return isKept(templateIndex) && plain(item, templateIndex) && item.foodStage === undefined;
}

// --- Saves

const PIECES = v.optional(count(STORES_CAPACITY), 0);
const isMaterial = (index: string) => MATERIALS_OF_WORK.has(Number(index));
/** By template index. */
export const SAVED_SHELF = book(
  v.object({ own: PIECES, fine: PIECES, bought: PIECES, loose: PIECES }),
  MATERIALS_OF_WORK.size,
  isMaterial,
);
export const SAVED_GOODS = {
  bag: SAVED_SHELF,
  stores: SAVED_SHELF,
  overflow: book(count(1e6), MATERIALS_OF_WORK.size, isMaterial),
  silver: v.optional(count(1e9), 0),
};

export const shelfOf = (saved: Value<typeof SAVED_SHELF>): Shelf => new Map(numbered(saved));

export const goodsOf = ({
  bag,
  stores,
  overflow,
  silver,
}: Value<v.ObjectSchema<typeof SAVED_GOODS, undefined>>): Goods => ({
  bag: shelfOf(bag),
  stores: shelfOf(stores),
  overflow: new Map(numbered(overflow)),
  silver,
});

export const writeShelf = (shelf: Shelf): Value<typeof SAVED_SHELF> => Object.fromEntries(shelf);

export const writeGoods = ({ bag, stores, overflow, silver }: Goods) => ({
  bag: writeShelf(bag),
  stores: writeShelf(stores),
  overflow: Object.fromEntries(overflow),
  silver,
});

// --- Back to bag and pack

export interface Taken {
  readonly bag: number;
  readonly pack: number;
  /** Number of pieces put into the pack beyond the carrying limit. */
  readonly over: number;
}

/**
 * Moves material from the Stores to the bag while it has room, and the rest to the pack. Without a bag (`carrying`),
 * everything goes to the pack as ordinary items, which do not count as gathered.
 */
export function takeFromStores(
  goods: Goods,
  who: Entity,
  index: number,
  wished: number,
  carrying = true,
): Taken {
  const { bag, stores } = goods;
  const count = Math.min(wished, heldOn(stores, index));
  const room = carrying && isKept(index) ? Math.max(0, BAG_CAPACITY - piecesOn(bag)) : 0;
  const intoBag = Math.min(count, room);
  if (intoBag > 0) put(bag, index, draw(stores, index, intoBag));
  const rest = count - intoBag;
  if (rest === 0) return { bag: intoBag, pack: 0, over: 0 };
  const { own } = draw(stores, index, rest);
  const pack = Math.min(rest, planCarryTransfer(who, makeItem(index, rest), rest).amount);
  putInPack(goods, who.items, index, rest, carrying ? own : 0);
  return { bag: intoBag, pack, over: rest - pack };
}

/** Moves a material from the bag to the pack, where it can be sold or given away. */
export function unpack(goods: Goods, pack: ItemRecord[], index: number): number {
  const taken = draw(goods.bag, index, heldOn(goods.bag, index));
  const count = allOf(taken);
  if (count > 0) putInPack(goods, pack, index, count, taken.own);
  return count;
}
