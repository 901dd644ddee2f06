/**
 * The market. The service holds listed pieces until they are sold or withdrawn. Silver from sales goes to the seller at
 * once, gold waits at the market of its region.
 */

import type { UnknownRecord } from '../../src/core/loose';
import { MATERIALS_OF_WORK } from '../../src/rules/crafts/stores';
import type { ItemRecord } from '../../src/rules/items/item';
import {
  afterTax,
  type Currency,
  MARKET_PAGE_ROWS,
  searchedName,
  viewOf,
} from '../../src/rules/online/market';
import { NO_GOODS } from '../../src/rules/online/trade';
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
import { endAuctions } from './orders';
import { type Answers, type Call, lock, Refusal } from './requests';
import { newId } from './secrets';

const MAX_LISTINGS = 20;
const [HOUR_MS, REPORTS_PER_HOUR] = [3_600_000, 6];

interface Listing {
  readonly id: string;
  readonly character: string;
  readonly region: string;
  readonly item: ItemRecord;
  readonly currency: Currency;
  readonly price: number;
}

/** A row of `market_rows`, with its owner. */
interface Row extends Listing {
  readonly kind: 'piece' | 'order' | 'auction';
  readonly map: number;
  readonly count: number | null;
  readonly quality: number;
  readonly condition: number;
  readonly bid: boolean;
  readonly bidder: string | null;
  readonly ends: number | null;
  readonly owner: string;
  readonly account: string;
  readonly reports: number | null;
}

/** Locks the listing until the request ends. A second buyer waits, and then finds it gone. */
async function lockListing({ sql }: Pick<Call, 'sql'>, id: string): Promise<Listing> {
  const [listing] = await sql<Listing[]>`select * from listings where id = ${id} for update`;
  if (!listing) throw new Refusal('marketGone');
  return listing;
}

const removeListing = ({ sql }: Pick<Call, 'sql'>, { id }: Listing) =>
  sql`delete from listings where id = ${id}`;

/** Pieces on each page, so that the game can open one that is not empty. */
const countRows = (sql: Query, region: string, now: number) => sql<UnknownRecord[]>`
  select view, currency, count(*)::int as count from market_rows
  where region = ${region} and (ends is null or ends > ${now}) group by view, currency`;

const contains = (text: string): string => `%${text.toLowerCase().replace(/[\\%_]/g, '\\$&')}%`;

