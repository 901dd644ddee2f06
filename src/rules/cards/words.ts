/** What those at a Hold'em table say, as everybody hears it. */

import { choicesOf, type Hand, type Move, play } from './holdem';

export type Word = 'fold' | 'check' | 'call' | 'raise' | 'allIn';

export interface Said {
  readonly word: Word;
  /** Up to which bet. */
  readonly bet: number;
}

/** Words that hold until the next cards are dealt. */
const LASTING: readonly Word[] = ['fold', 'allIn'];

/** Plays for whoever's turn it is, and notes by seat what everybody has said last in this round. */
export function playAloud(hand: Hand, move: Move, said: (Said | null)[]): void {
  const turn = hand.turn!;
  const { call } = choicesOf(hand, turn);
  const [before, board] = [hand.bet, hand.board.length];
  const seat = hand.seats[turn]!;
  const { bet, paid } = seat;
  play(hand, move);
  const now = bet + seat.paid - paid;
  const word = (): Word => {
    if (seat.folded) return 'fold';
    if (seat.stack === 0) return 'allIn';
    if (now > before) return 'raise';
    return call > 0 ? 'call' : 'check';
  };
  if (hand.board.length > board)
    for (const [at, one] of said.entries()) if (one && !LASTING.includes(one.word)) said[at] = null;
  said[turn] = { word: word(), bet: now };
}
