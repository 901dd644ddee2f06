/** Other players in the arena's window: who has beaten the most champions, and the season's bouts. */

import { numberOf, recordsOf, textOf } from '../../core/loose';
import { crownAt } from '../../life/sea/crowns';
import type { AccountService } from '../../net/account/accountService';
import { readSeasonBoard } from '../../net/account/seasonBoard';
import { t } from '../../text/textManager';
import type { HallCard } from '../../ui/arena/arenaWindow';
import { tierName } from '../../ui/arena/hallLines';
import type { Others } from '../subjects/others';
import type { Uses } from '../uses';

/**
 * Returns a function that reports a lost bout. Bouts on the sand count for the season, others for the tourney if they
 * are in a crown's capital.
 */
export const boutReporter =
  (world: Uses<'location'>, service: AccountService, character: string) =>
  (to: string, sand: boolean): void => {
    const seat = world.location()?.mapTableData.mapId ?? 0;
    if (sand) void service.ask('boutLost', { character, to });
    else if (crownAt(seat)) void service.ask('boutLost', { character, to, seat });
  };

export const arenaOfOthers = (
  service: AccountService,
  character: string,
): Pick<Others, 'arenaHall' | 'arenaBoards'> => ({
  async arenaHall() {
    const answer = await service.ask('arenaHall', { character });
    // The window already shows the player's own place in its first line.
    return answer.ok ? recordsOf(answer['hall']).filter(({ mine }) => mine !== true) : null;
  },
  async arenaBoards() {
    const [answer, board] = await Promise.all([
      service.ask('arenaHall', { character }),
      readSeasonBoard(service, character, 'arena'),
    ]);
    const hall = (answer.ok ? recordsOf(answer['hall']) : []).map((row) => ({
      name: textOf(row['name']),
      season: tierName(numberOf(row['champions']) - 1),
      you: row['mine'] === true,
    }));
    const bouts = (board?.rows ?? []).map(({ name, rating, wins, losses, mine }) => ({
      name,
      season: t('arena.hall.bouts', { rating, wins, losses }),
      you: mine,
    }));
    const card = (key: 'champions' | 'season', rows: HallCard['rows']): HallCard => ({
      title: t(`arena.hall.${key}`),
      sub: t(`arena.hall.${key}Sub`),
      rows,
      empty: rows.length === 0 ? t('arena.hall.none') : null,
    });
    return [card('champions', hall), card('season', bouts)];
  },
});
