/**
 * Trades between players. Each side sends what it gives and gets. If both agree, the goods change hands in
 * one transaction. Both sides may ask for the result as often as they like.
 */

import { isDeepStrictEqual } from 'node:util';
import type { Deal, Goods } from '../../src/rules/online/trade';
import { afterDeal } from './goods';
import { type Answers, type Call, lock, Refusal } from './requests';

/** Milliseconds after which a trade that was not carried out is cancelled. */
const TRADE_TIMEOUT_MS = 20_000;

interface Trade {
  readonly id: string;
  readonly at: number;
  readonly one: string;
  readonly other: string;
  readonly state: 'waiting' | 'committed' | 'cancelled';
  /** Why it was cancelled, for both sides. */
  readonly why: string;
  /** The side that agreed first, and to what. */
  readonly agreed: string | null;
  readonly gives: Goods | null;
  readonly gets: Goods | null;
}

/**
 * Carries out a deal for all sides or for none. Returns false, and changes nothing, if a side does not have
 * what it gives.
 */
export async function carryOut(call: Pick<Call, 'sql'>, deals: ReadonlyMap<string, Deal>): Promise<boolean> {
  const { sql } = call;
  const bearers = await lock(call, ...deals.keys());
  const after = [...deals].map(([id, deal]) => {
    const bearer = bearers.get(id);
    return { id, deal, owned: bearer ? afterDeal(bearer, deal) : null };
  });
  if (after.some(({ owned }) => owned === null)) return false;
  for (const { id, deal, owned } of after) {
    if (!owned) continue;
    await sql`
      update characters set gold = ${owned.gold}, silver = ${owned.silver}, goods = ${sql.typed.json(owned.goods)}
      where id = ${id}`;
    await sql`
      insert into deals (character, id, gives, gets, note)
      values (${id}, ${deal.id}, ${sql.typed.json(deal.gives)}, ${sql.typed.json(deal.gets)},
        ${deal.note ? sql.typed.json(deal.note) : null})`;
  }
  return true;
}

/**
 * Locks the trade until the request ends. The first request creates it; one that has waited too long is
 * cancelled. Refuses callers who are not one of its two sides.
 */
async function lockTrade(
  call: Call<'player'>,
  { trade: id, with: other }: { readonly trade: string; readonly with: string },
): Promise<Trade> {
  const { sql, now } = call;
  const character = call.character.id;
  if (other === character) throw new Refusal('badEntry');
  await sql`
    insert into trades (id, at, one, other, state)
    select ${id}, ${now}, ${character}, id, 'waiting' from characters where id = ${other}
    on conflict (id) do nothing`;
  const [trade] = await sql<Trade[]>`select * from trades where id = ${id} for update`;
  if (!trade) throw new Refusal('noPlayer');
  // Ids of trades are not secret.
  const pair = [trade.one, trade.other];
  if (!pair.includes(character) || !pair.includes(other)) throw new Refusal('badEntry');
  return trade.state !== 'waiting' || now - trade.at <= TRADE_TIMEOUT_MS
    ? trade
    : endTrade(call, trade, 'cancelled', 'timeout');
}

async function endTrade(
  { sql }: Pick<Call, 'sql'>,
  trade: Trade,
  state: Trade['state'],
  why = '',
): Promise<Trade> {
  await sql`update trades set state = ${state}, why = ${why}, gives = null, gets = null where id = ${trade.id}`;
  return { ...trade, state, why };
}

const resultOf = ({ state, why }: Trade) => ({ state, why });

/** Guests have no silver. */
async function hasGuest({ sql }: Pick<Call, 'sql'>, { one, other }: Trade): Promise<boolean> {
  const guests = await sql`
    select from characters join accounts on accounts.id = account
    where characters.id in (${one}, ${other}) and guest`;
  return guests.length > 0;
}

export const TRADES: Answers<'askTrade' | 'commitTrade' | 'cancelTrade'> = {
  askTrade: async (call, asked) => resultOf(await lockTrade(call, asked)),

  async commitTrade(call, asked) {
    const { sql } = call;
    const character = call.character.id;
    const { gives, gets } = asked;
    const trade = await lockTrade(call, asked);
    if (trade.state !== 'waiting') return resultOf(trade);
    if (gives.silver + gets.silver > 0 && (await hasGuest(call, trade)))
      return resultOf(await endTrade(call, trade, 'cancelled', 'silver'));
    if (trade.agreed === null || trade.agreed === character) {
      await sql`
        update trades set agreed = ${character}, gives = ${sql.typed.json(gives)}, gets = ${sql.typed.json(gets)}
        where id = ${trade.id}`;
      return resultOf(trade);
    }
    const { id, agreed } = trade;
    const agree = isDeepStrictEqual(trade.gives, gets) && isDeepStrictEqual(trade.gets, gives);
    const deals = new Map([
      [character, { id, gives, gets }],
      [agreed, { id, gives: gets, gets: gives }],
    ]);
    if (!agree) return resultOf(await endTrade(call, trade, 'cancelled', 'differs'));
    const isDone = await carryOut(call, deals);
    return resultOf(await endTrade(call, trade, isDone ? 'committed' : 'cancelled', isDone ? '' : 'gone'));
  },

  /** Has no effect on a trade that was carried out. */
  async cancelTrade(call, asked) {
    const trade = await lockTrade(call, asked);
    return resultOf(
      trade.state === 'waiting' ? await endTrade(call, trade, 'cancelled', 'cancelled') : trade,
    );
  },
};
