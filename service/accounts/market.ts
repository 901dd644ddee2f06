/** The market: pieces lie with the service until somebody buys them or they are taken back; gold waits to be collected. */

import { plainText, textOf, wholeUpTo } from '../../src/core/loose';
import type { ItemRecord } from '../../src/rules/items/item';
import { afterTax, viewOf } from '../../src/rules/online/market';
import { NO_GOODS } from '../../src/rules/online/trade';
import { DEAREST, gold, goods, pieceOf, settle } from './counter';
import { auctionsPage, ordersPage } from './orders';
import { accountOf, type Call, type Handlers, locked, played, Refusal } from './requests';
import { newId } from './secrets';

const MOST = 20;
/** Rows of a page. */
const PAGE = 300;

interface Listing {
  readonly id: string;
  readonly character: string;
  readonly region: string;
  readonly map: number;
  readonly item: ItemRecord;
  readonly price: number;
}

/** The listing, held until this request ends: whoever comes second finds it gone. */
async function listingOf({ sql, body }: Call): Promise<Listing> {
  const [listing] = await sql<
    Listing[]
  >`select * from listings where id = ${textOf(body['listing'])} for update`;
  if (!listing) throw new Refusal('marketGone');
  return listing;
}

const takeDown = ({ sql }: Call, { id }: Listing) => sql`delete from listings where id = ${id}`;

export const MARKET: Handlers = {
  questions: {
    async market(call) {
      const { sql, body } = call;
      const account = await accountOf(call);
      const region = textOf(body['region']);
      const [view, family] = [textOf(body['view']), textOf(body['family'])];
      const [held] = await sql<{ gold: number }[]>`
        select held_gold.gold from held_gold join characters on characters.id = character
        where character = ${textOf(body['character'])} and account = ${account.id} and region = ${region}`;
      const goldHeld = held?.gold ?? 0;
      const own = textOf(body['character']);
      if (view === 'orders') return { rows: await ordersPage(call, region, own), goldHeld };
      if (view === 'auctions') return { rows: await auctionsPage(call, region, own), goldHeld };
      const page =
        view === 'mine'
          ? sql`account = ${account.id}`
          : sql`view = ${view} ${family === '' ? sql`` : sql`and family = ${family}`}`;
      const rows = await sql<(Listing & { readonly owner: string; readonly mine: boolean })[]>`
        select listings.*, characters.name as owner, account = ${account.id} as mine
        from listings join characters on characters.id = listings.character
        where region = ${region} and ${page} order by listings.at desc limit ${PAGE}`;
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
  },

  changes: {
    async sell(call) {
      const { sql, body, now } = call;
      const { id: character } = await played(call, body['character']);
      const item = pieceOf(call);
      const price = wholeUpTo(body['price'], DEAREST);
      if (!price) throw new Refusal('badPrice', { max: DEAREST });
      await locked(call, character);
      const [own] = await sql<
        { count: number }[]
      >`select count(*) from listings where character = ${character}`;
      if ((own?.count ?? 0) >= MOST) throw new Refusal('marketListingsMax', { max: MOST });
      const settled = await settle(call, character, goods(item), NO_GOODS, 'badHeld');
      const map = wholeUpTo(body['map'], 0xffffffff) ?? 0;
      await sql`
        insert into listings (id, character, region, map, item, view, family, price, at)
        values (${newId()}, ${character}, ${plainText(body['region'], 40)}, ${map}, ${sql.typed.json(item)},
          ${viewOf(item)}, ${item.group}, ${price}, ${now})`;
      return settled;
    },

    async buy(call) {
      const { sql } = call;
      const { id: character } = await played(call, call.body['character']);
      const listing = await listingOf(call);
      const { price, region, item, character: seller } = listing;
      if (seller === character) throw new Refusal('marketOwn');
      if (call.body['price'] !== price) throw new Refusal('marketPriceMoved');
      await takeDown(call, listing);
      await sql`
        insert into held_gold (character, region, gold)
        values (${seller}, ${region}, ${afterTax(price)})
        on conflict (character, region) do update set gold = held_gold.gold + excluded.gold`;
      return settle(call, character, gold(price), goods(item), 'realmGold');
    },

    async withdraw(call) {
      const { id: character } = await played(call, call.body['character']);
      const listing = await listingOf(call);
      if (listing.character !== character) throw new Refusal('marketNotYours');
      await takeDown(call, listing);
      return settle(call, character, NO_GOODS, goods(listing.item), 'busy');
    },

    async collectGold(call) {
      const { sql, body } = call;
      const { id: character } = await played(call, body['character']);
      const [held] = await sql<{ gold: number }[]>`
        delete from held_gold where character = ${character} and region = ${textOf(body['region'])} returning gold`;
      if (!held || held.gold <= 0) throw new Refusal('marketGoldNone');
      const settled = await settle(call, character, NO_GOODS, gold(held.gold), 'busy');
      return { gold: held.gold, ...settled };
    },
  },
};
