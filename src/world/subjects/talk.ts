/** Conversations with people in towns. */

import { query } from '../../core/query';
import type { RandomSource } from '../../core/random';
import type { Voice } from '../../life/towns/voices';
import type { StandingPerson } from '../../scenes/scene';
import type { TalkTopic } from '../../ui/talk/enhancedTalk';

export class Talk {
  /** The player talks to a person. True if a feature has handled it. */
  readonly begins = query<[person: StandingPerson], true>()(
    'thieving',
    'curse',
    'trespass',
    'quest',
    'giant',
    'law',
    'town',
  );
  readonly personName = query<[person: StandingPerson], string>()('quest', 'town');
  /** What somebody is to the player, such as their spouse. */
  readonly relation = query<[person: StandingPerson], string>()('household');
  /** Whether the player is courting somebody, or engaged to them. */
  readonly isCourted = query<[person: StandingPerson], true>()('household');
  /** Replaces the usual greeting. */
  readonly greeting = query<[person: StandingPerson], string>()(
    'trespass',
    'remark',
    'household',
    'quest',
    'wayfarers',
  );
  /** The ruler of a dungeon whom the player has killed, if people here speak of it. */
  readonly feat = query<[], { readonly foe: string; readonly place: string }>()('rulers');
  /** The question for work. */
  readonly work = query<[person: StandingPerson], TalkTopic>()('quest');
  /** Topics besides the person's trade and the town. */
  readonly topics = query<[person: StandingPerson], readonly TalkTopic[]>()(
    'harbour',
    'stables',
    'carriages',
    'stations',
    'quest',
    'household',
    'friends',
    'family',
    'wayfarers',
  );
  /** News of the region. The speaker's random source chooses the wording. Notices have no voice. */
  readonly rumour = query<[random: RandomSource, voice?: Voice], string>()(
    'raids',
    'quest',
    'breach',
    'rulers',
    'bands',
    'lawless',
    'month',
  );
}
