/** What a quest remembers about the friends who do it together. */

import { type RandomSource, seededRandom } from '../../core/random';

/** The last change of a part of the quest's state. */
export interface Part {
  readonly turn: number;
  /** Id of the player whose game made the change. */
  readonly by: string;
  /** The part's state in this game, as JSON. */
  readonly state: string;
}

export interface Together {
  readonly id: string;
  /** The player's own id. */
  readonly self: string;
  turn: number;
  readonly parts: Record<string, Part>;
  /** How often each message was shown, by its number. */
  readonly told: Record<string, number>;
  /** Numbers of the questions that another player has not answered yet. */
  asked?: { readonly by: string; readonly messages: readonly number[] };
  /** How many random choices the script has made. */
  picks: number;
  /** Foes that each player has killed, by symbol and player. The player's own number is that of the last update. */
  readonly kills: Record<string, Readonly<Record<string, number>>>;
}

const seedOf = (text: string): number =>
  [...text].reduce((seed, letter) => (Math.imul(seed, 31) + letter.charCodeAt(0)) >>> 0, 7);

/** Random choices of a script must be the same in all games. */
export const choiceOf = (together: Together | null, alone: RandomSource): RandomSource =>
  together ? seededRandom(seedOf(`${together.id} ${together.picks++}`)) : alone;

/** All friends read the same variant of a message. */
export const variantOf = (together: Together | null, alone: RandomSource, message: number): RandomSource =>
  together ? seededRandom(seedOf(`${together.id} ${message} ${together.told[message] ?? 0}`)) : alone;
