/** Actions at a Hold'em table, as all players see them. */

import { choicesOf, type Hand, type Move, play } from './holdem';

export type ActionName = 'fold' | 'check' | 'call' | 'raise' | 'allIn';

export interface LastAction {
  readonly word: ActionName;
  /** The bet after the action. */
  readonly bet: number;
}

/** These stay visible until the next hand is dealt. */
const LASTING: readonly ActionName[] = ['fold', 'allIn'];

/** Plays a move for the current seat, and records the last action of each seat in `said`. */
export function playAndRecord(hand: Hand, move: Move, said: (LastAction | null)[]): void {
  const turn = hand.turn!;
  const { call } = choicesOf(hand, turn);
  const [before, board] = [hand.bet, hand.board.length];
  const seat = hand.seats[turn]!;
  const { bet, paid } = seat;
  play(hand, move);
  const now = bet + seat.paid - paid;
  const word = (): ActionName => {
    if (seat.folded) return 'fold';
    if (seat.stack === 0) return 'allIn';
    if (now > before) return 'raise';
    return call > 0 ? 'call' : 'check';
  };
  if (hand.board.length > board)
    for (const [at, one] of said.entries()) if (one && !LASTING.includes(one.word)) said[at] = null;
  said[turn] = { word: word(), bet: now };
}
