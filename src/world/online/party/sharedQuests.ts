/** Quests that a member of the party tells the others of: whoever wants takes on the same one, in a world of their own. */

import { plainText } from '../../../core/loose';
import { t } from '../../../text/textManager';
import type { Offers } from '../../../ui/online/offers';
import type { WorldRuntime } from '../../worldRuntime';
import type { Party } from './party';

/** Milliseconds that the question stands. */
const ASKS_FOR = 45_000;
const LONGEST_KEY = 40;
const LONGEST_NAME = 80;

export class SharedQuests {
  readonly end: () => void;

  constructor(world: WorldRuntime, party: Party, offers: Offers) {
    const { hooks } = world;
    hooks.shareQuest = (key, name) =>
      party.state && party.state.members.length > 1
        ? () =>
            t(party.line.sendAct({ k: 'quest', key, name }) ? 'quest.shared' : 'quest.notShared', { name })
        : null;
    this.end = party.line.acted.on((from, data) => {
      if (data['k'] !== 'quest' || !party.isMate(from)) return;
      const join = hooks.joinQuest(plainText(data['key'], LONGEST_KEY));
      if (!join) return;
      const name = plainText(data['name'], LONGEST_NAME).trim();
      offers.make({
        key: `quest ${from}`,
        text: t('quest.sharedBy', { who: party.nameOf(from), name }),
        stands: ASKS_FOR,
        answer: (agrees) => {
          if (agrees) join();
        },
      });
    });
  }
}
