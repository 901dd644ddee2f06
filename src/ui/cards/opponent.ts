import type { Person } from '../../life/towns/resident';
import type { CardPlayer } from '../../rules/cards/regulars';

/** One of the house, as the player meets them over a game for two. */
export interface Opponent extends Person, Omit<CardPlayer, 'purse'> {
  /** Their cards of Nimbrel Hand. */
  readonly deck: readonly string[];
  /** They play for a card once an evening. */
  hasPaidCard(): boolean;
  payCard(): void;
  /** What they can still lose tonight; nothing where all play for fun. */
  purse(): number;
  /** A game is over: so much goes from them to the player, or the other way when it is less than nothing. */
  settle(gold: number): void;
}
