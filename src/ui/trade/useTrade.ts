/** The logic of trading, shared by both skins: filling the basket, splitting stacks, and closing the deal. */

import { useSignal } from '@preact/signals';
import type { Shelf } from '../../rules/crafts/stores';
import type { Entity } from '../../rules/entity';
import { canCarry } from '../../rules/items/carry';
import type { ItemRecord } from '../../rules/items/item';
import { addItemToList, countOf, takeFromList } from '../../rules/items/stacks';
import { basketPrice, buyingPrice, sellingPrice } from '../../rules/shops/prices';
import { itemsOfBag, neededItems, type Shop, takesOver, trade } from '../../rules/shops/trade';
import { askAmount } from '../inventory/askAmount';
import { sorted } from '../inventory/itemTabs';
import { itemName } from '../inventory/itemWords';
import { useNotice } from '../parts/notice';
import { playUiSound } from '../skin/uiSounds';
import { t } from '../words';
import type { Desk } from './desk';

export interface TradeHost {
  readonly title: string;
  readonly customer: Entity;
  /** The Materials Bag, from which goods can be sold as well. */
  readonly bag: Shelf;
  readonly shop: Shop;
  /** Items that "Sell all" leaves out. */
  isNeeded(item: ItemRecord): boolean;
}

/** Merges stacks that were split for the basket. */
function mergeStacks(items: ItemRecord[]): void {
  // Loops over a copy, since the list changes on the way. Each stack is taken out before it is
  // added again, so it cannot meet itself there; worn items keep their place.
  for (const item of [...items]) {
    if (typeof item.equipSlot === 'number') continue;
    items.splice(items.indexOf(item), 1);
    addItemToList(items, item);
  }
}

/**
 * Runs anew on each redraw. The basket is no list of its own: `staged` marks item objects, and
 * `buy` and `sell` are those found on the shelves, with the customer or in the bag. Until `deal`,
 * a choice only marks goods or splits a stack within its own list.
 */
export function useTrade(host: TradeHost, close: () => void): Desk {
  const { title, customer, shop, bag } = host;
  // The item lists change in place, which no signal notices. Raising this counter, which is read
  // below, redraws them.
  const redraw = useSignal(0);
  const notice = useNotice();
  const staged = useSignal<ReadonlySet<ItemRecord>>(new Set());
  const focused = useSignal<ItemRecord | null>(null);
  void redraw.value;

  // The initial value counts only at the first run, so this array stays until `clear` fetches a
  // new one. Parts that `some` splits off a bag stack live in it meanwhile.
  const inBag = useSignal(itemsOfBag(bag));
  const wanted = sorted([...customer.items, ...inBag.value]).filter(
    (item) => takesOver(shop, item) && sellingPrice(customer, item, shop.quality) > 0,
  );
  // Worn items are dropped only here, so that `nothingText` can tell whether they are all the shop
  // would take.
  const own = wanted.filter((item) => typeof item.equipSlot !== 'number');
  /** Shown if `own` is empty. */
  const nothingText = t(wanted.length > 0 ? 'trade.onlyWorn' : 'trade.nothingForThem');
  const shelves = sorted(shop.shelves);
  const basket = {
    buy: shop.shelves.filter((item) => staged.value.has(item)),
    sell: [...customer.items, ...inBag.value].filter((item) => staged.value.has(item)),
  };
  const sum = basketPrice(customer, basket, shop.quality);

  const toggle = (item: ItemRecord) => {
    // A new set each time: a signal reports a change only if it gets another object.
    const next = new Set(staged.value);
    if (!next.delete(item)) next.add(item);
    staged.value = next;
    notice.say();
  };
  const clear = () => {
    // The marks go first, because merging may dissolve the very stacks they point to.
    staged.value = new Set();
    mergeStacks(shop.shelves);
    mergeStacks(customer.items);
    inBag.value = itemsOfBag(bag);
    redraw.value++;
  };
  const some = () => {
    const item = focused.value;
    if (!item) return;
    const list = [shop.shelves, customer.items].find((items) => items.includes(item)) ?? inBag.value;
    if (staged.value.has(item) || countOf(item) === 1) {
      toggle(item);
      return;
    }
    askAmount(
      itemName(item),
      countOf(item),
      (wished) => {
        // With 4 wished of 10, `part` holds the 4 and must join the list of its stack: the basket
        // finds marked items only there.
        const part = takeFromList(list, item, wished);
        if (!part) return;
        // If the whole stack was taken, `part` is the original item, which is still in the list.
        if (!list.includes(part)) list.push(part);
        toggle(part);
      },
      { deed: t('keys.window.choose') },
    );
  };
  const deal = () => {
    // Goods sold out of the bag do not lighten the customer's load, so they are left out here.
    const unloaded = basket.sell.filter((item) => customer.items.includes(item));
    if (!canCarry(customer, basket.buy, unloaded)) {
      notice.refuse(t('gear.tooHeavy'));
      return;
    }
    const refusal = trade(customer, shop, basket, bag);
    if (refusal) {
      notice.refuse(t(`trade.refuse.${refusal}`));
      return;
    }
    playUiSound('PickUp');
    clear();
    notice.say(t('trade.done'));
  };
  const all = () => {
    const isKept = neededItems(customer);
    const goods = own.filter((item) => !isKept(item) && !host.isNeeded(item));
    if (goods.length === 0) {
      notice.refuse(t('gear.keepIt'));
      return;
    }
    const every = goods.every((item) => staged.value.has(item));
    // Purchases stay marked, but sales outside `goods` drop out. If only one of two goods is
    // marked, both are now; the next press takes both back.
    staged.value = new Set(every ? basket.buy : [...basket.buy, ...goods]);
  };
  const leave = () => {
    clear();
    close();
  };
  const valueText = (item: ItemRecord) => {
    const price = shop.shelves.includes(item) ? buyingPrice : sellingPrice;
    return t('trade.price', { gold: price(customer, item, shop.quality) });
  };

  return {
    title,
    customer,
    notice,
    staged,
    focused,
    own,
    nothingText,
    theirs: t('trade.theirs'),
    shelves,
    first: shelves[0],
    sum,
    valueText,
    pressText: (item) => t(staged.value.has(item) ? 'trade.putBack' : 'keys.window.choose'),
    toggle,
    allText: t('trade.all'),
    all,
    some,
    clearText: t('trade.clear'),
    canClear: staged.value.size > 0,
    clear,
    deal,
    leave,
  };
}
