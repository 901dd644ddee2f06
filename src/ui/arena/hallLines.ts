/** Lines in the town hall about the arena's champions: the player first, then the others. */

import { numberOf, recordOf, recordsOf, textOf, type UnknownRecord } from '../../core/loose';
import { readArenaProgress } from '../../rules/arena/ladder';
import { t } from '../../text/textManager';

/** The name of a tier; `tier` is an index into the ladder. */
export const tierName = (tier: number): string => t(`arena.tier.${tier}`);

const placeOf = (name: string, champions: number): string =>
  t('arena.hallTheirAt', { name, tier: tierName(champions - 1) });

function ladderLines(stored: unknown, you: string): readonly string[] {
  const { champs, grand, record } = readArenaProgress(stored);
  const { wins, losses } = record;
  const champions = champs.lastIndexOf(true) + 1;
  return [
    champions > 0 ? placeOf(you, champions) : t('arena.undercroft.hallNone'),
    ...(grand ? [t('arena.ladder.grand')] : []),
    t('arena.ladder.record', { wins, losses }),
  ];
}

/** `hall` lists other players with the champions that they beat; `me.ladder` is the player's own progress. */
export function arenaHallLines({ hall, me }: UnknownRecord, you: string): readonly string[] {
  const { ladder } = recordOf(me);
  const own = ladder === undefined ? [] : ladderLines(ladder, you);
  const others = recordsOf(hall).filter(({ name }) => textOf(name) !== '');
  if (others.length === 0) return own;
  const none = t('arena.undercroft.hallNone');
  return [
    ...own.map((line) => (line === none ? t('arena.undercroft.hallNotYou') : line)),
    '',
    t('arena.hallTheirs'),
    ...others.map(({ name, champions }) => placeOf(textOf(name), numberOf(champions))),
  ];
}
