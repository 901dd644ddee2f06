/** A playing card, face up or face down. */

import type { Card, Suit } from '../../rules/cards/deck';
import { t } from '../words';

/**
 * Outlines for a view box of 24 by 24, which PlayingCard sets; a new shape has to fit it.
 */
const SHAPES: Record<Suit, string> = {
  hearts: 'M12 21C5 15 2 11.5 2 7.8A5 5 0 0 1 12 6a5 5 0 0 1 10 1.8C22 11.5 19 15 12 21z',
  diamonds: 'M12 1.5 20 12l-8 10.5L4 12z',
  spades:
    'M12 2c6 5.5 9.5 8.5 9.5 12a4.6 4.6 0 0 1-8.3 2.8L15 22H9l1.8-5.2A4.6 4.6 0 0 1 2.5 14C2.5 10.5 6 7.5 12 2z',
  clubs:
    'M12 2a4.7 4.7 0 0 1 4 7.2 4.7 4.7 0 1 1-2.8 7.7L15 22H9l1.8-5.1A4.7 4.7 0 1 1 8 9.2 4.7 4.7 0 0 1 12 2z',
};
/**
 * The ace is 14, above the king, and not 1.
 */
const COURT: Readonly<Record<number, string>> = { 11: 'jack', 12: 'queen', 13: 'king', 14: 'ace' };

/**
 * Ranks missing from COURT are printed as numbers: 13 gives the word for king, 10 gives "10".
 */
const rankText = (rank: number): string => (COURT[rank] ? t(`cards.holdem.rank.${COURT[rank]}`) : `${rank}`);

/**
 * Null draws the back, without a label, so a hidden card isn't named to screen readers.
 */
export function PlayingCard({ card }: { readonly card: Card | null }) {
  if (!card) return <span class="playing-card back" />;
  const { rank, suit } = card;
  const name = t('cards.holdem.card', { rank: rankText(rank), suit: t(`cards.holdem.suit.${suit}`) });
  return (
    <span class={`playing-card ${suit}`} role="img" aria-label={name}>
      <b>{rankText(rank)}</b>
      <svg viewBox="0 0 24 24" aria-hidden="true">
        <path d={SHAPES[suit]} />
      </svg>
    </span>
  );
}
