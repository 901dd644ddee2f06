/**
 * What the service believes that a character owns, read from its saves.
 * Losses are believed at once, gains only up to a credit that grows with time played. The player keeps the
 * rest in the game, but can neither spend nor sell it to others.
 */

import { isRecord, numberOf, recordOf, recordsOf, textOf, type UnknownRecord } from '../../src/core/loose';
import type { ItemRecord } from '../../src/rules/items/item';
import { fieldsThat } from '../../src/rules/items/itemFields';
import { DROPPED, STORED } from '../../src/rules/items/pack';
import { readItemRecord } from '../../src/rules/items/readItem';
import { countOf } from '../../src/rules/items/stacks';
import type { Deal } from '../../src/rules/online/trade';
import { worthOf } from '../../src/rules/online/worth';

/** Credit in gold. A new character's covers what it starts with, which any player may give away. */
const [FIRST_CREDIT, MAX_CREDIT] = [1200, 250_000];
/** Anybody can become a guest, any number of times. */
const CREDIT_PER_MINUTE = { guest: 500, member: 5000 } as const;

/** Kinds of items that can be traded. Each request that changes goods reads all of them. */
const MAX_KINDS = 3000;

export interface Owned {
  readonly gold: number;
  /** What crafts, sales and prizes have earned. */
  readonly silver: number;
  /** One record for each kind of item, with its count. */
  readonly goods: readonly ItemRecord[];
}

export interface Believed extends Owned {
  readonly credit: number;
  /** What a copied character has brought in. It stays with the character; null for all others. */
  readonly bound: Owned | null;
}

export const newCredit = (): number => FIRST_CREDIT;

/** Credit for time between two saves. */
export const earnedCredit = (minutes: number, isGuest: boolean): number =>
  minutes * CREDIT_PER_MINUTE[isGuest ? 'guest' : 'member'];

/** Fields that change with use and do not make it a different item. */
const STATE_FIELDS = fieldsThat('state');

function kindOf(item: ItemRecord): string {
  const lasting = Object.entries(item).filter(([field]) => !STATE_FIELDS.includes(field as keyof ItemRecord));
  return JSON.stringify(lasting.sort(([one], [other]) => (one < other ? -1 : 1)));
}

/** Items by kind, with counts. The first record of each kind stands for all. */
class Store {
  readonly #kinds = new Map<string, { readonly item: ItemRecord; count: number }>();

  constructor(items: readonly ItemRecord[] = []) {
    for (const item of items) this.add(item, countOf(item));
  }

  get size(): number {
    return this.#kinds.size;
  }

  add(item: ItemRecord, count: number): void {
    const kind = kindOf(item);
    const known = this.#kinds.get(kind);
    if (known) known.count += count;
    else if (count > 0) this.#kinds.set(kind, { item, count });
  }

  count(item: ItemRecord): number {
    return this.#kinds.get(kindOf(item))?.count ?? 0;
  }

  /** Returns false, and takes nothing, if there are fewer. */
  take(item: ItemRecord, count: number): boolean {
    const kind = kindOf(item);
    const known = this.#kinds.get(kind);
    if (!known || known.count < count) return false;
    known.count -= count;
    if (known.count === 0) this.#kinds.delete(kind);
    return true;
  }

  list(): readonly ItemRecord[] {
    return [...this.#kinds.values()].map(({ item, count }) => {
      const { stackCount: _count, ...one } = item;
      return count === 1 ? one : { ...one, stackCount: count };
    });
  }
}

/** One record for each kind, with its count. Limited, as each kind costs time; far more than the service ever believes. */
export const kindsIn = (items: readonly ItemRecord[]): readonly ItemRecord[] =>
  new Store(items).list().slice(0, 2 * MAX_KINDS);

const itemsOf = (list: unknown): readonly ItemRecord[] =>
  recordsOf(list).flatMap((item) => readItemRecord(item) ?? []);

const wholeSum = (amounts: readonly unknown[]): number =>
  Math.min(
    Number.MAX_SAFE_INTEGER,
    amounts.reduce<number>((sum, amount) => sum + Math.max(0, Math.floor(numberOf(amount))), 0),
  );

/** What is in saves that were read before, by the summaries that the handlers get. */
const read = new WeakMap<UnknownRecord, Owned>();

export function noteOwned(summary: UnknownRecord, owned: Owned): void {
  read.set(summary, owned);
}

/** Pieces that stand in a house, in its yard or on a deck, and what is inside them. */
const itemsInHouse = (house: unknown): readonly ItemRecord[] =>
  recordsOf(recordOf(house)['pieces']).flatMap(({ item, holds }) => [...itemsOf([item]), ...itemsOf(holds)]);

/**
 * Everything that a character owns in a save: carried, in the wagon, at smiths, in houses, on boats, on the ground, in
 * chests of dungeons and in the bank, or taken away for a sentence in the arena. What is left out here counts as lost,
 * and later as a new gain.
 */
