/** Requests and listings of the shared world's market. */

import { intUpTo, isRecord, plainText, recordsOf, type UnknownRecord } from '../../core/loose';
import { QUALITIES } from '../../rules/crafts/professions';
import type { ItemGroup, ItemRecord } from '../../rules/items/item';
import { readItemRecord } from '../../rules/items/readItem';
import { type Currency, MARKET_VIEWS, MAX_ORDERED, type MarketView } from '../../rules/online/market';
import type { Wanted } from '../../rules/online/wanted';
import { searchable } from '../../text/searchable';
import type { OwnBody } from './accountService';

/** A row on a market board. */
export interface Listing {
  readonly id: string;
  readonly item: ItemRecord;
  readonly owner: string;
  readonly region: string;
  /** Map id of the town where it was listed. */
  readonly map: number | null;
  readonly price: number;
  readonly currency: Currency;
  readonly mine: boolean;
  /** Of any character of the player's account. */
  readonly ofAccount: boolean;
  /** For a buy order: what it asks for, and how many it still needs. */
  readonly wanted: (Wanted & { readonly count: number }) | null;
  /** For an auction: minutes until it ends, whether there is a bid, and whether the player has the highest. */
  readonly auction: { readonly minutes: number; readonly bid: boolean; readonly leads: boolean } | null;
  /** Number of reports; only for moderators. */
  readonly reports: number | null;
}

export interface MarketState {
  readonly view: MarketView;
  readonly family: ItemGroup | '';
  readonly tier?: number | null;
  readonly materials?: readonly number[] | null;
  readonly currency: Currency;
  /** Paging and filters of the page itself. */
  readonly fields?: UnknownRecord;
  /** The pieces on the player's own page. */
  readonly pieces?: readonly string[];
}

export interface MarketBoard {
  readonly region: string;
  readonly hubs: readonly number[];
}

/** The body of a request for a page. Silver is the default currency, so it is left out. */
export function marketRequest(
  state: MarketState,
  { region, hubs }: MarketBoard,
): UnknownRecord & OwnBody<'market'> {
  const { view, family, tier, materials, currency, fields, pieces } = state;
  return {
    region,
    hubs,
    view,
    ...(view === 'mine' ? {} : { family }),
    ...fields,
    ...(view === 'mine' ? { pieces: pieces ?? [] } : {}),
    ...(view === 'materials' && tier != null ? { tier } : {}),
    ...(view === 'materials' && materials ? { materials: [...materials] } : {}),
    ...(currency === 'gold' ? { currency } : {}),
  };
}

/** Pieces on a page, by currency. */
export interface PageCount {
  readonly view: MarketView;
  readonly currency: Currency;
  readonly count: number;
}

export interface MarketPage {
  readonly rows: readonly Listing[];
  /** The service has more of them. */
  readonly more: boolean;
  readonly counts: readonly PageCount[];
  /** Gold from the player's sales, here and in other regions. */
  readonly goldHeld: number;
  readonly goldElsewhere: readonly { readonly region: string; readonly gold: number }[];
}

const gold = (value: unknown): number => intUpTo(value, Number.MAX_SAFE_INTEGER) ?? 0;
const currencyOf = (value: unknown): Currency => (value === 'silver' ? 'silver' : 'gold');

export const readMarketPage = (answer: UnknownRecord): MarketPage => ({
  rows: readListings(answer['rows']),
  more: answer['more'] === true,
  counts: recordsOf(answer['counts']).flatMap(({ view, currency, count }) => {
    const known = MARKET_VIEWS.find((one) => one === view);
    return known ? [{ view: known, currency: currencyOf(currency), count: gold(count) }] : [];
  }),
  goldHeld: gold(answer['goldHeld']),
  goldElsewhere: recordsOf(answer['goldElsewhere']).map((held) => ({
    region: plainText(held['region'], 40),
    gold: gold(held['gold']),
  })),
});

export function readListings(value: unknown): readonly Listing[] {
  if (!Array.isArray(value)) return [];
  return value.flatMap((row: unknown) => {
    if (!isRecord(row) || typeof row['id'] !== 'string') return [];
    const item = readItemRecord(row['item']);
    const price = intUpTo(row['price'], 1e9);
    if (!item || price === null) return [];
    return [
      {
        id: row['id'],
        item,
        owner: plainText(row['owner'], 60),
        region: plainText(row['region'], 40),
        map: intUpTo(row['map'], 0xffffffff),
        price,
        currency: currencyOf(row['currency']),
        mine: row['mine'] === true,
        ofAccount: row['ofAccount'] === true,
        wanted:
          'count' in row
            ? {
                item,
                count: intUpTo(row['count'], MAX_ORDERED) ?? 0,
                quality: intUpTo(row['quality'], QUALITIES.length - 1) ?? 0,
                condition: intUpTo(row['condition'], 100) ?? 0,
              }
            : null,
        auction:
          'minutes' in row
            ? {
                minutes: intUpTo(row['minutes'], 1e6) ?? 0,
                bid: row['bid'] === true,
                leads: row['leads'] === true,
              }
            : null,
        reports: intUpTo(row['reports'], 1e6),
      },
    ];
  });
}

export interface SearchWords {
  readonly nameOf?: (item: ItemRecord) => string;
  readonly townOf?: (map: number) => string;
}

/** Rows whose name, owner and town together contain every word of the query. */
export function searchListings<Row extends Pick<Listing, 'item' | 'owner' | 'map'>>(
  rows: readonly Row[],
  query: string,
  { nameOf = () => '', townOf = () => '' }: SearchWords = {},
): readonly Row[] {
  const words = searchable(query).split(/\s+/).filter(Boolean);
  if (words.length === 0) return rows;
  return rows.filter((row) => {
    let text = '';
    try {
      text = searchable(`${nameOf(row.item)} ${row.owner} ${row.map === null ? '' : townOf(row.map)}`);
    } catch {
      // Items without a name are never found.
    }
    return words.every((word) => text.includes(word));
  });
}
