/** The shared world's market as a board asks for it. */

import { intUpTo, isRecord, plainText, type UnknownRecord } from '../../core/loose';
import type { ItemGroup, ItemRecord } from '../../rules/items/item';
import { readItemRecord } from '../../rules/items/readItem';
import type { MarketView } from '../../rules/online/market';
import type { OwnBody } from './accountService';

/** A piece that hangs on a board. */
export interface Listing {
  readonly id: string;
  readonly item: ItemRecord;
  readonly owner: string;
  /** The place where it lies, by its number on the map. */
  readonly map: number | null;
  readonly price: number;
  readonly mine: boolean;
  /** Pieces that are still looked for; null for what is sold. */
  readonly count: number | null;
  /** Of an auction: minutes until it ends, whether somebody has bid, and whether it was oneself. */
  readonly auction: { readonly minutes: number; readonly bid: boolean; readonly leads: boolean } | null;
  /** How often it was reported; for moderators only. */
  readonly reports: number | null;
}

export interface MarketState {
  readonly view: MarketView;
  readonly family: ItemGroup | '';
  readonly tier?: number | null;
  readonly materials?: readonly string[] | null;
  readonly currency: 'silver' | 'gold';
  /** Paging and filters of the page itself. */
  readonly fields?: UnknownRecord;
  /** Pieces that the player's own page covers. */
  readonly pieces?: readonly string[];
}

export interface MarketBoard {
  readonly region: string;
  readonly hubs: readonly number[];
}

/** What the service is asked for a page; silver is what it takes when nothing is said. */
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
    ...(view === 'materials' && materials ? { materials } : {}),
    ...(currency === 'gold' ? { currency } : {}),
  };
}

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
        map: intUpTo(row['map'], 0xffffffff),
        price,
        mine: row['mine'] === true,
        count: intUpTo(row['count'], 1000),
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

/** Keeps the rows in whose name, owner and town every word of the query stands. */
export function searchListings<Row extends Pick<Listing, 'item' | 'owner' | 'map'>>(
  rows: readonly Row[],
  query: string,
  { nameOf = () => '', townOf = () => '' }: SearchWords = {},
): readonly Row[] {
  const words = query.toLowerCase().split(/\s+/).filter(Boolean);
  if (words.length === 0) return rows;
  return rows.filter((row) => {
    let text = '';
    try {
      text = `${nameOf(row.item)} ${row.owner} ${row.map === null ? '' : townOf(row.map)}`.toLowerCase();
    } catch {
      // What has no name is found by none.
    }
    return words.every((word) => text.includes(word));
  });
}
