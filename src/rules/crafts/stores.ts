/**
 * Where materials lie: in the Materials Bag that one carries, in the Stores that every town keeps for one, and loose in
 * the pack. What one gathered counts as one's own wherever it lies; what came out of a pack does not any more.
 */

import * as v from 'valibot';
import materialsSource from '../../../data/tables/workMaterials.csv?raw';
import { numbered } from '../../core/saveSection';
import { book, count, type Value } from '../../core/schema';
import { readTable, whole } from '../../core/table';
import type { Entity } from '../entity';
import { planCarryTransfer } from '../items/carry';
import type { ItemRecord } from '../items/item';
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
  /** Silver for each. */
  readonly worth: number;
}

/** Silver that a piece of gold is worth among those who trade in materials. */
export const SILVER_FOR_GOLD = 0.6;
/** What anything is worth for the way to it, by its tier. */
const LEAST_WORTH = 3;

export const MATERIALS_OF_WORK: ReadonlyMap<number, Material> = new Map(
  ROWS.flatMap(({ tier, things }) =>
    things.map((index) => {
      const { name, value } = templateOf(index)!;
      return [
        index,
        { index, name, tier, worth: Math.max(LEAST_WORTH * tier, Math.round(value * SILVER_FOR_GOLD)) },
      ] as const;
    }),
  ),
);

