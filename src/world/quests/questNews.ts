/** Quest news for the player: messages, the tracker on the screen, and the journal window. */

import { type Verdict, verdictOf } from '../../quests/machine/ending';
import type { QuestEngine } from '../../quests/machine/engine';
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
/** Announced only for quests that have been in the journal. */
const ENDINGS_OF_STORIES: readonly string[] = ['lost', 'over', 'otherwise'] satisfies Verdict[];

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
    if (quest) this.#announce(uid, verdictOf(quest, outcome));
  }

  /** Shows one message per changed quest. */
  showNews(): void {
    for (const uid of this.#changed) {
      const quest = this.engine.getQuest(uid);
      if (!quest || quest.log.size === 0) continue;
      this.#announce(uid, this.engine.time - quest.startedAt < NEW_MINUTES ? 'begun' : 'entry');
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

  /** Quests without a title or journal entries run unnoticed. */
  #announce(uid: number, news: 'begun' | 'entry' | Verdict): void {
    const { displayName: name, log } = this.engine.getQuest(uid) ?? {};
    if (!name || (ENDINGS_OF_STORIES.includes(news) && log?.size === 0)) return;
    tellNews(t(`quest.news.${news}`, { name }));
  }
}
