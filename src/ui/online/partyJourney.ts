/** Questions before a journey to another player, or with them. */

import { t } from '../words';

export interface PartyDestination {
  readonly name: string;
  /** If the destination is inside, the journey ends at its entrance. */
  readonly inside?: 'dungeon' | 'building' | null;
  /** The dungeon's name. */
  readonly loc?: string;
}

/** `at` is the destination's place, `line` the duration and price. */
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
