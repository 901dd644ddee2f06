/** People in towns and what they say. */

import { query } from '../../core/query';
import type { StandingPerson } from '../../scenes/scene';
import type { TalkTopic } from '../../ui/talk/enhancedTalk';

export class Talk {
  /** The player speaks to a person: true from the feature that has dealt with it. */
  readonly begins = query<[person: StandingPerson], true>()('thieving', 'curse', 'quest', 'giant', 'town');
  readonly personName = query<[person: StandingPerson], string>()('quest', 'town');
  /** Instead of the usual words. */
  readonly greeting = query<[person: StandingPerson], string>()('household', 'quest', 'wayfarers');
  /** What this person can be asked about, beside their trade and the town. */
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
  /** News of the region that is more than idle talk. */
  readonly rumour = query<[], string>()('raids', 'quest', 'breach', 'bands', 'lawless');
}
