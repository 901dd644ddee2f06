/** Buy orders and auctions. The service holds their gold and goods until they end. */

import type { ItemRecord } from '../../src/rules/items/item';
import { countOf } from '../../src/rules/items/stacks';
import {
  afterTax,
  type Currency,
  isMasterwork,
  leastBid,
  MAX_ORDERED,
  searchedName,
} from '../../src/rules/online/market';
import { NO_GOODS } from '../../src/rules/online/trade';
import { fits, type Wanted } from '../../src/rules/online/wanted';
import type { Query } from '../database/database';
import {
  checkCurrency,
  checkPrice,
  goods,
  money,
  refuseOthers,
  refuseUnlisted,
  SHORT,
  send,
  settle,
} from './counter';
import { type Answers, lock, Refusal } from './requests';
import { newId } from './secrets';

const MAX_ORDERS = 10;
const AUCTION_MS = 12 * 3_600_000;

interface Order extends Wanted {
  readonly id: string;
  readonly character: string;
  readonly currency: Currency;
  readonly count: number;
  readonly price: number;
}

interface Auction {
  readonly id: string;
  readonly character: string;
  readonly item: ItemRecord;
  readonly currency: Currency;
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
  for (const { character, item, currency, bid, bidder } of over) {
    await send({ sql }, bidder ?? character, goods(item), { why: bid === null ? 'unsold' : 'won', item });
    if (bid !== null) await send({ sql }, character, money(afterTax(bid), currency), { why: 'sold', item });
  }
}

type OrderRequest = 'order' | 'deliver' | 'withdrawOrder' | 'auction' | 'bid' | 'withdrawAuction';

export const ORDERS: Answers<OrderRequest> = {
  async order(
    call,
    { item: { stackCount: _, ...item }, quality, condition, price, currency, count, region, map },
  ) {
    const { sql, now } = call;
    const character = call.character.id;
    refuseUnlisted(item);
    checkPrice(price);
    if (count < 1 || count > MAX_ORDERED) throw new Refusal('badQty', { max: MAX_ORDERED });
    await checkCurrency(call, currency);
    await lock(call, character);
    const own = await sql`select from orders where character = ${character}`;
    if (own.length >= MAX_ORDERS) throw new Refusal('marketOrdersMax', { max: MAX_ORDERS });
    const settled = await settle(call, character, money(price * count, currency), NO_GOODS, SHORT[currency]);
    await sql`
      insert into orders (id, character, region, map, item, quality, condition, family, count, currency, price,
        name, template, at)
      values (${newId()}, ${character}, ${region}, ${map}, ${sql.typed.json(item)}, ${quality}, ${condition},
        ${item.group}, ${count}, ${currency}, ${price}, ${searchedName(item)}, ${item.templateIndex}, ${now})`;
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
    if (!fits(order, item)) throw new Refusal('marketNotGood');
    if (brought > order.count) throw new Refusal('marketOrderFull');
    await checkCurrency(call, order.currency);
    await lock(call, character, order.character);
    if (brought === order.count) await sql`delete from orders where id = ${order.id}`;
    else await sql`update orders set count = count - ${brought} where id = ${order.id}`;
    const pay = money(afterTax(order.price * brought), order.currency);
    const settled = await settle(call, character, goods(item), pay, 'badHeld');
    await send(call, order.character, goods(item), { why: 'filled', item });
    return settled;
  },

  async withdrawOrder(call, { listing }) {
    const { sql } = call;
    const order = await firstOrGone(sql<Order[]>`select * from orders where id = ${listing} for update`);
    await refuseOthers(call, order.character);
    await sql`delete from orders where id = ${order.id}`;
    return settle(call, order.character, NO_GOODS, money(order.count * order.price, order.currency), 'busy');
  },

  async auction(call, { item, price: least, currency, region, map }) {
    const { sql, now } = call;
    const character = call.character.id;
    refuseUnlisted(item);
    if (!isMasterwork(item)) throw new Refusal('auctionNotMasterwork');
    checkPrice(least);
    await checkCurrency(call, currency);
    const settled = await settle(call, character, goods(item), NO_GOODS, 'badHeld');
    await sql`
      insert into auctions (id, character, region, map, item, family, currency, least, name, template, ends)
      values (${newId()}, ${character}, ${region}, ${map}, ${sql.typed.json(item)}, ${item.group}, ${currency},
        ${least}, ${searchedName(item)}, ${item.templateIndex}, ${now + AUCTION_MS})`;
    return settled;
  },

  async bid(call, { listing, price: offer }) {
    const { sql, now } = call;
    const character = call.character.id;
    const auction = await firstOrGone(sql<Auction[]>`
      select * from auctions where id = ${listing} and ends > ${now} for update`);
    if (auction.character === character) throw new Refusal('marketOwn');
    if (auction.bidder === character) throw new Refusal('auctionLeading');
    const { bid, bidder, currency, item } = auction;
    if (offer < leastBid(bid ?? auction.least, bid !== null)) throw new Refusal('auctionLow');
    checkPrice(offer);
    await checkCurrency(call, currency);
    await lock(call, character, ...(bidder === null ? [] : [bidder]));
    const settled = await settle(call, character, money(offer, currency), NO_GOODS, SHORT[currency]);
    await sql`update auctions set bid = ${offer}, bidder = ${character} where id = ${auction.id}`;
    if (bidder !== null && bid !== null)
      await send(call, bidder, money(bid, currency), { why: 'outbid', item });
    return settled;
  },

  async withdrawAuction(call, { listing }) {
    const { sql } = call;
    const auction = await firstOrGone(
      sql<Auction[]>`select * from auctions where id = ${listing} for update`,
    );
    await refuseOthers(call, auction.character);
    if (auction.bid !== null) throw new Refusal('auctionBidStanding');
    await sql`delete from auctions where id = ${auction.id}`;
    return settle(call, auction.character, NO_GOODS, goods(auction.item), 'busy');
  },
};
