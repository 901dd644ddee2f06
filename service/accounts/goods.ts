/**
 * What a character owns as far as the service believes it. A save tells what the player has found, earned and spent:
 * losses are believed at once, gains as long as their worth is what somebody can come by in that time. What is beyond
 * stays the player's own in the game, but buys nothing and is sold to nobody.
 */

import { isRecord, numberOf, recordOf, recordsOf, type UnknownRecord } from '../../src/core/loose';
import type { ItemRecord } from '../../src/rules/items/item';
import { fieldsThat } from '../../src/rules/items/itemFields';
import { readItemRecord } from '../../src/rules/items/readItem';
import { countOf } from '../../src/rules/items/stacks';
import type { Deal } from '../../src/rules/online/trade';

/** Gold's worth that a character may come by: so much at once, and so much more with each minute. */
const MOST_CREDIT = 250_000;
const CREDIT_A_MINUTE = 5000;

export interface Owned {
  readonly gold: number;
  /** Each kind once, with its number. */
  readonly goods: readonly ItemRecord[];
}

export interface Credit {
  readonly credit: number;
  readonly creditAt: number;
}

export const newCredit = (now: number): Credit => ({ credit: MOST_CREDIT, creditAt: now });

/** Changes with use, and does not make it a different item. */
const PASSING = fieldsThat('state');

function kindOf(item: ItemRecord): string {
  const lasting = Object.entries(item).filter(([field]) => !PASSING.includes(field as keyof ItemRecord));
  return JSON.stringify(lasting.sort(([one], [other]) => (one < other ? -1 : 1)));
}

/** Kinds and their numbers; the record is that of the first one. */
class Store {
  readonly #kinds = new Map<string, { readonly item: ItemRecord; count: number }>();

  constructor(items: readonly ItemRecord[] = []) {
    for (const item of items) this.add(item, countOf(item));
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

  /** False, and nothing taken, when there are fewer. */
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

const itemsOf = (list: unknown): readonly ItemRecord[] =>
  recordsOf(list).flatMap((item) => readItemRecord(item) ?? []);

/** All that a save says its character owns: on their back, in the wagon, at home and in the bank. */
export function ownedInSave(save: UnknownRecord): Owned {
  const sections = recordOf(save['sections']);
  const character = recordOf(sections['character']);
  const holdings = recordOf(sections['holdings']);
  const banked = recordsOf(holdings['accounts']).map(({ accountGold }) => numberOf(accountGold));
  const gold = [numberOf(character['gold']), ...banked].reduce(
    (sum, part) => sum + Math.max(0, Math.floor(part)),
    0,
  );
  const chests = isRecord(holdings['chests']) ? Object.values(holdings['chests']) : [];
  const goods = [character['items'], character['wagonItems'], ...chests].flatMap(itemsOf);
  return { gold: Math.min(gold, Number.MAX_SAFE_INTEGER), goods };
}

/** What the crafts have brought in: it buys at their counters alone, and changes no hands. */
export const silverInSave = (save: UnknownRecord): number =>
  Math.max(0, numberOf(recordOf(recordOf(recordOf(save['sections'])['work'])['goods'])['silver']));

/** After a deal; null when the goods to give are not there. */
export function afterDeal(owned: Owned, { gives, gets }: Pick<Deal, 'gives' | 'gets'>): Owned | null {
  const store = new Store(owned.goods);
  if (owned.gold < gives.gold || !gives.items.every((item) => store.take(item, countOf(item)))) return null;
  for (const item of gets.items) store.add(item, countOf(item));
  return { gold: owned.gold - gives.gold + gets.gold, goods: store.list() };
}

/** What is believed after a save. `unsaved` are deals that it does not know of yet. */
export function afterSave(
  believed: Owned & Credit,
  save: UnknownRecord,
  unsaved: readonly Pick<Deal, 'gives' | 'gets'>[],
  now: number,
): Owned & Credit {
  const minutes = Math.max(0, now - believed.creditAt) / 60_000;
  let credit = Math.min(MOST_CREDIT, believed.credit + minutes * CREDIT_A_MINUTE);
  const told = ownedInSave(save);
  const has = new Store(told.goods);
  let { gold } = told;
  for (const { gives, gets } of unsaved) {
    for (const item of gives.items) has.take(item, Math.min(countOf(item), has.count(item)));
    for (const item of gets.items) has.add(item, countOf(item));
    gold = Math.max(0, gold - gives.gold) + gets.gold;
  }
  const earned = Math.min(Math.max(0, gold - believed.gold), Math.floor(credit));
  credit -= earned;
  const before = new Store(believed.goods);
  const after = new Store();
  for (const item of has.list()) {
    const count = countOf(item);
    const known = Math.min(count, before.count(item));
    const worth = Math.max(1, item.value);
    const found = Math.min(count - known, Math.floor(credit / worth));
    credit -= found * worth;
    after.add(item, known + found);
  }
  return { gold: Math.min(gold, believed.gold + earned), goods: after.list(), credit, creditAt: now };
}
