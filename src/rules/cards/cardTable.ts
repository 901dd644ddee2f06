/**
 * A session at a card table: one hand of Hold'em after the other. Gold is settled at the end of each hand.
 */

import type { RandomSource } from '../../core/random';
import { dealHand, type Hand, type Move } from './holdem';
import { type LastAction, playAndRecord } from './lastActions';
import { type CardPlayer, chooseNpcMove } from './regulars';

/** Minimum, usual and maximum buy-in, in big blinds. */
export const BUY_IN = { least: 20, usual: 50, most: 100 } as const;

/** The available big blinds in gold. */
export const BLINDS = [2, 10, 50] as const;

export interface TablePlayer {
  readonly name: string;
  /** Null for the player. */
  readonly regular: CardPlayer | null;
  stack: number;
  /** Last action in this round. */
  said: LastAction | null;
}

/** The player's seat. */
export const YOU = 0;

export class CardTable {
  #hand: Hand;

  /**
   * Gold only changes hands when a hand is over: `settle` receives what every seat has won or lost. If the
   * game is closed during a hand, all purses are as they were before it.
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

  /** Whether the player and at least one other still have gold. */
  get canContinue(): boolean {
    const [you, ...others] = this.players;
    return you!.stack > 0 && others.some(({ stack }) => stack > 0);
  }

  next(): void {
    if (this.#hand.turn !== null || !this.canContinue) return;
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

  /** The player's move, if it is their turn. */
  move(move: Move): void {
    if (this.#hand.turn === YOU) this.#play(move);
  }

  /** Plays the move of an NPC whose turn it is. */
  playNpcTurn(): void {
    const { turn } = this.#hand;
    const regular = turn === null ? null : this.players[turn]!.regular;
    if (turn !== null && regular) this.#play(chooseNpcMove(this.#hand, turn, regular, this.random));
  }

  /**
   * The player has gone. If they have folded, the hand is played to its end. Otherwise it does not count: a player who
   * wants to get up during a hand plays it out first.
   */
  leave(): void {
    if (this.#hand.seats[YOU]!.folded) this.playOut();
  }

  /** When the player gives up a hand or has folded: plays it to its end. Bets stay in the pot. */
  playOut(): void {
    while (this.#hand.turn !== null) {
      if (this.#hand.turn === YOU) this.move('fold');
      else this.playNpcTurn();
    }
  }

  #play(move: Move): void {
    const hand = this.#hand;
    const said = this.players.map((player) => player.said);
    playAndRecord(hand, move, said);
    for (const [seat, player] of this.players.entries()) player.said = said[seat]!;
    if (hand.turn === null) this.#end(hand);
  }

  #end({ seats, won }: Hand): void {
    for (const [seat, player] of this.players.entries()) player.stack = seats[seat]!.stack + won[seat]!;
    this.settle(seats.map(({ paid }, seat) => won[seat]! - paid));
  }
}
