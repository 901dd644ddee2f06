/**
 * Games that players play against each other. Whoever all of them trust keeps the game: it holds the cards, hears what
 * each wants to do, and tells each only what they may see.
 */

import type { UnknownRecord } from '../../../core/loose';

export const TABLE_GAMES = ['holdem', 'nimbrel', 'gambit'] as const;
export type TableGame = (typeof TABLE_GAMES)[number];

/** Who may sit down to it. */
export const SEATS: Readonly<Record<TableGame, number>> = { holdem: 5, nimbrel: 2, gambit: 2 };

export interface GameEnd {
  readonly how: string;
  readonly winner: number | null;
}

/** Of two who have put down the same: the winner has it all, and without one everybody has their own. */
export const potOfTwo = (stake: number, end: GameEnd | null): readonly number[] => {
  const winner = end?.winner ?? null;
  return [0, 1].map((seat) => (winner === null ? stake : winner === seat ? stake * 2 : 0));
};

export interface Referee {
  /** The seats that the table waits for. */
  readonly due: readonly number[];
  readonly end: GameEnd | null;
  /** What each seat takes home of the gold that was put down, as the game stands; whoever has left before has theirs. */
  readonly payouts: readonly number[];
  /** False for what a seat may not do now. */
  act(seat: number, action: UnknownRecord): boolean;
  /** Somebody has let the clock run out. */
  lapse(seat: number): void;
  /** Somebody gets up; answers the gold that goes with them. */
  leave(seat: number): number;
  /** All whom the table waits for have let the clock run out for good, where they lay their cards at the same time. */
  letGo?(): void;
  /** The game as a seat sees it; null for whoever watches. */
  view(seat: number | null): UnknownRecord;
}
