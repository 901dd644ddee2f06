/** The referee of each game, and what a player brings to it. */

import type { RandomSource } from '../../../core/random';
import { GambitReferee } from './gambit';
import type { Referee, TableGame } from './game';
import { HoldemReferee } from './holdem';
import { NimbrelReferee } from './nimbrel';

/** Reads a player's army or deck; null if it is not allowed. */
export function readSetup(game: TableGame, raw: unknown): readonly string[] | null {
  const cards = Array.isArray(raw) ? raw.filter((card) => typeof card === 'string') : [];
  if (game === 'gambit') return GambitReferee.mayPlay(cards) ? cards : null;
  if (game === 'nimbrel') return NimbrelReferee.mayPlay(cards) ? cards : null;
  return [];
}

export function beginGame(
  game: TableGame,
  setups: readonly (readonly string[])[],
  gold: number,
  random: RandomSource,
): Referee {
  const [one = [], two = []] = setups;
  if (game === 'gambit') return new GambitReferee([one, two], gold, random);
  if (game === 'nimbrel') return new NimbrelReferee([one, two], gold, random);
  return new HoldemReferee(setups.length, gold, random);
}
