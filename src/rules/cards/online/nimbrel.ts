/**
 * Nimbrel Hand between two players: both lay their cards hidden, and all are revealed once both are ready.
 */

import * as v from 'valibot';
import type { UnknownRecord } from '../../../core/loose';
import type { RandomSource } from '../../../core/random';
import { count, list, readStrict } from '../../../core/schema';
import { isDeck } from '../nimbrel/collection';
import {
  beginReveal,
  concede,
  dealNimbrel,
  endWithoutResult,
  lay,
  type NimbrelGame,
  type Piece,
  revealNext,
  type Side,
  takeBack,
} from '../nimbrel/game';
import { type GameEnd, potOfTwo, type Referee } from './game';

/** The cards of a turn: each with its index in the hand at that moment, and the index of the holding. */
const LAYS = list(v.tuple([count(20), count(20)]), 12);

export class NimbrelReferee implements Referee {
  /**
   * Changed in place by the functions of the game module, which is why every revealed step has to
   * be copied.
   */
  readonly #game: NimbrelGame;
  /**
   * Sides that have finished the current turn. It is emptied when the second one finishes.
   */
  readonly #done = new Set<Side>();
  /** The table after each revealed card, so that clients can show the reveal step by step. */
  #steps: NimbrelGame[] = [];

  constructor(
    decks: readonly [readonly string[], readonly string[]],
    private readonly stake: number,
    random: RandomSource,
  ) {
    this.#game = dealNimbrel(decks, random);
  }

  static readonly mayPlay = isDeck;

  /**
   * Both sides can be awaited at once, as neither has to wait for the other.
   */
  get due(): readonly number[] {
    return this.end ? [] : ([0, 1] as const).filter((side) => !this.#done.has(side));
  }

  get turns(): number {
    return this.#game.turn;
  }

  get end(): GameEnd | null {
    return this.#game.result;
  }

  /**
   * With a stake of 50, a winner gets 100 and the other 0; without a winner both get 50.
   */
  get payouts(): readonly number[] {
    return potOfTwo(this.stake, this.end);
  }

  act(seat: number, { lays }: UnknownRecord): boolean {
    const side: Side = seat === 0 ? 0 : 1;
    const read = readStrict(LAYS, lays);
    // All checks come before the first change, so a refused action leaves the table as it was and
    // the side may try again.
    if (this.end || this.#done.has(side) || !read) return false;
    // Comes before the new cards are laid, so that indices in the hand are not counted with
    // earlier lays still out.
    takeBack(this.#game, side);
    // Each index refers to the hand that the previous lays have left, so the order matters. What
    // `lay` returns is not looked at, and the turn counts as finished in any case.
    for (const [inHand, at] of read) lay(this.#game, side, inHand, at);
    this.#finish(side);
    return true;
  }

  #finish(side: Side): void {
    const game = this.#game;
    this.#done.add(side);
    if (this.#done.size < 2) return;
    // Emptied before the reveal, so that both sides are awaited again in the next turn.
    this.#done.clear();
    beginReveal(game);
    this.#steps = [];
    // A result can come in the middle of a reveal; the cards after it are not revealed.
    while (game.revealing && !game.result) {
      revealNext(game);
      // Without a copy, all steps would be the same object and show the final table.
      this.#steps.push(structuredClone(game));
    }
  }

  /**
   * Running out of time counts as being ready without sending any cards.
   */
  lapse(seat: number): void {
    this.#finish(seat === 0 ? 0 : 1);
  }

  /**
   * Nothing is taken along here; gold is paid by `payouts` according to the result.
   */
  leave(seat: number): number {
    concede(this.#game, seat === 0 ? 0 : 1);
    return 0;
  }

  letGo(): void {
    endWithoutResult(this.#game);
  }

  view(seat: number | null): UnknownRecord {
    // Spectators see the table from side 0, but `seenBy` hides the cards of both sides from them.
    const side: Side = seat === 1 ? 1 : 0;
    return {
      game: seenBy(this.#game, side, seat === null),
      steps: this.#steps.map((step) => seenBy(step, side, seat === null)),
    };
  }
}

/** Removes the names of cards that a player may not see. */
function seenBy(game: NimbrelGame, side: Side, watches: boolean): UnknownRecord {
  // The viewer's side comes first. If side 1 looks and side 1 has won, the winner becomes index 0.
  const order: readonly Side[] = side === 0 ? [0, 1] : [1, 0];
  const nameless = (cards: readonly string[]) => cards.map(() => '');
  const isKnown = (whose: Side) => whose === side && !watches;
  const piece = (whose: Side) => (one: Piece) => (one.down && !isKnown(whose) ? { ...one, id: '' } : one);
  return {
    turn: game.turn,
    revealing: game.revealing,
    laid: [],
    result: game.result && {
      ...game.result,
      winner: game.result.winner === null ? null : order.indexOf(game.result.winner),
    },
    holdings: game.holdings.map(({ id, sides }) => ({
      id,
      sides: order.map((whose) => sides[whose].map(piece(whose))),
    })),
    players: order.map((whose) => {
      // The deck is nameless even for its owner, so nobody learns which cards come next; only its
      // size can be seen.
      const { hand, deck, ...rest } = game.players[whose];
      return { ...rest, hand: isKnown(whose) ? hand : nameless(hand), deck: nameless(deck) };
    }),
  };
}
