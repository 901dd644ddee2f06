/** What the journal shows: quests that run, quests that ended, and those the player put out of sight. */

import type { EndedQuest } from '../machine/ending';
import type { Quest } from '../machine/quest';
import type { Outcome, QuestText } from '../questHost';
import type { NotebookLine } from './notebook';
import { beginsAgain } from './restart';

export interface ActiveEntry {
  readonly id: number;
  readonly name: string;
  /** Newest last. */
  readonly entries: readonly QuestText[];
  readonly isMainStory: boolean;
  /** What to do now, in a line; null where the entries have to do. */
  readonly next: string | null;
  /** Who goes with the player for this quest. */
  readonly companions: readonly string[];
  /** Game minutes until the quest's deadline; null without one. */
  readonly timeLeft: number | null;
  /** Where it leads, as far as the player was told. */
  readonly places: readonly NotebookLine[];
}

export interface FinishedEntry {
  readonly id: number;
  readonly name: string;
  readonly outcome: Outcome;
  readonly endedAt: number;
  /** The great story must go on: its quests can be begun again after a failure. */
  readonly beginsAgain: boolean;
}

export interface JournalInput {
  readonly active: Iterable<Quest>;
  readonly finished: readonly EndedQuest[];
  readonly hidden: readonly (number | string)[];
}

export interface JournalModel {
  readonly active: readonly ActiveEntry[];
  readonly finished: readonly FinishedEntry[];
  readonly hidden: readonly ActiveEntry[];
}

/** What only the game can tell of a quest. */
export interface JournalOptions {
  next?(quest: Quest): string | null;
  timeLeft?(quest: Quest): number | null;
  places?(quest: Quest): readonly NotebookLine[];
}

export function journalModel(
  { active, finished, hidden }: JournalInput,
  { next, timeLeft, places }: JournalOptions = {},
): JournalModel {
  const quests = [...active];
  /** What has brought all that it can brings nothing to lose either: its last clock only clears the table. */
  const isDone = (quest: Quest, todo: string | null) => todo === null && (quest.won || quest.movedTheStory);
  /** What somebody has asked for is told of also while the journal has no words for it. */
  const isTold = (quest: Quest, todo: string | null) =>
    quest.log.size > 0 || (quest.questor !== '' && todo !== null);
  const entries = quests
    .map((quest) => ({ quest, todo: next?.(quest) ?? null }))
    .filter(({ quest, todo }) => isTold(quest, todo))
    .map(({ quest, todo }) => ({
      id: quest.uid,
      name: quest.title,
      entries: [...quest.log.values()],
      isMainStory: /^(S\d{7}|_BRISIEN)$/.test(quest.definition.key),
      next: todo,
      companions: [...quest.resources.values()].flatMap((resource) =>
        (resource.kind === 'Person' || resource.kind === 'Foe') && resource.companion ? [resource.name] : [],
      ),
      timeLeft: isDone(quest, todo) ? null : (timeLeft?.(quest) ?? null),
      places: places?.(quest) ?? [],
    }));
  const hiddenIds = new Set(hidden.map(String));
  const running = new Set(quests.map(({ definition }) => definition.key));
  const isHidden = ({ id }: ActiveEntry) => hiddenIds.has(String(id));
  return {
    active: entries.filter((entry) => !isHidden(entry)),
    finished: finished
      .filter(({ title }) => title !== '')
      .map((ended) => ({
        id: ended.uid,
        name: ended.title,
        outcome: ended.outcome,
        endedAt: ended.endedAt,
        beginsAgain: beginsAgain(ended, finished) && !running.has(ended.key),
      })),
    hidden: entries.filter(isHidden),
  };
}
