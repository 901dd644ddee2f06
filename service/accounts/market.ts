/**
 * The market. The service holds listed pieces until they are sold or withdrawn, and the gold until it is
 * collected.
 */

import type { ItemRecord } from '../../src/rules/items/item';
import { afterTax, viewOf } from '../../src/rules/online/market';
import { NO_GOODS } from '../../src/rules/online/trade';
import { checkPrice, gold, goods, refuseUnlisted, settle } from './counter';
import { auctionsPage, ordersPage } from './orders';
import { type Answers, type Call, lock, Refusal } from './requests';
import { newId } from './secrets';

const MAX_LISTINGS = 20;
/** Rows on a page. */
const PAGE_ROWS = 300;

interface Listing {
  readonly id: string;
  readonly character: string;
  readonly region: string;
  readonly map: number;
  readonly item: ItemRecord;
  readonly price: number;
}

/** Locks the listing until the request ends. A second buyer waits, and then finds it gone. */
async function lockListing({ sql }: Pick<Call, 'sql'>, id: string): Promise<Listing> {
  const [listing] = await sql<Listing[]>`select * from listings where id = ${id} for update`;
  if (!listing) throw new Refusal('marketGone');
  return listing;
}

const removeListing = ({ sql }: Pick<Call, 'sql'>, { id }: Listing) =>
  sql`delete from listings where id = ${id}`;

export const MARKET: Answers<'market' | 'sell' | 'buy' | 'withdraw' | 'collectGold'> = {
  async market(call, { region, view, family }) {
    const { sql, character } = call;
    const [held] = await sql<{ gold: number }[]>`
      select gold from held_gold where character = ${character.id} and region = ${region}`;
    const goldHeld = held?.gold ?? 0;
    if (view === 'orders') return { rows: await ordersPage(call, region, character.id), goldHeld };
    if (view === 'auctions') return { rows: await auctionsPage(call, region, character.id), goldHeld };
    const page =
      view === 'mine'
        ? sql`account = ${character.account}`
        : sql`view = ${view} ${family === '' ? sql`` : sql`and family = ${family}`}`;
    const rows = await sql<(Listing & { readonly owner: string; readonly mine: boolean })[]>`
      select listings.*, characters.name as owner, account = ${character.account} as mine
      from listings join characters on characters.id = listings.character
      where region = ${region} and ${page} order by listings.at desc limit ${PAGE_ROWS}`;
    return {
      rows: rows.map(({ id, item, owner, map, price, mine }) => ({
        id,
        item,
        owner,
        map,
        price,
        currency: 'gold',
        ...(mine ? { mine } : {}),
      })),
      goldHeld,
    };
  },

  async sell(call, { item, price, region, map }) {
    const { sql, now } = call;
    const character = call.character.id;
    refuseUnlisted(item);
    checkPrice(price);
    await lock(call, character);
    const [own] = await sql<
      { count: number }[]
    >`select count(*) from listings where character = ${character}`;
    if ((own?.count ?? 0) >= MAX_LISTINGS) throw new Refusal('marketListingsMax', { max: MAX_LISTINGS });
    const settled = await settle(call, character, goods(item), NO_GOODS, 'badHeld');
    await sql`
      insert into listings (id, character, region, map, item, view, family, price, at)
      values (${newId()}, ${character}, ${region}, ${map}, ${sql.typed.json(item)},
        ${viewOf(item)}, ${item.group}, ${price}, ${now})`;
    return settled;
  },

  async buy(call, asked) {
    const { sql, character } = call;
    const listing = await lockListing(call, asked.listing);
    const { price, region, item, character: seller } = listing;
    if (seller === character.id) throw new Refusal('marketOwn');
    if (asked.price !== price) throw new Refusal('marketPriceMoved');
    await removeListing(call, listing);
    await sql`
      insert into held_gold (character, region, gold)
      values (${seller}, ${region}, ${afterTax(price)})
      on conflict (character, region) do update set gold = held_gold.gold + excluded.gold`;
    return settle(call, character.id, gold(price), goods(item), 'realmGold');
  },

  async withdraw(call, asked) {
    const { character } = call;
    const listing = await lockListing(call, asked.listing);
    if (listing.character !== character.id) throw new Refusal('marketNotYours');
    await removeListing(call, listing);
    return settle(call, character.id, NO_GOODS, goods(listing.item), 'busy');
  },

  async collectGold(call, { region }) {
    const { sql, character } = call;
    const [held] = await sql<{ gold: number }[]>`
      delete from held_gold where character = ${character.id} and region = ${region} returning gold`;
    if (!held || held.gold <= 0) throw new Refusal('marketGoldNone');
    const settled = await settle(call, character.id, NO_GOODS, gold(held.gold), 'busy');
    return { gold: held.gold, ...settled };
  },
};
