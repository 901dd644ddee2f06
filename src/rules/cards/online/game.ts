/**
 * Games between players. A referee that all of them trust runs the game: it keeps the cards, receives
 * actions, and sends each player only what they may see.
 */

import type { UnknownRecord } from '../../../core/loose';

export const TABLE_GAMES = ['holdem', 'nimbrel', 'gambit'] as const;
export type TableGame = (typeof TABLE_GAMES)[number];

/** Maximum number of players. */
export const SEATS: Readonly<Record<TableGame, number>> = { holdem: 5, nimbrel: 2, gambit: 2 };

export interface GameEnd {
  readonly how: string;
  readonly winner: number | null;
}

/**
 * Payouts of a game with two equal stakes: the winner gets both; without a winner everybody gets theirs back.
 */
export const potOfTwo = (stake: number, end: GameEnd | null): readonly number[] => {
  const winner = end?.winner ?? null;
  return [0, 1].map((seat) => (winner === null ? stake : winner === seat ? stake * 2 : 0));
};

export interface Referee {
  /** Seats whose action is awaited. */
  readonly due: readonly number[];
  /** Rises with each turn, whose time begins then. A turn may have several actions. */
  readonly turns: number;
  readonly end: GameEnd | null;
  /** Gold that each seat gets if the game ends now. A player who left has already received theirs. */
  readonly payouts: readonly number[];
  /** Returns false if the action is not allowed now. */
  act(seat: number, action: UnknownRecord): boolean;
  /** The player's time has run out. */
  lapse(seat: number): void;
  /** A player leaves. Returns the gold that they take with them. */
  leave(seat: number): number;
  /** For games with simultaneous turns: all awaited players have run out of time for good. */
  letGo?(): void;
  /** The game as a seat may see it; null for spectators. */
  view(seat: number | null): UnknownRecord;
}
