/** What the player knows of somebody, in a line. */

import { t } from '../../text/textManager';

export type Standing = 'friend' | 'hostile' | 'enemy' | 'known';

export interface PersonCard {
  readonly fate?: 'slain' | 'died';
  readonly standing: Standing;
  /** Whole days since they were last seen. */
  readonly days: number;
}

export function personCardText({ fate, standing, days }: PersonCard): string {
  if (fate) return t(`person.card.${fate}`);
  const seen = days === 0 ? 'today' : days === 1 ? 'yesterday' : 'earlier';
  return `${t(`person.card.${standing}`)} ${t(`person.card.seen.${seen}`, { n: days })}`;
}
