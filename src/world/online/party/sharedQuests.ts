/** Quests that a party member shares: others can accept the same quest in their own game. */

import { t } from '../../../text/textManager';
import type { Offers } from '../../../ui/online/offers';
import type { WorldQuests } from '../../quests/worldQuests';
import type { Party } from './party';

/** Milliseconds until the question disappears. */
const QUESTION_MS = 45_000;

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
        lapsesAfterMs: QUESTION_MS,
        answer: (agrees) => {
          if (agrees) join();
        },
      });
    });
  }

  /** Returns a function that shares the quest and returns a text for the player; null without a party. */
  share(key: string, name: string): (() => string) | null {
    const { party } = this;
    if (!party.state || party.state.members.length < 2) return null;
    return () =>
      t(party.line.send('questShared', { key, name }) ? 'quest.shared' : 'quest.notShared', { name });
  }
}
