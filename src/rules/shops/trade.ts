/**
 * Trades with a shop: the whole basket changes hands, or nothing does. Materials can be sold from the Materials Bag: they
 * are items of the basket that are not in the pack.
 */

import { draw, heldOn, type Shelf } from '../crafts/stores';
import { TOOLS } from '../crafts/tools';
import type { Entity } from '../entity';
import { isWagon } from '../items/carry';
import { isArrow } from '../items/condition';
import { type ItemRecord, mayPartWith } from '../items/item';
import { givesLight } from '../items/lights';
import { makeItem } from '../items/makeItem';
import { pickUp, takeOut } from '../items/pack';
import { addItemToList, countOf } from '../items/stacks';
import { templateNamed } from '../items/templates';
import { isBow } from '../items/weapons';
import { lettersOf } from '../property/accounts';
import { switches } from '../switches';
import { type Basket, basketPrice, learnFromTrade } from './prices';
import { shopBuys } from './stock';

export interface Shop {
  readonly building: number;
  /** 1 to 20. */
  readonly quality: number;
  readonly shelves: ItemRecord[];
  /** Overrides what this kind of building buys. */
  readonly buys?: (item: ItemRecord) => boolean;
}

export const takesOver = ({ buys, building }: Shop, item: ItemRecord): boolean =>
  buys ? mayPartWith(item) && item.group !== 'Currency' && buys(item) : shopBuys(building, item);

const BANDAGE = templateNamed('Bandage').index;

/** Returns a filter for the items that "Sell all" skips: most sell for little and are needed again. */
export function neededItems(customer: Entity): (item: ItemRecord) => boolean {
  const shoots = customer.items.some(isBow);
  // Pawn shops buy everything, also horses, and letters of credit for less than banks pay.
  const letters = lettersOf(customer);
  return (item) =>
    TOOLS.has(item.templateIndex) ||
    item.group === 'Transportation' ||
    letters.includes(item) ||
    (shoots && isArrow(item)) ||
    givesLight(item) ||
    (switches.bandaging && item.templateIndex === BANDAGE);
}

/** The materials in a bag as items of a basket. */
export const itemsOfBag = (bag: Shelf): ItemRecord[] =>
  [...bag.keys()].map((index) => makeItem(index, heldOn(bag, index)));

/** Whether the customer still has everything, in the pack or in the bag. */
function hasAll({ items }: Entity, bag: Shelf, sold: readonly ItemRecord[]): boolean {
  const wanted = new Map<number, number>();
  for (const item of sold)
    if (!items.includes(item))
      wanted.set(item.templateIndex, (wanted.get(item.templateIndex) ?? 0) + countOf(item));
  return [...wanted].every(([index, count]) => heldOn(bag, index) >= count);
}

export type TradeRefusal = 'empty' | 'tooPoor' | 'notTaken' | 'gone' | 'secondWagon';

export function tradeRefusal(
  customer: Entity,
  shop: Shop,
  basket: Basket,
  bag: Shelf = new Map(),
): TradeRefusal | null {
  const { buy, sell } = basket;
  if (buy.length === 0 && sell.length === 0) return 'empty';
  if (buy.some((item) => !shop.shelves.includes(item))) return 'gone';
  if (!hasAll(customer, bag, sell)) return 'gone';
  if (sell.some((item) => !takesOver(shop, item))) return 'notTaken';
  const wagons = wagonsIn(buy);
  // A character uses one wagon; a second one would do nothing.
  if (wagons > 0 && wagonsIn(customer.items) - wagonsIn(sell) + wagons > 1) return 'secondWagon';
  return basketPrice(customer, basket, shop.quality) > customer.gold ? 'tooPoor' : null;
}

const wagonsIn = (items: readonly ItemRecord[]): number =>
  items.reduce((sum, item) => sum + (isWagon(item) ? countOf(item) : 0), 0);

/** Carries out a trade. Returns the reason if it is refused, otherwise null. */
export function trade(
  customer: Entity,
  shop: Shop,
  basket: Basket,
  bag: Shelf = new Map(),
): TradeRefusal | null {
  const refusal = tradeRefusal(customer, shop, basket, bag);
  if (refusal) return refusal;
  const price = basketPrice(customer, basket, shop.quality);
  customer.gold -= price;
  for (const item of basket.sell) {
    if (!takeOut(customer, item)) draw(bag, item.templateIndex, countOf(item));
    addItemToList(shop.shelves, item);
  }
  for (const item of basket.buy) pickUp(customer, item, shop.shelves);
  if (customer.upkeep && wagonsIn(basket.buy) > 0) customer.upkeep.wear = 0;
  learnFromTrade(customer, price);
  return null;
}
