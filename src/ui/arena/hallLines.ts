/** Who holds the places of the arena's ladder, and the lines about them in the town hall. */

import { numberOf, recordsOf, textOf } from '../../core/loose';
import type { ArenaProgress } from '../../rules/arena/ladder';
import { t } from '../../text/textManager';

/** The name of a tier; `tier` is an index into the ladder. */
export const tierName = (tier: number): string => t(`arena.tier.${tier}`);

const placeOf = (name: string, champions: number): string =>
  t('arena.hallTheirAt', { name, tier: tierName(champions - 1) });

export interface Ladder {
  readonly progress: ArenaProgress;
  /** The champion of each tier before the player won it. */
  readonly champions: readonly string[];
  readonly you: string;
}

/** Each tier's champion, who is the player once they have won it. */
export const holdersOf = ({ progress, champions, you }: Ladder) =>
  champions.map((champion, tier) => {
    const isYou = progress.champs[tier] === true;
    return { name: isYou ? you : champion, season: tierName(tier), you: isYou };
  });

/** `others` are other players with the champions that they have beaten. */
export function arenaHallLines(ladder: Ladder, others: unknown): readonly string[] {
  const { wins, losses } = ladder.progress.record;
  const named = recordsOf(others).filter(({ name }) => textOf(name) !== '');
  return [
    ...holdersOf(ladder).map(({ name }, tier) => placeOf(name, tier + 1)),
    ...(ladder.progress.grand ? [t('arena.ladder.grand')] : []),
    t('arena.ladder.record', { wins, losses }),
    ...(named.length > 0 ? ['', t('arena.hallTheirs')] : []),
    ...named.map(({ name, champions }) => placeOf(textOf(name), numberOf(champions))),
  ];
}
