/** Restarts a quest from its beginning. */

import { t } from '../../text/textManager';
import type { EndedQuest, Verdict } from '../machine/ending';
import type { QuestEngine } from '../machine/engine';
import { gainsOf } from '../machine/gains';
import type { Quest, QuestTask } from '../machine/quest';
import { isStory, storyKey } from '../script/definition';
import type { Evaluation } from '../statements/operands';

export interface Restarted {
  readonly ok: boolean;
  /** Text for the player: why it failed, or what to do. */
  readonly reason?: string;
  readonly quest?: Quest;
}

/** Only main quests can be restarted after a loss, and only if the story has not gone on without them. */
const isOpen = (key: string, verdict: Verdict): boolean =>
  isStory(key) && (verdict === 'lost' || verdict === 'otherwise');

/** Whether an ended quest can be restarted: only if it was lost every time, and only its last run. */
export function beginsAgain(ended: EndedQuest, all: readonly EndedQuest[]): boolean {
  if (ended.asksAtCourt || !isOpen(ended.key, ended.verdict ?? ended.outcome)) return false;
  const tries = all.filter(({ key }) => key === ended.key);
  return tries.every(({ outcome }) => outcome === 'lost') && tries.at(-1) === ended;
}

interface Court {
  readonly story: Quest;
  /** The task of the main story in which the court offers the quest. */
  readonly offer: QuestTask;
}

/** Null for quests that are not offered at court. */
function courtFor(engine: QuestEngine, key: string): Court | null {
  const story = engine.running(storyKey(999));
  const offer = [...(story?.tasks.values() ?? [])].find(({ work }) =>
    work.some(({ typeName, fields }) => typeName === 'StartQuest' && storyKey(fields['number']) === key),
  );
  return story && offer ? { story, offer } : null;
}

/** Whether the story has gone on so far that the court will not offer the quest any more. */
const isTooLate = ({ story, offer }: Court): boolean =>
  offer.conditions.some(({ typeName, fields }) => {
    const terms = typeName === 'When' ? (fields['expression'] as readonly Evaluation[]) : [];
    const isPast = (symbol: string) => (story.getTask(symbol)?.flag ?? -1) >= 0 && story.isSet(symbol);
    return terms.some(({ op, task }) => op === 'and not' && isPast(task));
  });

/** Whether a quest that ends now can be restarted from the journal. */
export function canBeginAgain(engine: QuestEngine, key: string, verdict: Verdict): boolean {
  const court = courtFor(engine, key);
  return isOpen(key, verdict) && !(court && isTooLate(court));
}

/**
 * Whether it has started another quest that a restart would start again. Main quests never start twice: a quest that only
 * leads to them could not be finished after a restart.
 */
const hasLedOn = (quest: Quest): boolean =>
  [...quest.tasks.values()].some(({ work }) =>
    work.some(
      ({ typeName, fields, isComplete }) =>
        typeName === 'StartQuest' && isComplete && (fields['key'] || !quest.hasGoal),
    ),
  );

/** Restarts a running quest, or an ended one if `beginsAgain` allows it. */
export function restartQuest(
  engine: QuestEngine,
  uid: number,
  { refuse }: { readonly refuse?: (key: string) => string | null } = {},
): Restarted {
  const running = engine.getQuest(uid);
  const ended = engine.ended.find((quest) => quest.uid === uid);
  const key = running?.definition.key ?? (ended && beginsAgain(ended, engine.ended) ? ended.key : undefined);
  // A quest with its reward paid cannot be restarted.
  const isDone = running && (running.won || running.movedTheStory || hasLedOn(running));
  if (!key || isDone)
    return { ok: false, reason: t(running ? 'quest.refused.running' : 'quest.refused.unknown') };
  const refusal = refuse?.(key);
  if (refusal) return { ok: false, reason: refusal };
  const court = ended && courtFor(engine, key);
  if (court) {
    if (isTooLate(court)) return { ok: false, reason: t('quest.refused.unknown') };
    // It is not restarted just anywhere.
    court.story.clear(court.offer);
    ended.asksAtCourt = true;
    return { ok: true, reason: t('quest.asksAgain', { name: ended.title }) };
  }
  const questor = running ? questorOf(running) : null;
  const quest = engine.setUp(key, questor, running);
  // Keep the old one if no new one can be set up.
  if (!quest) return { ok: false, reason: t('quest.refused.noPlace') };
  if (running) {
    quest.gainedBefore = gainsOf(running);
    engine.tearDown(running, false);
  }
  return { ok: true, quest: engine.startQuestImmediate(quest) };
}

function questorOf({ giver, host }: Quest) {
  if (!giver) return null;
  const { npc, name, sex, faction, home, looks } = giver;
  // The player may be far from them.
  const site = home && { ...home, daysAway: host.daysTo(home) };
  return { npc, name, sex, faction, site, ...(looks ? { looks } : {}) };
}
