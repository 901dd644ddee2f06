/**
 * Trades between players. Each side hands in what it gives and gets; when both say the same, the goods have changed
 * hands, and both hear so as often as they ask. A trade ends once, whatever is lost on the way.
 */

import { isDeepStrictEqual } from 'node:util';
import { textOf } from '../../src/core/loose';
import { type Deal, type Goods, readGoods } from '../../src/rules/online/trade';
import { afterDeal } from './goods';
import { type Call, type Handlers, locked, played, Refusal } from './requests';

/** Milliseconds that one side waits for the other. */
const PATIENCE = 20_000;

interface Trade {
  readonly id: string;
  readonly at: number;
  readonly one: string;
  readonly other: string;
  readonly state: 'waiting' | 'committed' | 'cancelled';
  /** The side that has agreed first, and to what. */
  readonly agreed: string | null;
  readonly gives: Goods | null;
  readonly gets: Goods | null;
}

/**
 * Goods change hands here, for all sides or for none, whatever becomes of the message that tells of it. False when
 * somebody does not have what they would give.
 */
export async function carryOut(call: Pick<Call, 'sql'>, deals: ReadonlyMap<string, Deal>): Promise<boolean> {
  const { sql } = call;
  const bearers = await locked(call, ...deals.keys());
  const after = [...deals].map(([id, deal]) => {
    const bearer = bearers.get(id);
    return { id, deal, owned: bearer ? afterDeal(bearer, deal) : null };
  });
  if (after.some(({ owned }) => owned === null)) return false;
  for (const { id, deal, owned } of after) {
    if (!owned) continue;
    await sql`
      update characters set gold = ${owned.gold}, goods = ${sql.typed.json(owned.goods)} where id = ${id}`;
    await sql`
      insert into deals (character, id, gives, gets)
      values (${id}, ${deal.id}, ${sql.typed.json(deal.gives)}, ${sql.typed.json(deal.gets)})`;
  }
  return true;
}

/** The trade, held until this request ends, and who asks. */
async function find(call: Call): Promise<{ readonly trade: Trade; readonly character: string }> {
  const { sql, now } = call;
  const { id: character } = await played(call, call.body['character']);
  const id = textOf(call.body['trade']);
  const other = textOf(call.body['with']);
  if (!/^[\w-]{8,40}$/.test(id) || other === character) throw new Refusal('badEntry');
  await sql`
    insert into trades (id, at, one, other, state)
    select ${id}, ${now}, ${character}, id, 'waiting' from characters where id = ${other}
    on conflict (id) do nothing`;
  const [trade] = await sql<Trade[]>`select * from trades where id = ${id} for update`;
  if (!trade) throw new Refusal('noPlayer');
  // Somebody else's trade says nothing to strangers.
  const pair = [trade.one, trade.other];
  if (!pair.includes(character) || !pair.includes(other)) throw new Refusal('badEntry');
  if (trade.state !== 'waiting' || now - trade.at <= PATIENCE) return { trade, character };
  return { trade: await end(call, trade, 'cancelled'), character };
}

async function end({ sql }: Call, trade: Trade, state: Trade['state']): Promise<Trade> {
  await sql`update trades set state = ${state}, gives = null, gets = null where id = ${trade.id}`;
  return { ...trade, state };
}

export const TRADES: Handlers = {
  questions: {
    askTrade: async (call) => ({ state: (await find(call)).trade.state }),
  },

  changes: {
    async commitTrade(call) {
      const { sql } = call;
      const { trade, character } = await find(call);
      if (trade.state !== 'waiting') return { state: trade.state };
      const gives = readGoods(call.body['gives']);
      const gets = readGoods(call.body['gets']);
      if (!gives || !gets) throw new Refusal('badEntry');
      if (trade.agreed === null || trade.agreed === character) {
        await sql`
          update trades set agreed = ${character}, gives = ${sql.typed.json(gives)}, gets = ${sql.typed.json(gets)}
          where id = ${trade.id}`;
        return { state: trade.state };
      }
      const { id, agreed } = trade;
      const agree = isDeepStrictEqual(trade.gives, gets) && isDeepStrictEqual(trade.gets, gives);
      const deals = new Map([
        [character, { id, gives, gets }],
        [agreed, { id, gives: gets, gets: gives }],
      ]);
      const done = agree && (await carryOut(call, deals));
      return { state: (await end(call, trade, done ? 'committed' : 'cancelled')).state };
    },

    /** Withdraws, unless the goods have changed hands already. */
    async cancelTrade(call) {
      const { trade } = await find(call);
      return { state: (trade.state === 'waiting' ? await end(call, trade, 'cancelled') : trade).state };
    },
  },
};
