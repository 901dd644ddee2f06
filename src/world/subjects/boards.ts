/** Notice boards and card tables: what the player uses in a town's streets and inns. */

import { answeredBy, query } from '../../core/query';
import type { Vec3 } from '../../core/units';

/** What a board has beside its notices. */
export interface BoardPage {
  readonly label: string;
  open(): void;
}

export class Boards {
  /** The player reads the board of the town that they are in. */
  readonly read = answeredBy<[], void>()('notices');
  readonly pages = query<[], BoardPage>()('work', 'charter', 'market', 'chapters');
  /** What hangs there today, beside the town's own notices. */
  readonly sheets = query<[], string>()('holiday', 'bounties', 'guildRanks');
  /** The player sits down at a card table with those who are near it. */
  readonly playCards = answeredBy<[table: Vec3], void>()('cardTables');
}
