import type { Person } from '../../life/towns/resident';
import type { CardPlayer } from '../../rules/cards/regulars';

/** A computer opponent in games for two. */
export interface Opponent extends Person, Omit<CardPlayer, 'purse'> {
  /** Their deck of Nimbrel Hand. */
  readonly deck: readonly string[];
  /** They pay at most one card per evening. */
  hasPaidCard(): boolean;
  payCard(): void;
  /** Gold that they can still lose tonight; 0 in games for fun. */
  purse(): number;
  /** Ends a game: pays `gold` to the player, or takes it if negative. */
  settle(gold: number): void;
}
