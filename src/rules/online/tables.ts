/** Messages between the relay and players at a card table. */

import {
  intUpTo,
  isRecord,
  numberOf,
  plainText,
  recordsOf,
  textOf,
  type UnknownRecord,
} from '../../core/loose';
import { CROWNS, type Crown, DEFAULT_CROWNS } from '../cards/gambit/army';
import { isPlayable } from '../cards/nimbrel/cardSet';
import { TABLE_GAMES, type TableGame } from '../cards/online/game';

/** Seconds for each turn, and how many turns in a row a player may miss. */
export const TURN_SECONDS = 60;
export const IDLE_TURNS = 2;

export interface TableSeat {
  readonly id: string;
  readonly name: string;
  readonly ready: boolean;
  /** Gold at stake; 0 for a game without stakes. */
  readonly gold: number;
  /** The loser pays one card of their deck. */
  readonly forCard: boolean;
  /** The player wants the game to count for the season. */
  readonly ranked: boolean;
  /** The king that leads their army: an index in CROWNS. */
  readonly crown: number;
  /** The player's connection is lost and the seat is kept, or they have got up after the game. */
  readonly away: boolean;
}

export interface TableEnd {
  /** How it ended. `idle`: a player has missed too many turns. */
  readonly by: string;
  readonly winner: number | null;
  readonly pot: number;
  /** The card that the loser has paid. */
  readonly card: string | null;
  /** Effect on the player's rating; `kept` is the end of a text key. */
  readonly season: { readonly kept: string; readonly rating: number; readonly change: number } | null;
}

export interface TableState {
  readonly table: string;
  readonly seats: readonly (TableSeat | null)[];
  /** The player's own seat; null for spectators. */
  readonly you: number | null;
  readonly playing: boolean;
  /** Seats whose turn it is, and the seconds that they have left. */
  readonly due: readonly number[];
  readonly left: number;
  readonly view: UnknownRecord | null;
  readonly end: TableEnd | null;
}

/** Name of a table: the game, and its position in the room. */
export const tableName = (game: TableGame, x: number, z: number): string =>
  `${game}:${Math.round(x)}:${Math.round(z)}`;

export function gameOfTable(table: unknown): TableGame | null {
  const [, name] = (typeof table === 'string' && /^(\w+):-?\d{1,6}:-?\d{1,6}$/.exec(table)) || [];
  return TABLE_GAMES.find((game) => game === name) ?? null;
}

/** A received index in CROWNS; null if it is not valid. */
export const readCrown = (raw: unknown): number | null => intUpTo(raw, CROWNS.length - 1);

/** The kings of a battle, the player's own first. */
export function crownsOf({ seats, you }: Pick<TableState, 'seats' | 'you'>): readonly [Crown, Crown] {
  const own = you ?? 0;
  const crownAt = (seat: number, plain: Crown) => CROWNS[seats[seat]?.crown ?? -1] ?? plain;
  return [crownAt(own, DEFAULT_CROWNS[0]), crownAt(1 - own, DEFAULT_CROWNS[1])];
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
      forCard: seat['forCard'] === true,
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
          card: isPlayable(textOf(end['card'])) ? textOf(end['card']) : null,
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
