/** The season's board of a rated game: the best players, and the player's own place. */

import { numberOf, recordOf, recordsOf, textOf } from '../../core/loose';
import type { RatedGame } from '../../rules/online/requests';
import type { AccountService } from './accountService';

export interface BoardRow {
  readonly rank: number;
  readonly name: string;
  readonly rating: number;
  readonly wins: number;
  readonly losses: number;
  readonly mine: boolean;
}

export interface SeasonBoard {
  readonly season: number;
  readonly rows: readonly BoardRow[];
  /** Holder of the title for this board; null if there is none yet. */
  readonly champion: string | null;
}

/** Returns null if the service does not answer. */
export async function readSeasonBoard(
  service: AccountService,
  character: string,
  game: RatedGame,
): Promise<SeasonBoard | null> {
  const answer = await service.ask('board', { character, game });
  if (!answer.ok) return null;
  const { season, rows, champion } = recordOf(answer['data']);
  return {
    season: numberOf(season),
    champion: textOf(champion) || null,
    rows: recordsOf(rows).map((row) => ({
      rank: numberOf(row['rank']),
      name: textOf(row['name']),
      rating: numberOf(row['rating']),
      wins: numberOf(row['wins']),
      losses: numberOf(row['losses']),
      mine: row['mine'] === true,
    })),
  };
}
