/** What the relay tells of a card table at which players sit, and what they ask of it. */

import {
  intUpTo,
  isRecord,
  numberOf,
  plainText,
  recordsOf,
  textOf,
  type UnknownRecord,
} from '../../core/loose';
import { CROWNS, type Crown, PLAIN_CROWNS } from '../cards/gambit/army';
import { TABLE_GAMES, type TableGame } from '../cards/online/game';

/** Seconds for each word, and how many may pass unused one after the other. */
export const TURN_SECONDS = 60;
export const IDLE_TURNS = 2;

export interface TableSeat {
  readonly id: string;
  readonly name: string;
  readonly ready: boolean;
  /** Gold that they have put down; 0 for fun. */
  readonly gold: number;
  /** They want it to count for the season. */
  readonly ranked: boolean;
  /** Whose king leads their army: the place in CROWNS. */
  readonly crown: number;
  /** Their line has broken, and their seat waits for them; or they have got up after the game. */
  readonly away: boolean;
}

export interface TableEnd {
  /** How it ended; `idle` when somebody has let the clock run out too often. */
  readonly by: string;
  readonly winner: number | null;
  readonly pot: number;
  /** What the season's board makes of it for oneself: the end of a text key, with the new rating. */
  readonly season: { readonly kept: string; readonly rating: number; readonly change: number } | null;
}

export interface TableState {
  readonly table: string;
  readonly seats: readonly (TableSeat | null)[];
  /** One's own seat; null for whoever watches. */
  readonly you: number | null;
  readonly playing: boolean;
  /** Seats that the table waits for, and the seconds that they have left. */
  readonly due: readonly number[];
  readonly left: number;
  readonly view: UnknownRecord | null;
  readonly end: TableEnd | null;
}

/** The name of a table: the game, and where in the room it stands. */
export const tableName = (game: TableGame, x: number, z: number): string =>
  `${game}:${Math.round(x)}:${Math.round(z)}`;

export function gameOfTable(table: unknown): TableGame | null {
  const [, name] = (typeof table === 'string' && /^(\w+):-?\d{1,6}:-?\d{1,6}$/.exec(table)) || [];
  return TABLE_GAMES.find((game) => game === name) ?? null;
}

/** For the place of a crown as it came over the line: null for none that there is. */
export const readCrown = (raw: unknown): number | null => intUpTo(raw, CROWNS.length - 1);

/** The kings of a battle, as one sees it: one's own first. */
export function crownsOf({ seats, you }: Pick<TableState, 'seats' | 'you'>): readonly [Crown, Crown] {
  const own = you ?? 0;
  const crownAt = (seat: number, plain: Crown) => CROWNS[seats[seat]?.crown ?? -1] ?? plain;
  return [crownAt(own, PLAIN_CROWNS[0]), crownAt(1 - own, PLAIN_CROWNS[1])];
}

export function readTableState(raw: UnknownRecord): TableState | null {
  const { table, view, end } = raw;
  if (gameOfTable(table) === null || !Array.isArray(raw['seats'])) return null;
  const seats = (raw['seats'] as unknown[]).slice(0, 8).map((seat): TableSeat | null => {
    if (!isRecord(seat)) return null;
    return {
      id: textOf(seat['id']),
      name: plainText(seat['name'], 40),
      ready: seat['ready'] === true,
      gold: numberOf(seat['gold']),
      ranked: seat['ranked'] === true,
      crown: readCrown(seat['crown']) ?? 0,
      away: seat['away'] === true,
    };
  });
  const [season] = isRecord(end) ? recordsOf([end['season']]) : [];
  return {
    table: textOf(table),
    seats,
    you: intUpTo(raw['you'], 8),
    playing: raw['playing'] === true,
    due: Array.isArray(raw['due']) ? raw['due'].map(Number) : [],
    left: numberOf(raw['left']),
    view: isRecord(view) ? view : null,
    end: isRecord(end)
      ? {
          by: textOf(end['by']),
          winner: intUpTo(end['winner'], 8),
          pot: numberOf(end['pot']),
          season: season
            ? {
                kept: textOf(season['kept']),
                rating: numberOf(season['rating']),
                change: numberOf(season['change']),
              }
            : null,
        }
      : null,
  };
}
