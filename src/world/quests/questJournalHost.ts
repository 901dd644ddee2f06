/** What the journal shows and does, and what of it the player has put out of sight. */

import type { SaveSection } from '../../core/saveSection';
import { journalActions } from '../../quests/journal/journalActions';
import { journalModel } from '../../quests/journal/journalModel';
import { timeLeftOf } from '../../quests/journal/taskAnalysis';
import type { QuestEngine } from '../../quests/machine/engine';
import { t } from '../../text/textManager';
import type { JournalHost } from '../../ui/journal/questJournal';

export function questJournal(engine: QuestEngine): { host: JournalHost; section: SaveSection } {
  const hidden = new Set<number>();
  const actions = journalActions(engine, { pinned: null, unhideQuest: (uid) => hidden.delete(uid) });
  return {
    host: {
      model: () =>
        journalModel(
          { active: engine.quests.values(), finished: engine.ended, hidden: [...hidden] },
          timeLeftOf,
        ),
      shelved: () => [...engine.shelved].map(([id, { key }]) => ({ id, name: key })),
      hide: (id) => hidden.add(id),
      show: (id) => hidden.delete(id),
      restart: (id) => actions.restart(id).text,
      reclaim: (id) => actions.reclaim(id).text,
      repair: () => t('quest.journal.repaired', { n: actions.repair().items }),
    },
    section: {
      key: 'questJournal',
      write: () => [...hidden],
      load: (raw) => {
        hidden.clear();
        for (const uid of Array.isArray(raw) ? raw : []) if (typeof uid === 'number') hidden.add(uid);
      },
    },
  };
}
