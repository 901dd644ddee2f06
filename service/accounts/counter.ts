/**
 * Deals between a player and the service, which holds goods for the market, the guilds and the card tables.
 */

import type { ItemRecord } from '../../src/rules/items/item';
import { isUnlisted } from '../../src/rules/online/market';
import { type Deal, type Goods, NO_GOODS } from '../../src/rules/online/trade';
import { notify } from '../database/database';
import { type Call, Refusal } from './requests';
import { newId } from './secrets';
import { carryOut } from './trades';

export const MAX_PRICE = 10_000_000;

export const gold = (amount: number): Goods => ({ ...NO_GOODS, gold: amount });
export const goods = (item: ItemRecord): Goods => ({ ...NO_GOODS, items: [item] });

/**
 * Gives a character something that it did not request. If the player is online, the game fetches it now,
 * otherwise at the next start.
 */
export async function send({ sql }: Pick<Call, 'sql'>, character: string, gets: Goods): Promise<void> {
  const deal: Deal = { id: newId(), gives: NO_GOODS, gets };
  if (await carryOut({ sql }, new Map([[character, deal]]))) await notify(sql, character, 'deals');
}

/** Pays silver that the character did not request, such as a prize. */
export const paySilver = (call: Pick<Call, 'sql'>, character: string, amount: number): Promise<void> =>
  send(call, character, { ...NO_GOODS, silver: amount });

/** Carries out the caller's side of a deal. Refuses with `why` if they do not have what they give. */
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
  if (price < 1 || price > MAX_PRICE) throw new Refusal('badPrice', { max: MAX_PRICE });
}

/** Refuses items that may not be listed: money, and things that belong to one person. */
export function refuseUnlisted(item: ItemRecord): void {
  if (isUnlisted(item)) throw new Refusal('marketNotListable');
}
