/** An evening at a card table: one hand after the other, each settled as a whole once it is over. */

import type { RandomSource } from '../../core/random';
import { dealHand, type Hand, type Move } from './holdem';
import { type CardPlayer, regularsMove } from './regulars';
import { playAloud, type Said } from './words';

/** What a place at the table costs at least and at most, in big blinds. */
export const BUY_IN = { least: 20, usual: 50, most: 100 } as const;

/** The big blinds that one can play for. */
export const BLINDS = [2, 10, 50] as const;

export interface TablePlayer {
  readonly name: string;
  /** Null for the player. */
  readonly regular: CardPlayer | null;
  stack: number;
  /** What they have said last in this round. */
  said: Said | null;
}

/** The player's seat. */
export const YOU = 0;

export class CardTable {
  #hand: Hand;

  /**
   * No gold moves before a hand is over: `settle` then hears at once what every seat has won or lost. A game that ends
   * in between ends with the purses as they were before the hand.
   */
  constructor(
    readonly players: readonly TablePlayer[],
    readonly bigBlind: number,
    private readonly random: RandomSource,
    private readonly settle: (gains: readonly number[]) => void,
  ) {
    this.#hand = this.#deal(Math.floor(random() * players.length));
  }

  get hand(): Hand {
    return this.#hand;
  }

  /** Whether the player and somebody else have gold left to play with. */
  get goesOn(): boolean {
    const [you, ...others] = this.players;
    return you!.stack > 0 && others.some(({ stack }) => stack > 0);
  }

  next(): void {
    if (this.#hand.turn !== null || !this.goesOn) return;
    const { length } = this.players;
    let dealer = this.#hand.dealer;
    do dealer = (dealer + 1) % length;
    while (this.players[dealer]!.stack <= 0);
    this.#hand = this.#deal(dealer);
  }

  #deal(dealer: number): Hand {
    for (const player of this.players) player.said = null;
    const stacks = this.players.map(({ stack }) => stack);
    const hand = dealHand(stacks, dealer, this.bigBlind, this.random);
    if (hand.turn === null) this.#end(hand);
    return hand;
  }

  /** The player's word, when it is theirs. */
  move(move: Move): void {
    if (this.#hand.turn === YOU) this.#play(move);
  }

  /** The regular whose turn it is plays. */
  regularPlays(): void {
    const { turn } = this.#hand;
    const regular = turn === null ? null : this.players[turn]!.regular;
    if (turn !== null && regular) this.#play(regularsMove(this.#hand, turn, regular, this.random));
  }

  /** The player gets up or has folded: the others play on, and what lies in the pot stays there. */
  playOut(): void {
    while (this.#hand.turn !== null) {
      if (this.#hand.turn === YOU) this.move('fold');
      else this.regularPlays();
    }
  }

  #play(move: Move): void {
    const hand = this.#hand;
    const said = this.players.map((player) => player.said);
    playAloud(hand, move, said);
    for (const [seat, player] of this.players.entries()) player.said = said[seat]!;
    if (hand.turn === null) this.#end(hand);
  }

  #end({ seats, won }: Hand): void {
    for (const [seat, player] of this.players.entries()) player.stack = seats[seat]!.stack + won[seat]!;
    this.settle(seats.map(({ paid }, seat) => won[seat]! - paid));
  }
}
