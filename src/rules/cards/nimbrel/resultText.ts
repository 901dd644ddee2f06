/** The result of a game of Nimbrel Hand as a sentence. */

import { t } from '../../../text/textManager';

export interface CardGameResult {
  readonly how: string;
  readonly winner?: 0 | 1 | null;
  readonly names?: readonly string[];
}

const TOLD = ['left', 'holdings', 'power'];

export function cardGameResultText(result: CardGameResult | null): string | null {
  if (!result) return null;
  const { how, winner = null, names = [] } = result;
  // Comes first, so that a void game is never told as won or drawn.
  if (how === 'void') return t('cards.nimbrel.result.void');
  if (winner === null) return t('cards.nimbrel.result.drawn');
  // An unknown way of winning gets the general sentence, and a missing or empty name a general
  // word. The winner's index also finds the loser: 1 - 0 is 1.
  return t(`cards.nimbrel.result.${TOLD.includes(how) ? how : 'beats'}`, {
    winner: names[winner] || t('cards.nimbrel.result.aPlayer'),
    loser: names[1 - winner] || t('cards.nimbrel.result.theOther'),
  });
}
