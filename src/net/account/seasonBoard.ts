/** A season's board: who has won how much against others, best first, and the player's own place. */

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
  /** Who has the title that goes with the board; null while nobody has earned it. */
  readonly champion: string | null;
}

/** Null when the board could not be read. */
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
