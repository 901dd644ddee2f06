/** Buy orders and auctions. The service holds their gold and goods until they end. */

import type { UnknownRecord } from '../../src/core/loose';
import { QUALITIES } from '../../src/rules/crafts/professions';
import type { ItemRecord } from '../../src/rules/items/item';
import { countOf } from '../../src/rules/items/stacks';
import { afterTax, MAX_ORDERED } from '../../src/rules/online/market';
import { meetsOrder, NO_GOODS } from '../../src/rules/online/trade';
import type { Query } from '../database/database';
import { checkPrice, gold, goods, refuseUnlisted, send, settle } from './counter';
import { type Answers, type Call, lock, Refusal } from './requests';
import { newId } from './secrets';

const MAX_ORDERS = 10;
const MASTERWORK = QUALITIES.indexOf('masterwork');
/** Duration of an auction, and the factor by which a bid must exceed the last one. */
const [AUCTION_MS, MIN_RAISE] = [12 * 3_600_000, 1.05];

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

async function firstOrGone<Row extends object>(rows: Promise<readonly Row[]>): Promise<Row> {
  const [row] = await rows;
  if (!row) throw new Refusal('marketGone');
  return row;
}

/** Ends auctions whose time is up. Without a bid the piece goes back to its seller. */
export async function endAuctions(sql: Query, now: number): Promise<void> {
  const over = await sql<Auction[]>`
    delete from auctions where id in (
      select id from auctions where ends <= ${now} order by id limit 50 for update skip locked) returning *`;
  for (const { character, item, bid, bidder } of over) {
    await send({ sql }, bidder ?? character, goods(item));
    if (bid !== null) await send({ sql }, character, gold(afterTax(bid)));
  }
}

/** Both pages return rows in the form of a listing. */
export async function ordersPage(
  { sql }: Pick<Call, 'sql'>,
  region: string,
  character: string,
): Promise<readonly UnknownRecord[]> {
  return sql<UnknownRecord[]>`
    select orders.id, item, characters.name as owner, map, price, count, character = ${character} as mine
    from orders join characters on characters.id = character
    where region = ${region} and count > 0 order by orders.at desc limit 200`;
}
export async function auctionsPage(
  { sql, now }: Pick<Call, 'sql' | 'now'>,
  region: string,
  character: string,
): Promise<readonly UnknownRecord[]> {
  await endAuctions(sql, now);
  return sql<UnknownRecord[]>`
    select auctions.id, item, characters.name as owner, map, coalesce(bid, least) as price, bid is not null as bid,
      greatest(0, (ends - ${now}) / 60000)::int as minutes, character = ${character} as mine,
      coalesce(bidder = ${character}, false) as leads
    from auctions join characters on characters.id = character
    where region = ${region} and ends > ${now} order by ends limit 200`;
}

type OrderRequest = 'order' | 'deliver' | 'withdrawOrder' | 'auction' | 'bid' | 'withdrawAuction';

export const ORDERS: Answers<OrderRequest> = {
  async order(call, { item: { stackCount: _, ...item }, price, count, region, map }) {
    const { sql, now } = call;
    const character = call.character.id;
    refuseUnlisted(item);
    checkPrice(price);
    if (count < 1 || count > MAX_ORDERED) throw new Refusal('badQty', { max: MAX_ORDERED });
    await lock(call, character);
    const own = await sql`select from orders where character = ${character} and count > 0`;
    if (own.length >= MAX_ORDERS) throw new Refusal('marketOrdersMax', { max: MAX_ORDERS });
    const settled = await settle(call, character, gold(price * count), NO_GOODS, 'realmGold');
    await sql`
      insert into orders (id, character, region, map, item, family, count, price, at)
      values (${newId()}, ${character}, ${region}, ${map},
        ${sql.typed.json(item)}, ${item.group}, ${count}, ${price}, ${now})`;
    return settled;
  },

  /** Fills an order, or a part of it. */
  async deliver(call, { listing, item }) {
    const { sql } = call;
    const character = call.character.id;
    const order = await firstOrGone(sql<Order[]>`select * from orders where id = ${listing} for update`);
    refuseUnlisted(item);
    const brought = countOf(item);
    if (order.character === character) throw new Refusal('marketOwn');
    if (!meetsOrder(order.item, item)) throw new Refusal('marketNotGood');
    if (brought > order.count) throw new Refusal('marketOrderFull');
    await sql`update orders set count = count - ${brought} where id = ${order.id}`;
    const pay = gold(afterTax(order.price * brought));
    const settled = await settle(call, character, goods(item), pay, 'badHeld');
    await send(call, order.character, goods(item));
    return settled;
  },

  async withdrawOrder(call, { listing }) {
    const character = call.character.id;
    const { count, price } = await firstOrGone(call.sql<Order[]>`
      delete from orders where id = ${listing} and character = ${character} returning *`);
    return settle(call, character, NO_GOODS, gold(count * price), 'busy');
  },

  async auction(call, { item, price: least, region, map }) {
    const { sql, now } = call;
    const character = call.character.id;
    refuseUnlisted(item);
    if (item.made?.quality !== MASTERWORK) throw new Refusal('auctionNotMasterwork');
    checkPrice(least);
    const settled = await settle(call, character, goods(item), NO_GOODS, 'badHeld');
    await sql`
      insert into auctions (id, character, region, map, item, family, least, ends)
      values (${newId()}, ${character}, ${region}, ${map},
        ${sql.typed.json(item)}, ${item.group}, ${least}, ${now + AUCTION_MS})`;
    return settled;
  },

  async bid(call, { listing, price: offer }) {
    const { sql, now } = call;
    const character = call.character.id;
    const auction = await firstOrGone(sql<Auction[]>`
      select * from auctions where id = ${listing} and ends > ${now} for update`);
    if (auction.character === character) throw new Refusal('marketOwn');
    if (auction.bidder === character) throw new Refusal('auctionLeading');
    if (offer < (auction.bid === null ? auction.least : Math.ceil(auction.bid * MIN_RAISE)))
      throw new Refusal('auctionLow');
    checkPrice(offer);
    const settled = await settle(call, character, gold(offer), NO_GOODS, 'realmGold');
    await sql`update auctions set bid = ${offer}, bidder = ${character} where id = ${auction.id}`;
    if (auction.bidder !== null && auction.bid !== null) await send(call, auction.bidder, gold(auction.bid));
    return settled;
  },

  async withdrawAuction(call, { listing }) {
    const { sql } = call;
    const character = call.character.id;
    const auction = await firstOrGone(sql<Auction[]>`
      select * from auctions where id = ${listing} and character = ${character} for update`);
    if (auction.bid !== null) throw new Refusal('auctionBidStanding');
    await sql`delete from auctions where id = ${auction.id}`;
    return settle(call, character, NO_GOODS, goods(auction.item), 'busy');
  },
};
