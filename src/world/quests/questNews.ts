/** What the player sees of their quests: news as it comes, the card over the world, and the journal. */

import type { QuestEngine } from '../../quests/machine/engine';
import type { Outcome, QuestSite } from '../../quests/questHost';
import { input } from '../../systems/input/input';
import { readSetting } from '../../systems/settings/settings';
import { t } from '../../text/textManager';
import { heraldQuest } from '../../ui/journal/questHerald';
import { type JournalPage, showQuestJournal } from '../../ui/journal/questJournal';
import { QuestTracker } from '../../ui/journal/questTracker';
import { hudText } from '../../ui/notify';
import { offerQuestRepair } from '../../ui/settings/questRepair';
import type { QuestJournalHost } from './questJournalHost';

/** Game minutes for which a quest counts as begun just now. */
const NEW_MINUTES = 5;

export class QuestNews {
  readonly #tracker: QuestTracker;
  readonly #undo: readonly (() => void)[];
  /** Quests whose journal has changed since the screen was last told. */
  readonly #changed = new Set<number>();

  constructor(
    stage: HTMLElement,
    private readonly engine: QuestEngine,
    private readonly journal: QuestJournalHost,
    /** How far it is to a place, and in which direction. */
    private readonly wayTo: (site: QuestSite | null) => string | null,
  ) {
    this.#tracker = new QuestTracker(stage);
    this.#undo = [
      input.onPressed('logBook', () => this.openJournal('lasting')),
      input.onPressed('notebook', () => this.openJournal('notes')),
      offerQuestRepair(() => journal.repair()),
    ];
  }

  end(): void {
    for (const undo of this.#undo) undo();
    this.#tracker.end();
  }

  openJournal(page: JournalPage): void {
    showQuestJournal(this.journal, page, () => this.showCard());
  }

  /** There is something to tell. */
  get waits(): boolean {
    return this.#changed.size > 0;
  }

  changed(uid: number): void {
    this.journal.touched(uid);
    this.#changed.add(uid);
  }

  ended(uid: number, outcome: Outcome): void {
    this.#tell(uid, outcome);
  }

  /** Tells what has changed, once for each quest. */
  tell(): void {
    for (const uid of this.#changed) {
      const quest = this.engine.getQuest(uid);
      if (!quest || quest.log.size === 0) continue;
      this.#tell(uid, this.engine.time - quest.startedAt < NEW_MINUTES ? 'begun' : 'entry');
    }
    this.#changed.clear();
    this.showCard();
  }

  showCard(): void {
    const quest = this.journal.tracked();
    this.#tracker.show(quest, this.wayTo(this.journal.goal));
  }

  /** A quest without a title or a word in the journal runs unseen. */
  #tell(uid: number, news: 'begun' | 'entry' | Outcome): void {
    const { displayName: name, log } = this.engine.getQuest(uid) ?? {};
    if (
      !name ||
      ((news === 'lost' || news === 'over') && log?.size === 0) ||
      !readSetting('Gameplay', 'QuestHerald')
    )
      return;
    const line = t(`quest.news.${news}`, { name });
    hudText(line);
    heraldQuest(line);
  }
}
