/** The service's own side of a deal: what players hand over to the boards, and what comes back from them. */

import type { ItemRecord } from '../../src/rules/items/item';
import { inItemSet } from '../../src/rules/online/market';
import { type Deal, type Goods, NO_GOODS } from '../../src/rules/online/trade';
import { notify } from '../database/database';
import { type Call, Refusal } from './requests';
import { newId } from './secrets';
import { carryOut } from './trades';

export const DEAREST = 10_000_000;

export const gold = (amount: number): Goods => ({ items: [], gold: amount });
export const goods = (item: ItemRecord): Goods => ({ items: [item], gold: 0 });

/** Somebody who has not asked gets something: it comes to them at once if they play, else when they do. */
export async function send({ sql }: Pick<Call, 'sql'>, character: string, gets: Goods): Promise<void> {
  const deal: Deal = { id: newId(), gives: NO_GOODS, gets };
  if (await carryOut({ sql }, new Map([[character, deal]]))) await notify(sql, character, 'deals');
}

/** The caller's side of a deal with the market. */
export async function settle(
  call: Pick<Call, 'sql'>,
  character: string,
  gives: Goods,
  gets: Goods,
  why: string,
): Promise<{ readonly deal: Deal }> {
  const deal = { id: newId(), gives, gets };
  if (!(await carryOut(call, new Map([[character, deal]])))) throw new Refusal(why);
  return { deal };
}

export function checkPrice(price: number): void {
  if (price < 1 || price > DEAREST) throw new Refusal('badPrice', { max: DEAREST });
}

/** Some kinds are never handed on: they are money, or belong to one person alone. */
export function refuseUnlisted(item: ItemRecord): void {
  if (inItemSet(item)) throw new Refusal('marketNotListable');
}
