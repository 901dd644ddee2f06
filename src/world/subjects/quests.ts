/** Buildings, items and places of quests. */

import { answeredBy } from '../../core/query';
import type { ItemRecord } from '../../rules/items/item';
import type { QuestPlace } from '../../rules/talk/keySubjectHints';
import type { BuildingSite } from '../../scenes/scene';

export class Quests {
  /** Map ids of places that the player has learnt about. They are on the travel map. */
  readonly knownPlaces = new Set<number>();
  /** What people have said about a building that a quest leads to. Null for other buildings. */
  readonly placeTold = answeredBy<[site: BuildingSite], QuestPlace | null>()('quest');
  /** Whether a quest has told the player of this dungeon. */
  readonly leadsTo = answeredBy<[dungeon: number], boolean>()('quest');
  /** Whether a quest has sent away the people of a building. */
  readonly isEmptied = answeredBy<[site: BuildingSite], boolean>()('quest');
  readonly isRunning = answeredBy<[uid: number], boolean>()('quest');
  /** Whether a running quest's item still has to be taken from a body. */
  readonly isOnBody = answeredBy<[ref: NonNullable<ItemRecord['quest']>], boolean>()('quest');
  /** Whether a quest waits for the player to cast this spell, whatever it hits. */
  readonly awaitsSpell = answeredBy<[name: string], boolean>()('quest');
  /**
   * The player uses a quest item. `told`: nothing else should happen, as after reading a letter. `done`: something has
   * happened without a word.
   */
  readonly useItem = answeredBy<[ref: NonNullable<ItemRecord['quest']>], 'told' | 'done' | null>()('quest');
}
