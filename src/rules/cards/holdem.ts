/** Rules of a hand of Hold'em: two cards for each player, five shared ones, and four rounds of betting. */

import type { RandomSource } from '../../core/random';
import { type Card, DECK, handValue, shuffled } from './deck';
import { splitSidePots } from './sidePots';

export interface HandSeat {
  readonly cards: readonly Card[];
  /** Gold that is not in the pot. */
  stack: number;
  /** Gold put in since the deal, and in this round. */
  paid: number;
  bet: number;
  folded: boolean;
  /** Has acted since the last full raise: may call more, but not raise again. */
  answered: boolean;
}

export interface Hand {
  readonly seats: readonly HandSeat[];
  readonly dealer: number;
  readonly bigBlind: number;
  readonly deck: Card[];
  readonly board: Card[];
  /** The bet to match, and the minimum raise. */
  bet: number;
  raise: number;
  /** The seat whose turn it is; null once the hand is over. */
  turn: number | null;
  /** What each seat wins from the pots at the end. */
  won: readonly number[];
}

export type Move = 'fold' | 'call' | { readonly raiseTo: number };

export interface Choices {
  /** Gold needed to stay in, at most the whole stack; 0 to check. */
  readonly call: number;
  /** Range of bets for a raise; null if the player cannot raise. */
  readonly raise: { readonly least: number; readonly most: number } | null;
}

const BOARD = 5;

/** Every player with gold takes part. */
export function dealHand(
  stacks: readonly number[],
  dealer: number,
  bigBlind: number,
  random: RandomSource,
): Hand {
  const deck = shuffled(DECK, random);
  const seats = stacks.map((stack) => ({
    cards: stack > 0 ? deck.splice(0, 2) : [],
    stack,
    paid: 0,
    bet: 0,
    folded: stack <= 0,
    answered: false,
  }));
  const hand: Hand = {
    seats,
    dealer,
    bigBlind,
    deck,
    board: [],
    bet: bigBlind,
    raise: bigBlind,
    turn: dealer,
    won: [],
  };
  const playing = seatsAfter(hand, dealer).filter((seat) => !seats[seat]!.folded);
  if (playing.length < 2) throw new Error('[cards] a hand takes two');
  // With two players, the dealer pays the small blind.
  const small = playing.length === 2 ? playing.at(-1)! : playing[0]!;
  const big = playing[(playing.indexOf(small) + 1) % playing.length]!;
  pay(seats[small]!, Math.ceil(bigBlind / 2));
  pay(seats[big]!, bigBlind);
  nextTurn(hand, big);
  return hand;
}

export const potOf = ({ seats }: Hand): number => seats.reduce((sum, { paid }) => sum + paid, 0);

export function choicesOf(hand: Hand, seat: number): Choices {
  const { stack, bet, answered } = hand.seats[seat]!;
  const call = Math.min(stack, Math.max(0, hand.bet - bet));
  const most = bet + stack;
  const may = !answered && most > hand.bet && hasRival(hand, seat);
  return { call, raise: may ? { least: Math.min(most, hand.bet + hand.raise), most } : null };
}

/** Plays a move for the seat whose turn it is. A move that is not allowed becomes the closest one that is. */
export function play(hand: Hand, move: Move): void {
  const { turn } = hand;
  if (turn === null) return;
  const seat = hand.seats[turn]!;
  const { call, raise } = choicesOf(hand, turn);
  if (move === 'fold') seat.folded = true;
  else if (move === 'call' || !raise) pay(seat, call);
  else {
    const to = Math.max(raise.least, Math.min(raise.most, Math.floor(move.raiseTo)));
    const by = to - hand.bet;
    pay(seat, to - seat.bet);
    hand.bet = to;
    if (by >= hand.raise) {
      hand.raise = by;
      for (const other of hand.seats) other.answered = false;
    }
  }
  seat.answered = true;
  nextTurn(hand, turn);
}

function pay(seat: HandSeat, gold: number): void {
  const paid = Math.min(gold, seat.stack);
  seat.stack -= paid;
  seat.paid += paid;
  seat.bet += paid;
}

function seatsAfter({ seats }: Hand, seat: number): number[] {
  return seats.map((_, at) => (seat + 1 + at) % seats.length);
}

/** Whether another player can still respond to a bet. */
const hasRival = ({ seats }: Hand, own: number): boolean =>
  seats.some(({ folded, stack }, seat) => seat !== own && !folded && stack > 0);

function mustAct(hand: Hand, seat: number): boolean {
  const { folded, stack, bet, answered } = hand.seats[seat]!;
  return !folded && stack > 0 && (bet < hand.bet || (!answered && hasRival(hand, seat)));
}

/**
 * Finds the next player. When all have acted, deals more shared cards; after the last of them, the pots are
 * paid out.
 */
function nextTurn(hand: Hand, after: number): void {
  let from = after;
  while (hand.seats.filter(({ folded }) => !folded).length > 1) {
    const next = seatsAfter(hand, from).find((seat) => mustAct(hand, seat));
    if (next !== undefined) {
      hand.turn = next;
      return;
    }
    if (hand.board.length === BOARD) break;
    hand.board.push(...hand.deck.splice(0, hand.board.length === 0 ? 3 : 1));
    for (const seat of hand.seats) {
      seat.bet = 0;
      seat.answered = false;
    }
    hand.bet = 0;
    hand.raise = hand.bigBlind;
    from = hand.dealer;
  }
  hand.turn = null;
  hand.won = winnings(hand);
}

function winnings(hand: Hand): number[] {
  const { seats, board, dealer } = hand;
  const won = seats.map(() => 0);
  const worth = seats.map(({ cards, folded }) => (folded ? 0 : handValue([...cards, ...board])));
  const pots = splitSidePots(
    seats.map(({ paid }) => paid),
    seats.map(({ folded }) => folded),
  );
  // The blinds may have left, and all others have folded but one who has not paid yet.
  const playing = seats.flatMap(({ folded }, seat) => (folded ? [] : [seat]));
  for (const pot of pots) {
    const { amount } = pot;
    const eligible = pot.eligible.length > 0 ? pot.eligible : playing;
    const best = Math.max(...eligible.map((seat) => worth[seat]!));
    const winners = seatsAfter(hand, dealer).filter(
      (seat) => eligible.includes(seat) && worth[seat] === best,
    );
    // Coins that cannot be divided go to the first players after the dealer.
    const odd = amount % winners.length;
    for (const [at, seat] of winners.entries())
      won[seat]! += Math.floor(amount / winners.length) + Number(at < odd);
  }
  return won;
}
