/** Trades with a shop: the whole basket changes hands, or nothing does. */

import type { Entity } from '../entity';
import { isWagon } from '../items/carry';
import type { ItemRecord } from '../items/item';
import { pickUp, putAway } from '../items/pack';
import { countOf } from '../items/stacks';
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
  buys ? !item.questItem && !item.lent && item.group !== 'Currency' && buys(item) : shopBuys(building, item);

export type TradeRefusal = 'empty' | 'tooPoor' | 'notTaken' | 'gone' | 'secondWagon';

export function tradeRefusal(customer: Entity, shop: Shop, basket: Basket): TradeRefusal | null {
  const { buy, sell } = basket;
  if (buy.length === 0 && sell.length === 0) return 'empty';
  if (buy.some((item) => !shop.shelves.includes(item))) return 'gone';
  if (sell.some((item) => !customer.items.includes(item))) return 'gone';
  if (sell.some((item) => !takesOver(shop, item))) return 'notTaken';
  const wagons = wagonsIn(buy);
  // A character uses one wagon; a second one would do nothing.
  if (wagons > 0 && wagonsIn(customer.items) - wagonsIn(sell) + wagons > 1) return 'secondWagon';
  return basketPrice(customer, basket, shop.quality) > customer.gold ? 'tooPoor' : null;
}

const wagonsIn = (items: readonly ItemRecord[]): number =>
  items.reduce((sum, item) => sum + (isWagon(item) ? countOf(item) : 0), 0);

/** Carries out a trade. Returns the reason if it is refused, otherwise null. */
export function trade(customer: Entity, shop: Shop, basket: Basket): TradeRefusal | null {
  const refusal = tradeRefusal(customer, shop, basket);
  if (refusal) return refusal;
  const price = basketPrice(customer, basket, shop.quality);
  customer.gold -= price;
  for (const item of basket.sell) putAway(customer, item, shop.shelves);
  for (const item of basket.buy) pickUp(customer, item, shop.shelves);
  if (customer.upkeep && wagonsIn(basket.buy) > 0) customer.upkeep.wear = 0;
  learnFromTrade(customer, price);
  return null;
}
