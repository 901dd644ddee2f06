/** What players look for and what they sell to the highest bid. Gold and goods lie with the market meanwhile. */

import { type Loose, plainText, textOf, wholeUpTo } from '../../src/core/loose';
import { QUALITIES } from '../../src/rules/crafts/professions';
import type { ItemRecord } from '../../src/rules/items/item';
import { countOf } from '../../src/rules/items/stacks';
import { afterTax } from '../../src/rules/online/market';
import { meetsOrder, NO_GOODS } from '../../src/rules/online/trade';
import type { Query } from '../database/database';
import { DEAREST, gold, goods, pieceOf, send, settle } from './counter';
import { type Call, type Handlers, locked, played, Refusal } from './requests';
import { newId } from './secrets';

const [MOST_ORDERS, MOST_PIECES] = [10, 100];
const MASTERWORK = QUALITIES.indexOf('masterwork');
/** Milliseconds that an auction lasts, and how much more than the last one a bid has to be. */
const [LASTS, MORE] = [12 * 3_600_000, 1.05];

interface Order {
  readonly id: string;
  readonly character: string;
  readonly item: ItemRecord;
  readonly count: number;
  readonly price: number;
}

interface Auction {
  readonly id: string;
  readonly character: string;
  readonly item: ItemRecord;
  readonly least: number;
  readonly bid: number | null;
  readonly bidder: string | null;
  readonly ends: number;
}

async function only<Row extends object>(rows: Promise<readonly Row[]>): Promise<Row> {
  const [row] = await rows;
  if (!row) throw new Refusal('marketGone');
  return row;
}

/** Auctions whose time is up: the piece goes to the highest bid, and the gold to the seller; without one, it comes back. */
export async function endAuctions(sql: Query, now: number): Promise<void> {
  const over = await sql<Auction[]>`
    delete from auctions where id in (
      select id from auctions where ends <= ${now} order by id limit 50 for update skip locked) returning *`;
  for (const { character, item, bid, bidder } of over) {
    await send({ sql }, bidder ?? character, goods(item));
    if (bid !== null) await send({ sql }, character, gold(afterTax(bid)));
  }
}

/** Rows of the two pages, in the form of a listing. */
export async function ordersPage(
  { sql }: Call,
  region: string,
  character: string,
): Promise<readonly Loose[]> {
  return sql<Loose[]>`
    select orders.id, item, characters.name as owner, map, price, count, character = ${character} as mine
    from orders join characters on characters.id = character
    where region = ${region} and count > 0 order by orders.at desc limit 200`;
}
export async function auctionsPage(
  { sql, now }: Call,
  region: string,
  character: string,
): Promise<readonly Loose[]> {
  await endAuctions(sql, now);
  return sql<Loose[]>`
    select auctions.id, item, characters.name as owner, map, coalesce(bid, least) as price, bid is not null as bid,
      greatest(0, (ends - ${now}) / 60000)::int as minutes, character = ${character} as mine,
      coalesce(bidder = ${character}, false) as leads
    from auctions join characters on characters.id = character
    where region = ${region} and ends > ${now} order by ends limit 200`;
}

export const ORDERS: Handlers = {
  questions: {},

  changes: {
    async order(call) {
      const { sql, body, now } = call;
      const { id: character } = await played(call, body['character']);
      const { stackCount: _, ...item } = pieceOf(call);
      const price = wholeUpTo(body['price'], DEAREST) ?? 0;
      const count = wholeUpTo(body['count'], MOST_PIECES) ?? 0;
      if (price < 1 || count < 1) throw new Refusal('badPrice', { max: DEAREST });
      await locked(call, character);
      const own = await sql`select from orders where character = ${character} and count > 0`;
      if (own.length >= MOST_ORDERS) throw new Refusal('marketOrdersMax', { max: MOST_ORDERS });
      const settled = await settle(call, character, gold(price * count), NO_GOODS, 'realmGold');
      await sql`
        insert into orders (id, character, region, map, item, family, count, price, at)
        values (${newId()}, ${character}, ${plainText(body['region'], 40)}, ${wholeUpTo(body['map'], 0xffffffff) ?? 0},
          ${sql.typed.json(item)}, ${item.group}, ${count}, ${price}, ${now})`;
      return settled;
    },

    /** Brings what somebody looks for. */
    async deliver(call) {
      const { sql, body } = call;
      const { id: character } = await played(call, body['character']);
      const order = await only(
        sql<Order[]>`select * from orders where id = ${textOf(body['listing'])} for update`,
      );
      const item = pieceOf(call);
      const brought = countOf(item);
      if (order.character === character) throw new Refusal('marketOwn');
      if (!meetsOrder(order.item, item)) throw new Refusal('marketNotGood');
      if (brought > order.count) throw new Refusal('marketOrderFull');
      await sql`update orders set count = count - ${brought} where id = ${order.id}`;
      const settled = await settle(
        call,
        character,
        goods(item),
        gold(afterTax(order.price * brought)),
        'badHeld',
      );
      await send(call, order.character, goods(item));
      return settled;
    },

    async withdrawOrder(call) {
      const { sql, body } = call;
      const { id: character } = await played(call, body['character']);
      const { count, price } = await only(sql<Order[]>`
        delete from orders where id = ${textOf(body['listing'])} and character = ${character} returning *`);
      return settle(call, character, NO_GOODS, gold(count * price), 'busy');
    },

    async auction(call) {
      const { sql, body, now } = call;
      const { id: character } = await played(call, body['character']);
      const item = pieceOf(call);
      if (item.made?.quality !== MASTERWORK) throw new Refusal('auctionNotMasterwork');
      const least = wholeUpTo(body['price'], DEAREST) ?? 0;
      if (least < 1) throw new Refusal('badPrice', { max: DEAREST });
      const settled = await settle(call, character, goods(item), NO_GOODS, 'badHeld');
      await sql`
        insert into auctions (id, character, region, map, item, family, least, ends)
        values (${newId()}, ${character}, ${plainText(body['region'], 40)}, ${wholeUpTo(body['map'], 0xffffffff) ?? 0},
          ${sql.typed.json(item)}, ${item.group}, ${least}, ${now + LASTS})`;
      return settled;
    },

    async bid(call) {
      const { sql, body, now } = call;
      const { id: character } = await played(call, body['character']);
      const auction = await only(sql<Auction[]>`
        select * from auctions where id = ${textOf(body['listing'])} and ends > ${now} for update`);
      const offer = wholeUpTo(body['price'], DEAREST) ?? 0;
      if (auction.character === character) throw new Refusal('marketOwn');
      if (auction.bidder === character) throw new Refusal('auctionLeading');
      if (offer < (auction.bid === null ? auction.least : Math.ceil(auction.bid * MORE)))
        throw new Refusal('auctionLow');
      const settled = await settle(call, character, gold(offer), NO_GOODS, 'realmGold');
      await sql`update auctions set bid = ${offer}, bidder = ${character} where id = ${auction.id}`;
      if (auction.bidder !== null && auction.bid !== null)
        await send(call, auction.bidder, gold(auction.bid));
      return settled;
    },

    async withdrawAuction(call) {
      const { sql, body } = call;
      const { id: character } = await played(call, body['character']);
      const auction = await only(sql<Auction[]>`
        select * from auctions where id = ${textOf(body['listing'])} and character = ${character} for update`);
      if (auction.bid !== null) throw new Refusal('auctionBidStanding');
      await sql`delete from auctions where id = ${auction.id}`;
      return settle(call, character, NO_GOODS, goods(auction.item), 'busy');
    },
  },
};
