/** Quest news for the player: messages, the tracker on the screen, and the journal window. */

import { canBeginAgain } from '../../quests/journal/restart';
import { verdictOf } from '../../quests/machine/ending';
import type { QuestEngine } from '../../quests/machine/engine';
import type { Quest } from '../../quests/machine/quest';
import type { Outcome, QuestSite } from '../../quests/questHost';
import { input } from '../../systems/input/input';
import { labelled } from '../../text/compose';
import { t } from '../../text/textManager';
import { nameQuests } from '../../ui/inventory/itemWords';
import { timeLeftText } from '../../ui/journal/dates';
import { type JournalPage, showQuestJournal } from '../../ui/journal/questJournal';
import { QuestTracker } from '../../ui/journal/questTracker';
import { offerQuestRepair } from '../../ui/settings/questRepair';
import type { QuestJournalHost } from './questJournalHost';
import { tellNews } from './tellNews';

/** Game minutes for which a quest counts as new. */
const NEW_MINUTES = 5;

/** Quests without a title end unnoticed, and so do refused ones, except that a main quest can be restarted. */
export function endingNews(engine: QuestEngine, quest: Quest, outcome: Outcome): readonly string[] {
  const { displayName: name, definition, log } = quest;
  if (!name) return [];
  const verdict = verdictOf(quest, outcome);
  return [
    ...(log.size > 0 || verdict === 'won' ? [t(`quest.news.${verdict}`, { name })] : []),
    ...(canBeginAgain(engine, definition.key, verdict) ? [t('quest.news.again', { name })] : []),
  ];
}

export class QuestNews {
  readonly #tracker: QuestTracker;
  readonly #undo: readonly (() => void)[];
  /** Quests whose journal has changed since the last messages. */
  readonly #changed = new Set<number>();

  constructor(
    stage: HTMLElement,
    private readonly engine: QuestEngine,
    private readonly journal: QuestJournalHost,
    /** Distance and direction to a site. */
    private readonly wayTo: (site: QuestSite | null) => string | null,
  ) {
    this.#tracker = new QuestTracker(stage);
    this.#undo = [
      input.onPressed('logBook', () => this.openJournal('lasting')),
      input.onPressed('notebook', () => this.openJournal('notes')),
      offerQuestRepair(() => journal.repair()),
      nameQuests((uid) => engine.getQuest(uid)?.displayName || null),
    ];
  }

  end(): void {
    for (const undo of this.#undo) undo();
    this.#tracker.end();
  }

  openJournal(page: JournalPage): void {
    showQuestJournal(this.journal, page, () => this.showTracker());
  }

  /** There are unshown changes. */
  get hasNews(): boolean {
    return this.#changed.size > 0;
  }

  changed(uid: number, isByPlayer: boolean): void {
    this.journal.noteChange(uid, isByPlayer);
    this.#changed.add(uid);
  }

  ended(uid: number, outcome: Outcome): void {
    const quest = this.engine.getQuest(uid);
    if (quest) for (const news of endingNews(this.engine, quest, outcome)) tellNews(news);
  }

  /** Shows one message per changed quest. */
  showNews(): void {
    for (const uid of this.#changed) {
      const { displayName: name, log, startedAt = 0 } = this.engine.getQuest(uid) ?? {};
      // Quests without a title or journal entries run unnoticed.
      if (!name || !log?.size) continue;
      tellNews(t(`quest.news.${this.engine.time - startedAt < NEW_MINUTES ? 'begun' : 'entry'}`, { name }));
    }
    this.#changed.clear();
    this.showTracker();
  }

  showTracker(): void {
    const quest = this.journal.tracked();
    this.#tracker.show(quest, this.wayTo(this.journal.goal));
  }

  /** Called every game hour. */
  passHour(): void {
    for (const { name, timeLeft } of this.journal.onLastDay())
      tellNews(labelled(name, timeLeftText(timeLeft!)));
    this.showTracker();
  }
}
