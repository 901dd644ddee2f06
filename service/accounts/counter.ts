/**
 * Deals between a player and the service, which holds goods for the market, the guilds and the card tables.
 */

import type { ItemRecord } from '../../src/rules/items/item';
import { type Currency, isUnlisted, MAX_PRICE } from '../../src/rules/online/market';
import { type Deal, type DealNote, type Goods, NO_GOODS } from '../../src/rules/online/trade';
import { notify } from '../database/database';
import { type Call, Refusal } from './requests';
import { newId } from './secrets';
import { carryOut } from './trades';

export const gold = (amount: number): Goods => ({ ...NO_GOODS, gold: amount });
export const money = (amount: number, currency: Currency): Goods => ({ ...NO_GOODS, [currency]: amount });
export const goods = (item: ItemRecord): Goods => ({ ...NO_GOODS, items: [item] });

/**
 * Gives a character something that it did not request. If the player is online, the game fetches it now,
 * otherwise at the next start.
 */
export async function send(
  { sql }: Pick<Call, 'sql'>,
  character: string,
  gets: Goods,
  note: DealNote = { why: 'came' },
): Promise<void> {
  const deal: Deal = { id: newId(), gives: NO_GOODS, gets, note };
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

/** Refusal of a player who cannot pay. */
export const SHORT: Readonly<Record<Currency, string>> = { silver: 'marksShort', gold: 'realmGold' };

/** Guests have no silver: anybody can become one, any number of times. */
export async function checkCurrency(
  { sql, character }: Pick<Call<'player'>, 'sql' | 'character'>,
  currency: Currency,
): Promise<void> {
  if (currency === 'gold') return;
  const [owner] = await sql<{ guest: boolean }[]>`select guest from accounts where id = ${character.account}`;
  if (owner?.guest !== false) throw new Refusal('marksNeedAccount');
}

/** Why a character cannot take something back. */
export async function refuseOthers(
  { sql, character }: Pick<Call<'player'>, 'sql' | 'character'>,
  owner: string,
): Promise<void> {
  if (owner === character.id) return;
  const own = await sql`select from characters where id = ${owner} and account = ${character.account}`;
  throw new Refusal(own.length > 0 ? 'marketOtherCharacter' : 'marketNotYours');
}

export function checkPrice(price: number): void {
  if (price < 1 || price > MAX_PRICE) throw new Refusal('badPrice', { max: MAX_PRICE });
}

/** Refuses items that may not be listed: money, and things that belong to one person. */
export function refuseUnlisted(item: ItemRecord): void {
  if (isUnlisted(item)) throw new Refusal('marketNotListable');
}
