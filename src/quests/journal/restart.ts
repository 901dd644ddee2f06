/** Begins a quest again from its first step. */

import { t } from '../../text/textManager';
import type { EndedQuest } from '../machine/ending';
import type { QuestEngine } from '../machine/engine';
import { gainsOf } from '../machine/gains';
import type { Quest } from '../machine/quest';
import { isStory, storyKey } from '../script/definition';

export interface Restarted {
  readonly ok: boolean;
  /** Why not, or what to do for it, as the player reads it. */
  readonly reason?: string;
  readonly quest?: Quest;
}

/** A link of the great story that was lost and never done: one refusal must not close it for good, nor may it run twice. */
export function beginsAgain(ended: EndedQuest, all: readonly EndedQuest[]): boolean {
  if (!isStory(ended.key) || ended.asksAtCourt) return false;
  const tries = all.filter(({ key }) => key === ended.key);
  return tries.every(({ outcome }) => outcome === 'lost') && tries.at(-1) === ended;
}

/** Whoever asked at court asks there again, and not in the middle of the road; answers whether anybody does. */
function asksAtCourt(engine: QuestEngine, ended: EndedQuest): boolean {
  const courts = engine.running(storyKey(999));
  const asks = [...(courts?.tasks.values() ?? [])].find(({ work }) =>
    work.some(
      ({ typeName, fields }) => typeName === 'StartQuest' && storyKey(fields['number']) === ended.key,
    ),
  );
  if (!courts || !asks) return false;
  courts.clear(asks);
  ended.asksAtCourt = true;
  return true;
}

/** Begun a second time, it would start the other quest a second time as well. */
const hasLedOn = (quest: Quest): boolean =>
  [...quest.tasks.values()].some(({ work }) =>
    work.some(({ typeName, fields, isComplete }) => typeName === 'StartQuest' && fields['key'] && isComplete),
  );

/** Running quests, and those that may begin again. */
export function restartQuest(
  engine: QuestEngine,
  uid: number,
  { refuse }: { readonly refuse?: (key: string) => string | null } = {},
): Restarted {
  const running = engine.getQuest(uid);
  const ended = engine.ended.find((quest) => quest.uid === uid);
  const key = running?.definition.key ?? (ended && beginsAgain(ended, engine.ended) ? ended.key : undefined);
  // What has paid already does not pay twice.
  const isDone = running && (running.won || running.movedTheStory || hasLedOn(running));
  if (!key || isDone) return { ok: false, reason: t('quest.refused.unknown') };
  const refusal = refuse?.(key);
  if (refusal) return { ok: false, reason: refusal };
  if (ended && asksAtCourt(engine, ended)) {
    return { ok: true, reason: t('quest.asksAgain', { name: ended.title }) };
  }
  const questor = running ? questorOf(running) : null;
  const quest = engine.setUp(key, questor);
  // The old one stays when there is no new one.
  if (!quest) return { ok: false, reason: t('quest.refused.noPlace') };
  if (running) {
    quest.gainedBefore = gainsOf(running);
    engine.tearDown(running, false);
  }
  return { ok: true, quest: engine.startQuestImmediate(quest) };
}

function questorOf(quest: Quest) {
  for (const person of quest.resources.values()) {
    if (person.kind !== 'Person' || person.npc !== quest.questor || person.npc === '') continue;
    const { npc, name, sex, faction, home: site, looks } = person;
    return { npc, name, sex, faction, site, ...(looks ? { looks } : {}) };
  }
  return null;
}
