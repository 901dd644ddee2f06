/** Data of the journal window: active, ended and hidden quests. */

import type { EndedQuest, Verdict } from '../machine/ending';
import type { Quest } from '../machine/quest';
import type { QuestText } from '../questHost';
import type { NotebookLine } from './notebook';
import { beginsAgain } from './restart';

export interface ActiveEntry {
  readonly id: number;
  readonly name: string;
  /** The newest first. */
  readonly entries: readonly QuestText[];
  /** What else the player has read of it, the newest first. */
  readonly pages: readonly QuestText[];
  readonly isMainStory: boolean;
  /** The next thing to do, in one line; null if unknown. */
  readonly next: string | null;
  /** People who travel with the player for this quest. */
  readonly companions: readonly string[];
  /** Game minutes until the quest's deadline; null without one. */
  readonly timeLeft: number | null;
  /** Places that the player has been told about. */
  readonly places: readonly NotebookLine[];
}

export interface FinishedEntry {
  readonly id: number;
  readonly name: string;
  readonly verdict: Verdict;
  /** All that the player has read of it, as paragraphs, the newest first. */
  readonly pages: readonly (readonly string[])[];
  readonly endedAt: number;
  /** Who gave it, and in which region. Empty if nobody did. */
  readonly giver: string;
  readonly region: string;
  /** Quests of the main story can be restarted after a failure. */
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

/** Functions that the game provides. */
export interface JournalOptions {
  next?(quest: Quest): string | null;
  timeLeft?(quest: Quest): number | null;
  places?(quest: Quest): readonly NotebookLine[];
  /** A region's name as the player reads it. */
  regionText?(storedName: string): string;
}

/** What is not in the journal's entries anyway. */
function pagesBeside({ log, pages }: Quest): readonly QuestText[] {
  const entries = new Set([...log.values()].map(({ of }) => of?.message));
  return [...pages.values()].filter(({ of }) => !entries.has(of?.message)).reverse();
}

export function journalModel(
  { active, finished, hidden }: JournalInput,
  { next, timeLeft, places, regionText }: JournalOptions = {},
): JournalModel {
  const quests = [...active];
  /** The last clock of a quest only cleans up if its goal has been reached, or if it never had one. */
  const isDone = (quest: Quest, todo: string | null) =>
    todo === null && (quest.won || quest.movedTheStory || !quest.hasGoal);
  /** A quest that an NPC gave is shown even without a journal entry, if there is something to do. */
  const isTold = (quest: Quest, todo: string | null) =>
    quest.log.size > 0 || (quest.questor !== '' && todo !== null);
  const entries = quests
    .map((quest) => ({ quest, todo: next?.(quest) ?? null }))
    .filter(({ quest, todo }) => isTold(quest, todo))
    .map(({ quest, todo }) => ({
      id: quest.uid,
      name: quest.title,
      entries: [...quest.log.values()].reverse(),
      pages: pagesBeside(quest),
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
        verdict: ended.verdict ?? ended.outcome,
        pages: (ended.pages ?? []).toReversed(),
        endedAt: ended.endedAt,
        giver: ended.giver ?? '',
        region: regionText?.(ended.regionName) ?? ended.regionName,
        beginsAgain: beginsAgain(ended, finished) && !running.has(ended.key),
      })),
    hidden: entries.filter(isHidden),
  };
}
