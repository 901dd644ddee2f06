/** The line about a person that the player has met. */

import { DAYS_PER_YEAR } from '../../land/weather/season';
import { sentences } from '../../text/compose';
import { t } from '../../text/textManager';

export type Standing = 'friend' | 'hostile' | 'enemy' | 'known';

export interface PersonCard {
  readonly standing: Standing;
  /** Days since they were last seen. */
  readonly days: number;
}

/** The same for the dead. */
export interface Epitaph {
  readonly fate: 'slain' | 'died';
}

export function personCardText(card: PersonCard | Epitaph): string {
  if ('fate' in card) return t(`person.card.${card.fate}`);
  const { standing, days } = card;
  const years = Math.floor(days / DAYS_PER_YEAR);
  const known = t(`person.card.${standing}`);
  if (years > 0) return sentences(known, t('person.card.seen.years', { n: years }));
  const seen = days === 0 ? 'today' : days === 1 ? 'yesterday' : 'earlier';
  return sentences(known, t(`person.card.seen.${seen}`, { n: days }));
}