/** How many lie there, by where they came from. */
export interface Kept {
  /** Gathered, or made at a station. */
  own: number;
  /** Of those, how many were picked without a bruise. */
  fine: number;
  bought: number;
  /** Out of the pack. */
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

/** Takes up to so many; what is worth least to others goes first. Answers what was taken. */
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

/** Pieces that the Materials Bag has room for. */
export const BAG_HOLDS = 60;
/** Of each material. */
export const STORES_HOLD = 5000;

export interface Goods {
  readonly bag: Shelf;
  readonly stores: Shelf;
  /** Struck to the player's account with those who trade in materials. */
  silver: number;
}

/** What somebody can pay among those who trade in materials: they change gold as well. */
export const purseOf = ({ silver }: Goods, { gold }: Entity): number => silver + gold;

/** Silver first; false when both together are too little. */
export function payInSilver(goods: Goods, who: Entity, cost: number): boolean {
  if (purseOf(goods, who) < cost) return false;
  const silver = Math.min(goods.silver, cost);
  goods.silver -= silver;
  who.gold -= cost - silver;
  return true;
}

export const noGoods = (): Goods => ({ bag: new Map(), stores: new Map(), silver: 0 });

/** What was gathered goes into the bag, and what finds no room there into the pack. */
export function stow({ bag }: Goods, pack: ItemRecord[], index: number, count: number, fine = 0): void {
  const room = MATERIALS_OF_WORK.has(index) ? Math.max(0, BAG_HOLDS - piecesOn(bag)) : 0;
  const own = Math.min(room, count);
  if (own > 0) put(bag, index, { own, fine: Math.min(fine, own) });
  if (count > own) addItemToList(pack, makeItem(index, count - own));
}

/** The same for whoever carries nothing: the Stores have it at once, as far as they have room. */
export function sendToStores(goods: Goods, pack: ItemRecord[], index: number, count: number, fine = 0): void {
  const room = MATERIALS_OF_WORK.has(index) ? Math.max(0, STORES_HOLD - heldOn(goods.stores, index)) : 0;
  const own = Math.min(room, count);
  if (own > 0) put(goods.stores, index, { own, fine: Math.min(fine, own) });
  if (count > own) stow(goods, pack, index, count - own);
}

const plain = (item: ItemRecord, index: number) =>
  item.templateIndex === index && !item.questItem && !item.lent && typeof item.equipSlot !== 'number';

export const inPack = (pack: readonly ItemRecord[], index: number): number =>
  pack.reduce((sum, item) => (plain(item, index) ? sum + countOf(item) : sum), 0);

/** Where somebody at work can reach: the Stores only where a town keeps them. */
export interface AtHand {
  readonly goods: Goods;
  readonly pack: ItemRecord[];
  readonly nearStores: boolean;
}

export const reachable = ({ goods, pack, nearStores }: AtHand, index: number): number =>
  inPack(pack, index) + heldOn(goods.bag, index) + (nearStores ? heldOn(goods.stores, index) : 0);

/** Uses some up; the caller has looked whether there are as many. Answers where they came from. */
export function use({ goods, pack, nearStores }: AtHand, index: number, count: number): Kept {
  let left = count;
  const used: Kept = { own: 0, fine: 0, bought: 0, loose: 0 };
  for (const shelf of nearStores ? [goods.stores, goods.bag] : [goods.bag]) {
    const taken = draw(shelf, index, left);
    for (const from of ['own', 'fine', 'bought', 'loose'] as const) used[from] += taken[from];
    left -= allOf(taken);
  }
  for (const item of pack.filter((candidate) => plain(candidate, index))) {
    if (left <= 0) break;
    const some = Math.min(left, countOf(item));
    takeFromList(pack, item, some);
    used.loose += some;
    left -= some;
  }
  return used;
}

/** Everything that the Stores take, out of the bag and the pack; answers how many pieces that were. */
export function storeAll({ bag, stores }: Goods, pack: ItemRecord[]): number {
  let moved = 0;
  const room = (index: number) => Math.max(0, STORES_HOLD - heldOn(stores, index));
  for (const index of [...bag.keys()]) {
    const taken = draw(bag, index, room(index));
    put(stores, index, taken);
    moved += allOf(taken);
  }
  for (const item of [...pack]) {
    if (!isStored(item)) continue;
    const taken = takeFromList(pack, item, Math.min(countOf(item), room(item.templateIndex)));
    if (!taken) continue;
    put(stores, item.templateIndex, { loose: countOf(taken) });
    moved += countOf(taken);
  }
  return moved;
}

/** Whether the Stores would take a thing of the pack: food and gems stay with whoever carries them. */
function isStored(item: ItemRecord): boolean {
  const { templateIndex, group } = item;
  return (
    MATERIALS_OF_WORK.has(templateIndex) &&
    group !== 'Gems' &&
    plain(item, templateIndex) &&
    item.foodStage === undefined
  );
}

// --- Saves

const PIECES = v.optional(count(STORES_HOLD), 0);
/** By the number of the material. */
export const SAVED_SHELF = book(
  v.object({ own: PIECES, fine: PIECES, bought: PIECES, loose: PIECES }),
  MATERIALS_OF_WORK.size,
  (index) => MATERIALS_OF_WORK.has(Number(index)),
);
export const SAVED_GOODS = {
  bag: SAVED_SHELF,
  stores: SAVED_SHELF,
  silver: v.optional(count(1e9), 0),
};

export const shelfOf = (saved: Value<typeof SAVED_SHELF>): Shelf => new Map(numbered(saved));

export const goodsOf = ({
  bag,
  stores,
  silver,
}: Value<v.ObjectSchema<typeof SAVED_GOODS, undefined>>): Goods => ({
  bag: shelfOf(bag),
  stores: shelfOf(stores),
  silver,
});

export const writeShelf = (shelf: Shelf): Value<typeof SAVED_SHELF> => Object.fromEntries(shelf);

export const writeGoods = ({ bag, stores, silver }: Goods) => ({
  bag: writeShelf(bag),
  stores: writeShelf(stores),
  silver,
});

// --- Back into the player's hands

export interface Taken {
  readonly bag: number;
  readonly pack: number;
  /** As well into the pack, beyond what one can carry. */
  readonly over: number;
}

/**
 * Out of the Stores: into the bag while it has room, then into the pack, where it is a thing like any other. Whoever
 * carries no bag has all of it in the pack.
 */
export function takeFromStores(
  { bag, stores }: Goods,
  who: Entity,
  index: number,
  wished: number,
  carrying = true,
): Taken {
  const count = Math.min(wished, heldOn(stores, index));
  const intoBag = carrying ? Math.min(count, Math.max(0, BAG_HOLDS - piecesOn(bag))) : 0;
  if (intoBag > 0) put(bag, index, draw(stores, index, intoBag));
  const rest = count - intoBag;
  if (rest === 0) return { bag: intoBag, pack: 0, over: 0 };
  draw(stores, index, rest);
  const item = makeItem(index, rest);
  const pack = Math.min(rest, planCarryTransfer(who, item, rest).amount);
  addItemToList(who.items, item);
  return { bag: intoBag, pack, over: rest - pack };
}

/** Out of the bag, to be sold or given away. */
export function unpack({ bag }: Goods, pack: ItemRecord[], index: number): number {
  const count = allOf(draw(bag, index, heldOn(bag, index)));
  if (count > 0) addItemToList(pack, makeItem(index, count));
  return count;
}