export const MARKET: Answers<'market' | 'sell' | 'buy' | 'withdraw' | 'collectGold' | 'reportListing'> = {
  async market(call, { region, view, family, tier, materials, currency, search, page }) {
    const { sql, now, character } = call;
    const [viewer] = await sql<{ mod: boolean }[]>`
      select 'mod' = any(glyphs) as mod from accounts where id = ${character.account}`;
    await endAuctions(sql, now);
    const tierKinds = [...MATERIALS_OF_WORK.values()].filter((material) => material.tier === tier);
    const chosen =
      view === 'mine'
        ? sql`characters.account = ${character.account}`
        : sql`region = ${region} and view = ${view} and currency = ${currency}
            ${family === '' ? sql`` : sql`and family = ${family}`}
            ${tier === null ? sql`` : sql`and template = any(${tierKinds.map(({ index }) => index)})`}
            ${materials.length === 0 ? sql`` : sql`and template = any(${[...materials]})`}`;
    const searched = search.reduce(
      (others, { text, kinds, maps }) => sql`
        ${others} and (market_rows.name like ${contains(text)} or lower(characters.name) like ${contains(text)}
          or template = any(${[...kinds]}) or map = any(${[...maps]}))`,
      sql``,
    );
    const rows = await sql<Row[]>`
      select market_rows.*, characters.name as owner, characters.account, ${
        viewer?.mod ? sql`(select count(*)::int from market_reports where listing = market_rows.id)` : null
      } as reports
      from market_rows join characters on characters.id = market_rows.character
      where (ends is null or ends > ${now}) and ${chosen} ${searched}
      order by ends, at desc, market_rows.id limit ${MARKET_PAGE_ROWS + 1} offset ${page * MARKET_PAGE_ROWS}`;
    const held = await sql<{ region: string; gold: number }[]>`
      select region, gold from held_gold where character = ${character.id} and gold > 0`;
    return {
      rows: rows.slice(0, MARKET_PAGE_ROWS).map((row) => rowFor(row, call)),
      more: rows.length > MARKET_PAGE_ROWS,
      counts: [...(await countRows(sql, region, now))],
      goldHeld: held.find((one) => one.region === region)?.gold ?? 0,
      goldElsewhere: held.filter((one) => one.region !== region),
    };
  },

  async sell(call, { item, price, currency, region, map }) {
    const { sql, now } = call;
    const character = call.character.id;
    refuseUnlisted(item);
    checkPrice(price);
    await checkCurrency(call, currency);
    await lock(call, character);
    const [own] = await sql<
      { count: number }[]
    >`select count(*) from listings where character = ${character}`;
    if ((own?.count ?? 0) >= MAX_LISTINGS) throw new Refusal('marketListingsMax', { max: MAX_LISTINGS });
    const settled = await settle(call, character, goods(item), NO_GOODS, 'badHeld');
    await sql`
      insert into listings (id, character, region, map, item, view, family, currency, price, name, template, at)
      values (${newId()}, ${character}, ${region}, ${map}, ${sql.typed.json(item)}, ${viewOf(item)}, ${item.group},
        ${currency}, ${price}, ${searchedName(item)}, ${item.templateIndex}, ${now})`;
    return settled;
  },

  async buy(call, asked) {
    const { sql, character } = call;
    const listing = await lockListing(call, asked.listing);
    const { price, currency, region, item, character: seller } = listing;
    if (seller === character.id) throw new Refusal('marketOwn');
    if (asked.price !== price) throw new Refusal('marketPriceMoved');
    await checkCurrency(call, currency);
    await lock(call, character.id, seller);
    await removeListing(call, listing);
    const pay = afterTax(price);
    if (currency === 'gold') {
      await sql`
        insert into held_gold (character, region, gold) values (${seller}, ${region}, ${pay})
        on conflict (character, region) do update set gold = held_gold.gold + excluded.gold`;
      await send(call, seller, NO_GOODS, { why: 'waits', item, gold: pay, region });
    } else await send(call, seller, money(pay, currency), { why: 'sold', item });
    return settle(call, character.id, money(price, currency), goods(item), SHORT[currency]);
  },

  async withdraw(call, asked) {
    const listing = await lockListing(call, asked.listing);
    await refuseOthers(call, listing.character);
    await removeListing(call, listing);
    return settle(call, call.character.id, NO_GOODS, goods(listing.item), 'busy');
  },

  async collectGold(call, { region }) {
    const { sql, character } = call;
    const [held] = await sql<{ gold: number }[]>`
      delete from held_gold where character = ${character.id} and region = ${region} returning gold`;
    if (!held || held.gold <= 0) throw new Refusal('marketGoldNone');
    const settled = await settle(call, character.id, NO_GOODS, money(held.gold, 'gold'), 'busy');
    return { gold: held.gold, ...settled };
  },

  /** Counts once for each account. Moderators see the number on the board. */
  async reportListing({ sql, now, character }, { listing }) {
    const { account } = character;
    await sql`select from accounts where id = ${account} for no key update`;
    const [sent] = await sql<{ lately: number }[]>`
      select count(*)::int as lately from market_reports where account = ${account} and at > ${now - HOUR_MS}`;
    if ((sent?.lately ?? 0) >= REPORTS_PER_HOUR) throw new Refusal('rate');
    const about = await sql`select from market_rows where id = ${listing}`;
    if (about.length === 0) throw new Refusal('marketGone');
    await sql`insert into market_reports ${sql({ listing, account, at: now })} on conflict do nothing`;
    return {};
  },
};

function rowFor(row: Row, { now, character }: Call<'character'>): UnknownRecord {
  const { id, kind, item, owner, region, map, price, currency, count, quality, condition, ends, reports } =
    row;
  return {
    ...{ id, item, owner, region, map, price, currency },
    mine: row.character === character.id,
    ofAccount: row.account === character.account,
    ...(kind === 'order' ? { count, quality, condition } : {}),
    ...(ends === null
      ? {}
      : { minutes: Math.floor((ends - now) / 60_000), bid: row.bid, leads: row.bidder === character.id }),
    ...(reports === null ? {} : { reports }),
  };
}
