/** The journal's actions: reclaim, restart and repair quests. */

import { sentences } from '../../text/compose';
import { t } from '../../text/textManager';
import type { QuestEngine } from '../machine/engine';
import { reclaimQuest } from '../machine/questSaves';
import { repairQuests } from './repair';
import { type Restarted, restartQuest } from './restart';

export interface JournalStore {
  unhideQuest(uid: number): void;
  /** Uid of the quest shown on the screen, as text. */
  pinned: string | null;
}

export interface JournalResult {
  readonly ok: boolean;
  readonly text: string;
  readonly uid?: number;
}

export function journalActions(engine: QuestEngine, store: JournalStore) {
  return {
    reclaim(id: number | string): JournalResult {
      const uid = Number(id);
      const { ok, reason, quest, returned } = reclaimQuest(engine, uid);
      // The reason picks the refusal text, so a new reason needs its own `quest.refused.` key;
      // without one the key ends in `unknown`. A missing quest counts as a refusal too, since its
      // title is needed below.
      if (!ok || !quest) return { ok: false, text: t(`quest.refused.${reason ?? 'unknown'}`) };
      store.unhideQuest(uid);
      const things = returned > 0 && t('pause.journal.shelfItemsBack', { n: returned });
      return { ok, uid, text: sentences(t('quest.reclaimed', { name: quest.title }), things) };
    },

    restart(id: number | string, refuse?: (key: string) => string | null): JournalResult {
      const uid = Number(id);
      // `refuse` is left out of the options altogether when the caller gives none, rather than
      // passed as undefined.
      const { ok, reason, quest }: Restarted = restartQuest(engine, uid, refuse ? { refuse } : {});
      // Here `reason` is shown as it stands, while `reclaim` looks its reason up as part of a text
      // key.
      if (!quest) return { ok, text: reason ?? '' };
      // Keep the quest pinned under its new uid.
      if (store.pinned !== null && Number(store.pinned) === uid) store.pinned = String(quest.uid);
      const paid = quest.gainedBefore.size > 0 && t('quest.paidBefore');
      const text = sentences(t('pause.journal.restarted', { name: quest.title }), paid);
      // The new uid goes back, not the one asked for, so callers must continue with this one.
      return { ok, uid: quest.uid, text };
    },

    repair: () => repairQuests(engine),
  };
}
