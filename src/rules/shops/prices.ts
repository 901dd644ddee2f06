/** Shop prices. Haggling happens automatically: every price includes it. */

import { attributeOf, skillOf } from '../character/attributes';
import { practise } from '../character/practise';
import { formula } from '../combat/registry';
import type { Entity } from '../entity';
import { isWagon } from '../items/carry';
import { type ItemRecord, mayPartWith } from '../items/item';
import { countOf } from '../items/stacks';
import { soulIn } from '../magic/soulVessels';
import { switches } from '../switches';

/** Merchant skill per point of shop quality. Quality goes from 1 to 20. */
const MERCHANT_SKILL_PER_QUALITY = 4;

/** Result of haggling, from 0 (best for the merchant) to 1 (best for the customer). */
export const bargain = formula('bargain', (customer: Entity, quality: number): number => {
  const merchant = 20 + quality * MERCHANT_SKILL_PER_QUALITY;
  const own = skillOf(customer, 'Mercantile') + (attributeOf(customer, 'personality') - 50) / 2;
  return Math.max(0.05, Math.min(0.95, 0.5 + (own - merchant) / 160));
});

const MAX_BUYING_FACTOR = 1.6;
const BUYING_GAIN = 0.6;
const MIN_SELLING_FACTOR = 0.2;
const SELLING_GAIN = 0.45;
/** Fraction of its value that a broken item still has. */
const BROKEN_FRACTION = 0.3;

/** Gold for each enchantment point of a trapped soul. */
const GOLD_PER_SOUL_POINT = 3;

/** Factor on an item's value by its condition (1 is new). */
const wornWorth = formula('wornWorth', (state: number) => BROKEN_FRACTION + (1 - BROKEN_FRACTION) * state);

const soulWorth = (item: ItemRecord): number => (soulIn(item)?.points ?? 0) * GOLD_PER_SOUL_POINT;

/** Value of one item without wear, with the soul in it. */
export const fullWorth = (item: ItemRecord): number => item.value + soulWorth(item);

function worthNow(item: ItemRecord): number {
  const full = item.maxCondition ?? 0;
  const share = full > 0 ? (item.currentCondition ?? 0) / full : 1;
  return soulWorth(item) + item.value * wornWorth(share);
}

/** Price that a customer pays for a whole stack. */
export function buyingPrice(customer: Entity, item: ItemRecord, quality: number): number {
  const factor = MAX_BUYING_FACTOR - BUYING_GAIN * bargain(customer, quality);
  return Math.max(1, Math.ceil(worthNow(item) * factor * countOf(item)));
}

/**
 * Price that a shop pays for a whole stack; 0 if it does not buy it. It is rounded only once, so that a log is worth
 * something among others.
 */
export function sellingPrice(customer: Entity, item: ItemRecord, quality: number): number {
  if (!mayPartWith(item)) return 0;
  const known = item.unidentified ? 0.5 : 1;
  // A wagon's wear is a value of its owner.
  const wear = switches.wornWagonsCheaper && isWagon(item) ? (customer.upkeep?.wear ?? 0) : 0;
  const factor = MIN_SELLING_FACTOR + SELLING_GAIN * bargain(customer, quality);
  return Math.floor(worthNow(item) * wornWorth(1 - wear / 100) * known * factor * countOf(item));
}

export interface Basket {
  /** Items to buy and to sell. Stacks are always traded as a whole. */
  readonly buy: readonly ItemRecord[];
  readonly sell: readonly ItemRecord[];
}

/** Total price: positive if the customer pays, negative if the shop does. */
export function basketPrice(customer: Entity, { buy, sell }: Basket, quality: number): number {
  const paid = buy.reduce((sum, item) => sum + buyingPrice(customer, item, quality), 0);
  return sell.reduce((sum, item) => sum - sellingPrice(customer, item, quality), paid);
}

/** Gold of a trade that counts as one more use of Mercantile. */
const GOLD_PER_USE = 50;

export function learnFromTrade(customer: Entity, gold: number): void {
  practise(customer, 'Mercantile', 1 + Math.min(3, Math.floor(Math.abs(gold) / GOLD_PER_USE)));
}