export function ownedInSave(save: UnknownRecord): Owned {
  const known = read.get(save);
  if (known) return known;
  const sections = recordOf(save['sections']);
  const character = recordOf(sections['character']);
  const holdings = recordOf(sections['holdings']);
  const banked = recordsOf(holdings['accounts']).map(({ accountGold }) => accountGold);
  const chests = isRecord(holdings['chests']) ? Object.values(holdings['chests']) : [];
  const boats = recordsOf(recordOf(sections['boats'])['boats']);
  const houses = Object.values(recordOf(recordOf(sections['furnishing'])['houses']));
  const piles = Object.values(recordOf(sections['foes'])).flatMap((scene) =>
    recordsOf(recordOf(scene)['piles']),
  );
  const { held } = recordOf(recordOf(sections['arena'])['term']);
  const things = [
    ...[character['items'], character['wagonItems'], character['atSmiths'], held, ...chests].flatMap(itemsOf),
    ...boats.flatMap(({ chest }) => itemsOf(chest)),
    ...piles.flatMap(({ owner, items }) => ([DROPPED, STORED].includes(textOf(owner)) ? itemsOf(items) : [])),
    ...[...houses, ...boats.map(({ deck }) => deck)].flatMap(itemsInHouse),
  ];
  const { silver } = recordOf(recordOf(sections['work'])['goods']);
  const isCoin = ({ group }: ItemRecord) => group === 'Currency';
  const coins = things.filter(isCoin).map(countOf);
  return {
    gold: wholeSum([character['gold'], ...banked, ...coins]),
    silver: wholeSum([silver]),
    goods: things.filter((thing) => !isCoin(thing)),
  };
}

/** The goods after a deal; null if the goods to give are missing. */
export function afterDeal(owned: Owned, { gives, gets }: Pick<Deal, 'gives' | 'gets'>): Owned | null {
  const store = new Store(owned.goods);
  if (owned.gold < gives.gold || owned.silver < gives.silver) return null;
  if (!gives.items.every((item) => store.take(item, countOf(item)))) return null;
  for (const item of gets.items) store.add(item, countOf(item));
  return {
    gold: owned.gold - gives.gold + gets.gold,
    silver: owned.silver - gives.silver + gets.silver,
    goods: store.list(),
  };
}

/** The part of `bound` that the character still has. What it uses up or sells is taken from the rest first. */
function stillBound(bound: Owned, told: Owned): Owned {
  const has = new Store(told.goods);
  const goods = bound.goods.flatMap((item) => {
    const { stackCount: _count, ...one } = item;
    const stackCount = Math.min(countOf(item), has.count(item));
    return stackCount > 0 ? { ...one, stackCount } : [];
  });
  return { gold: Math.min(bound.gold, told.gold), silver: Math.min(bound.silver, told.silver), goods };
}

/** What the service believes after a save. `unsaved` are deals that the save does not contain yet. */
export function afterSave(
  believed: Believed,
  save: UnknownRecord,
  unsaved: readonly Pick<Deal, 'gives' | 'gets'>[],
  earnedSince: number,
): Believed {
  let credit = Math.min(MAX_CREDIT, believed.credit + earnedSince);
  const told = ownedInSave(save);
  const has = new Store(told.goods);
  const bound = believed.bound && stillBound(believed.bound, told);
  for (const item of bound?.goods ?? []) has.take(item, countOf(item));
  // As in the game, all that comes in is first: one deal may have given away what another has brought.
  for (const { gets } of unsaved) {
    for (const item of gets.items) has.add(item, countOf(item));
  }
  for (const { gives } of unsaved) {
    for (const item of gives.items) has.take(item, Math.min(countOf(item), has.count(item)));
  }
  // A piece of silver is worth a piece of gold. Money uses half of the credit at most: a rich newcomer could not even
  // give away a torch for hours.
  const money = (kind: 'gold' | 'silver'): number => {
    let sum = told[kind] - (bound?.[kind] ?? 0);
    for (const { gets } of unsaved) sum += gets[kind];
    for (const { gives } of unsaved) sum = Math.max(0, sum - gives[kind]);
    const earned = Math.min(Math.max(0, sum - believed[kind]), Math.floor(credit / 2));
    credit -= earned;
    return Math.min(sum, believed[kind] + earned);
  };
  const [gold, silver] = [money('gold'), money('silver')];
  const before = new Store(believed.goods);
  const after = new Store();
  // Cheapest first: one expensive item could use up the whole credit.
  const things = has.list().map((item) => ({ item, worth: worthOf(item) }));
  for (const { item, worth } of things.sort((one, other) => one.worth - other.worth)) {
    const count = countOf(item);
    const known = Math.min(count, before.count(item));
    if (known === 0 && after.size >= MAX_KINDS) continue;
    const found = Math.min(count - known, Math.floor(credit / worth));
    if (found > 0) credit -= found * worth;
    after.add(item, known + found);
  }
  return { gold, silver, goods: after.list(), credit, bound };
}
