/**
 * Hold'em between players: one hand after the other, until one player has all the gold or nobody else is
 * left.
 */

import { isNumber, isRecord, type UnknownRecord } from '../../../core/loose';
import type { RandomSource } from '../../../core/random';
import { BUY_IN } from '../cardTable';
import { dealHand, type Hand, type Move } from '../holdem';
import { type LastAction, playAndRecord } from '../lastActions';
import type { GameEnd, Referee } from './game';

/** Chips in a game without gold. */
const FREE_GAME_CHIPS = 100;

/**
 * Gold moves between two places: `#stacks` holds it between hands, and the seats of `#hand` hold
 * it while a hand runs. `#settle` copies it back once a hand is over, and `#next` deals again when
 * nobody is awaited.
 */
export class HoldemReferee implements Referee {
  /** Each move is a turn, and so is the wait for the next hand. */
  turns = 0;
  /**
   * Not updated during a hand, so until `#settle` runs it still shows what each seat had before
   * the deal.
   */
  readonly #stacks: number[];
  readonly #bigBlind: number;
  readonly #gone = new Set<number>();
  /** Seats that want the next hand. */
  readonly #ready = new Set<number>();
  /** Last action of each seat in this round. */
  readonly #said: (LastAction | null)[];
  #hand: Hand;
  /**
   * Keeps a finished hand from being paid twice; `#next` resets it with each deal.
   */
  #settled = false;

  constructor(
    seats: number,
    private readonly gold: number,
    private readonly random: RandomSource,
  ) {
    const stack = gold || FREE_GAME_CHIPS;
    this.#said = Array.from({ length: seats }, () => null);
    this.#stacks = Array.from({ length: seats }, () => stack);
    // Fixed by the starting stack for the whole game, and never below 2 however small the stack
    // is.
    this.#bigBlind = Math.max(2, Math.floor(stack / BUY_IN.usual));
    this.#hand = dealHand(this.#stacks, Math.floor(random() * seats), this.#bigBlind, random);
    this.#settle();
  }

  get #playing(): readonly number[] {
    return this.#stacks.flatMap((stack, seat) => (stack > 0 && !this.#gone.has(seat) ? [seat] : []));
  }

  get due(): readonly number[] {
    const { turn } = this.#hand;
    if (turn !== null) return [turn];
    return this.end ? [] : this.#playing.filter((seat) => !this.#ready.has(seat));
  }

  /**
   * Null while a hand runs, even if only one player remains, because the pot has not been paid out
   * yet.
   */
  get end(): GameEnd | null {
    const playing = this.#playing;
    if (this.#hand.turn !== null || playing.length > 1) return null;
    return { how: this.#gone.size > 0 ? 'left' : 'won', winner: playing[0] ?? null };
  }

  get payouts(): readonly number[] {
    return this.#stacks.map((stack, seat) => (this.gold > 0 && !this.#gone.has(seat) ? stack : 0));
  }

  act(seat: number, { move }: UnknownRecord): boolean {
    if (!this.due.includes(seat)) return false;
    // Between hands, any action means that the seat is ready; its content is not looked at.
    if (this.#hand.turn === null) {
      this.#ready.add(seat);
      this.#next();
      return true;
    }
    const word: Move | null =
      move === 'fold' || move === 'call'
        ? move
        : isRecord(move) && isNumber(move['raiseTo'])
          ? { raiseTo: move['raiseTo'] }
          : null;
    if (word) this.#play(word);
    return word !== null;
  }

  /**
   * Counts one turn, even if several absent players fold after the move.
   */
  #play(move: Move): void {
    this.turns++;
    playAndRecord(this.#hand, move, this.#said);
    // Players who have left fold automatically.
    while (this.#hand.turn !== null && this.#gone.has(this.#hand.turn))
      playAndRecord(this.#hand, 'fold', this.#said);
    this.#settle();
  }

  /** Pays out a finished hand. */
  #settle(): void {
    if (this.#hand.turn !== null || this.#settled) return;
    this.#settled = true;
    // Seats that have left are skipped, since `leave` has already handed over their gold.
    for (const [seat, { stack }] of this.#hand.seats.entries())
      if (!this.#gone.has(seat)) this.#stacks[seat] = stack + (this.#hand.won[seat] ?? 0);
    this.#ready.clear();
  }

  #next(): void {
    // `act` and `leave` both call this. It deals only after the last awaited player is ready or
    // gone; during a hand `due` is not empty, so nothing happens.
    if (this.end || this.due.length > 0) return;
    const { length } = this.#stacks;
    let { dealer } = this.#hand;
    // The loop ends because at least two seats are still playing when `end` is null.
    do dealer = (dealer + 1) % length;
    while (!this.#playing.includes(dealer));
    const stacks = this.#stacks.map((stack, seat) => (this.#gone.has(seat) ? 0 : stack));
    this.#hand = dealHand(stacks, dealer, this.#bigBlind, this.random);
    this.turns++;
    this.#settled = false;
    this.#said.fill(null);
    this.#settle();
  }

  lapse(seat: number): void {
    if (this.#hand.turn === seat) this.#play('fold');
    else this.act(seat, {});
  }

  leave(seat: number): number {
    if (this.#gone.has(seat)) return 0;
    // During a hand, only the chips not yet bet go along. Someone who began with 200 and has bet
    // 10 leaves with 190, and the 10 stay in the pot.
    const inHand = this.#hand.turn === null ? this.#stacks[seat]! : this.#hand.seats[seat]!.stack;
    // Must come before the play below, so that a hand which ends there does not pay this seat as
    // well.
    this.#gone.add(seat);
    if (this.#hand.turn === seat) this.#play('fold');
    else if (this.#hand.turn !== null) {
      // A move is played for the seat whose turn it is, so a fold out of turn is set directly.
      this.#hand.seats[seat]!.folded = true;
      // The last remaining player does not have to act.
      if (this.#hand.seats.filter(({ folded }) => !folded).length === 1) this.#play('call');
    }
    this.#stacks[seat] = 0;
    this.#next();
    return this.gold > 0 ? inHand : 0;
  }

  /** Seats are rotated, so that every player sees themselves as seat 0. */
  view(seat: number | null): UnknownRecord {
    const first = seat ?? 0;
    const { seats, board, won, turn, dealer, bet, raise, bigBlind } = this.#hand;
    const { length } = seats;
    // With 4 seats and the viewer in seat 2, the order is 2, 3, 0, 1, and `placeOf(1)` is (1 - 2 +
    // 4) % 4 = 3.
    const order = seats.map((_, at) => (first + at) % length);
    const placeOf = (one: number | null) => (one === null ? null : (one - first + length) % length);
    // Cards are laid open only if the hand is over and at least two players have not folded.
    const isShown = turn === null && seats.filter(({ folded }) => !folded).length > 1;
    return {
      board,
      bet,
      raise,
      bigBlind,
      turn: placeOf(turn),
      dealer: placeOf(dealer),
      deck: [],
      won: order.map((one) => won[one] ?? 0),
      seats: order.map((one) => {
        const own = seats[one]!;
        const seen = one === seat || (isShown && !own.folded);
        // Hidden cards become null one by one, so their number remains visible.
        return { ...own, cards: seen ? own.cards : own.cards.map(() => null) };
      }),
      stacks: order.map((one) => this.#stacks[one]),
      said: order.map((one) => this.#said[one]),
      order,
    };
  }
}
