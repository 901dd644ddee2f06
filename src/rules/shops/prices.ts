/** Prices on both sides of the counter. Haggling is silent: it is in every price. */

import { attributeOf, skillOf } from '../character/attributes';
import { practise } from '../character/practise';
import { formula } from '../combat/registry';
import type { Entity } from '../entity';
import type { ItemRecord } from '../items/item';
import { countOf } from '../items/stacks';
import { soulIn } from '../magic/soulVessels';

/** Shops are rated from 1, a stall, to 20, a purveyor to kings. */
const MERCHANT_SKILL_PER_QUALITY = 4;

/** How the bargaining stands: 0 the merchant wins all of it, 1 the customer. */
export const bargain = formula('bargain', (customer: Entity, quality: number): number => {
  const merchant = 20 + quality * MERCHANT_SKILL_PER_QUALITY;
  const own = skillOf(customer, 'Mercantile') + (attributeOf(customer, 'personality') - 50) / 2;
  return Math.max(0.05, Math.min(0.95, 0.5 + (own - merchant) / 160));
});

const DEAREST = 1.6;
const BUYING_GAIN = 0.6;
const CHEAPEST = 0.2;
const SELLING_GAIN = 0.45;
/** A broken thing is still worth this part of a new one. */
const SCRAP = 0.3;

/** Gold that a caught soul is worth, for each enchantment point in it. */
const GOLD_PER_SOUL_POINT = 3;

/** Part of its worth that a thing keeps in its state: 1 is as good as new. */
const wornWorth = formula('wornWorth', (state: number) => SCRAP + (1 - SCRAP) * state);

function worthNow(item: ItemRecord): number {
  const soul = (soulIn(item)?.points ?? 0) * GOLD_PER_SOUL_POINT;
  const full = item.maxCondition ?? 0;
  const share = full > 0 ? (item.currentCondition ?? 0) / full : 1;
  return soul + item.value * wornWorth(share);
}

/** Gold that a customer pays for one of a thing. */
export function buyingPrice(customer: Entity, item: ItemRecord, quality: number): number {
  const factor = DEAREST - BUYING_GAIN * bargain(customer, quality);
  return Math.max(1, Math.ceil(worthNow(item) * factor));
}

/** Gold that a shop pays for one of a thing; 0 for what it will not take. */
export function sellingPrice(customer: Entity, item: ItemRecord, quality: number): number {
  if (item.questItem || item.lent) return 0;
  const known = item.unidentified ? 0.5 : 1;
  return Math.floor(worthNow(item) * known * (CHEAPEST + SELLING_GAIN * bargain(customer, quality)));
}

export interface Basket {
  /** Things to buy and to sell; stacks count whole. */
  readonly buy: readonly ItemRecord[];
  readonly sell: readonly ItemRecord[];
}

/** Gold that changes hands for a whole basket: above 0 the customer pays, below 0 the shop does. */
export function basketPrice(customer: Entity, { buy, sell }: Basket, quality: number): number {
  const paid = buy.reduce((sum, item) => sum + buyingPrice(customer, item, quality) * countOf(item), 0);
  return sell.reduce((sum, item) => sum - sellingPrice(customer, item, quality) * countOf(item), paid);
}

/** Gold of a trade that teaches the customer one lesson. */
const LESSON = 50;

export function learnFromTrade(customer: Entity, gold: number): void {
  practise(customer, 'Mercantile', 1 + Math.min(3, Math.floor(Math.abs(gold) / LESSON)));
}
