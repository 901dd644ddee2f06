/** Quests that a member of the party tells the others of: whoever wants takes on the same one, in a world of their own. */

import { t } from '../../../text/textManager';
import type { Offers } from '../../../ui/online/offers';
import type { WorldQuests } from '../../quests/worldQuests';
import type { Party } from './party';

/** Milliseconds that the question stands. */
const ASKS_FOR = 45_000;

export class SharedQuests {
  readonly end: () => void;

  constructor(
    private readonly party: Party,
    offers: Offers,
    quests: Pick<WorldQuests, 'joinQuest'>,
  ) {
    this.end = party.line.on('questShared', (from, { key, name }) => {
      const join = party.isMate(from) ? quests.joinQuest(key) : null;
      if (!join) return;
      offers.make({
        key: `quest ${from}`,
        text: t('quest.sharedBy', { who: party.nameOf(from), name }),
        lapsesAfterMs: ASKS_FOR,
        answer: (agrees) => {
          if (agrees) join();
        },
      });
    });
  }

  /** What tells the party of a quest, and returns what the player reads of it; null without a party. */
  share(key: string, name: string): (() => string) | null {
    const { party } = this;
    if (!party.state || party.state.members.length < 2) return null;
    return () =>
      t(party.line.send('questShared', { key, name }) ? 'quest.shared' : 'quest.notShared', { name });
  }
}
