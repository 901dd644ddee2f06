/** What quests have to do with houses, things and places. */

import { answeredBy } from '../../core/query';
import type { ItemRecord } from '../../rules/items/item';
import type { QuestPlace } from '../../rules/talk/keySubjectHints';
import type { BuildingSite } from '../../scenes/scene';

export class Quests {
  /** Places that the player was told of, by their map number: they are on the map of the land. */
  readonly knownPlaces = new Set<number>();
  /** What people have said of a house that a quest leads to; null for any other house. */
  readonly placeTold = answeredBy<[site: BuildingSite], QuestPlace | null>()('quest');
  /** The player uses a thing of a quest: true if that was all there is to it, as with a letter that was read. */
  readonly useItem = answeredBy<[ref: NonNullable<ItemRecord['quest']>], boolean>()('quest');
}
