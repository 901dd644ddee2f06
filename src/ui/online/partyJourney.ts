/** What the player reads before a journey to another player, or with them. */

import { t } from '../words';

export interface PartyDestination {
  readonly name: string;
  /** Whoever is inside is met before the door. */
  readonly inside?: 'dungeon' | 'building' | null;
  /** The dungeon's name. */
  readonly loc?: string;
}

/** `at` says where the destination is, `line` how long it takes and what it costs. */
export function partyTravelConfirmLines(
  { name, inside, loc }: PartyDestination,
  at: string,
  line: string,
  ill = false,
): readonly string[] {
  const lines = [at ? t('journey.askAt', { name, at }) : t('journey.ask', { name })];
  if (inside === 'dungeon') lines.push(t('journey.inDungeon', { name, place: loc || t('journey.aDungeon') }));
  else if (inside === 'building') lines.push(t('journey.indoors', { name }));
  lines.push(line);
  if (ill) lines.push(t('journey.ill'));
  return lines;
}
