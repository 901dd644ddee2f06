/** The quests' section of a save, and the list of quests that cannot run or were given up. */

import { isRecord, numberOf, recordOf } from '../../core/loose';
import type { Json, SaveSection } from '../../core/saveSection';
import type { Outcome } from '../questHost';
import { storyKey } from '../script/definition';
import { QuestTables } from '../script/tables';
import { sendAgain } from '../statements/foes';
import type { EndedQuest } from './ending';
import type { QuestEngine, StandingOffer } from './engine';
import { gainsOf } from './gains';
import type { Quest } from './quest';
import { QUEST_MOMENTS, readQuest, type SavedQuest, type ShelvedQuest, writeQuest } from './savedQuests';
import { type QuestNews, takeOverQuestions } from './together';

interface SavedQuests {
  readonly nextUid: number;
  readonly flags: readonly number[];
  readonly quests: readonly Json[];
  readonly shelved: readonly ShelvedQuest[];
  readonly ended: readonly SavedEnding[];
  readonly endedTogether?: readonly QuestNews[];
  readonly offers?: readonly SavedOffer[];
  /** Quests that begin once an heir has entered the world. */
  readonly begins?: readonly string[];
}

type SavedOffer = Omit<StandingOffer, 'quest'> & { readonly quest: Json };

type SavedEnding = Omit<EndedQuest, 'outcome'> & { readonly outcome?: Outcome; readonly won?: boolean };

const record = (raw: Json) => raw as unknown as SavedQuest;

export function questSection(engine: QuestEngine): SaveSection {
  return {
    key: 'quest',
    moments: {
      minutes: [
        ...QUEST_MOMENTS.map((path) => `quests.*.${path}`),
        ...QUEST_MOMENTS.map((path) => `shelved.*.quest.${path}`),
        'shelved.*.since',
        'ended.*.endedAt',
        'offers.*.until',
      ],
    },
    write: () => {
      const saved: SavedQuests = {
        nextUid: engine.nextUid,
        flags: [...engine.flags],
        quests: [...engine.quests.values()].map(writeQuest),
        shelved: [...engine.shelved.values()],
        ended: engine.ended,
        endedTogether: [...engine.endedTogether.values()],
        offers: engine.offers.map(({ quest, ...offer }) => ({ ...offer, quest: writeQuest(quest) })),
      };
      return JSON.parse(JSON.stringify(saved)) as Json;
    },
    load: (raw = {}) => {
      if (!isRecord(raw)) throw new Error('[quest] the section has another form');
      loadQuests(engine, raw as Partial<SavedQuests>);
    },
  };
}

function loadQuests(engine: QuestEngine, saved: Partial<SavedQuests>): void {
  engine.reset();
  for (const flag of saved.flags ?? []) engine.flags.add(flag);
  for (const ended of saved.ended ?? []) engine.ended.push({ ...ended, outcome: outcomeOf(ended) });
  for (const news of saved.endedTogether ?? []) engine.endedTogether.set(news.id, news);
  for (const shelved of saved.shelved ?? []) engine.shelved.set(record(shelved.quest).uid, shelved);
  for (const raw of saved.quests ?? []) {
    const quest = revive(engine, raw);
    if (quest) {
      sendComing(quest);
      engine.quests.set(quest.uid, quest);
    } else {
      console.warn(`[quest] ${record(raw).key} waits until its script is back`);
      shelve(engine, raw);
    }
  }
  engine.offers = (saved.offers ?? []).flatMap(({ quest: raw, ...offer }) => {
    const quest = revive(engine, raw);
    return quest ? { ...offer, quest } : [];
  });
  const uids = [
    ...engine.quests.keys(),
    ...engine.shelved.keys(),
    ...engine.ended.map(({ uid }) => uid),
    ...engine.offers.map(({ quest }) => quest.uid),
  ];
  engine.nextUid = Math.max(saved.nextUid ?? 1, ...uids.map((uid) => uid + 1));
  for (const quest of engine.quests.values()) repeatQuestions(engine, quest);
  for (const key of saved.begins ?? []) engine.defer(() => engine.startQuest(key));
}

/**
 * The section for the heir of a character. They have none of the parent's quests. The main story begins again, without
 * the shipwreck, unless the parent has finished it. The agent has spoken to the heir already, as her letters are for the
 * shipwrecked. The uids continue: things in inherited chests may still refer to the parent's quests.
 */
export function questsOfHeir(parents: Json | undefined): Json {
  const { flags, nextUid } = recordOf(parents);
  const tables = new QuestTables();
  const flagOf = (name: string) => tables.id('globalVars', name) ?? -1;
  const end = flagOf('FinishedMantellanCrux');
  const isFinished = Array.isArray(flags) && flags.includes(end);
  return {
    nextUid: numberOf(nextUid, 1),
    ...(isFinished
      ? { flags: [end] }
      : { flags: [flagOf('MetLadyBrisienna')], begins: [storyKey(999), storyKey(977)] }),
  };
}

/** Older saves have only won and lost. */
const outcomeOf = ({ outcome, won }: SavedEnding): Outcome => outcome ?? (won ? 'won' : 'lost');

function revive(engine: QuestEngine, raw: Json): Quest | null {
  const { key } = record(raw);
  const definition = engine.library.definition(key);
  if (!definition) return null;
  try {
    return readQuest(raw, definition, engine, engine.library.tablesOf(key));
  } catch (error) {
    console.warn(
      `[quest] the saved ${key} cannot be read: ${error instanceof Error ? error.message : error}`,
    );
    return null;
  }
}

function sendComing(quest: Quest): void {
  for (const foe of quest.resources.values()) {
    if (foe.kind !== 'Foe' || !foe.coming) continue;
    sendAgain(quest, foe, foe.coming);
    foe.coming = 0;
  }
}

function shelve(engine: QuestEngine, quest: Json, isPaid = false): void {
  const { uid, key, resources } = record(quest);
  engine.shelved.set(uid, { key, since: engine.time, quest, ...(isPaid ? { isPaid } : {}) });
  for (const { kind, symbol } of resources ?? []) {
    if (kind === 'Item') engine.host.removeFromPack({ uid, symbol });
  }
}

/** The player gives up a quest for now: its clocks stop, and its state is kept. */
export function putAside(engine: QuestEngine, quest: Quest): void {
  engine.quests.delete(quest.uid);
  engine.host.freeFoes(quest.uid);
  shelve(engine, writeQuest(quest), gainsOf(quest).size > 0);
  engine.host.onQuestEnded(quest.uid, null);
  engine.host.mountCurrentSite();
}

function repeatQuestions(engine: QuestEngine, quest: Quest): void {
  for (const question of quest.questions) engine.putQuestion(quest, question);
  // The friend who was asked may never come back.
  const { asked } = quest.together ?? {};
  if (asked) takeOverQuestions(quest, asked.by);
}

export interface Reclaimed {
  readonly ok: boolean;
  readonly reason?: 'running' | 'unknown' | 'noScript';
  readonly quest?: Quest;
  /** Number of items that were returned to the pack. */
  readonly returned: number;
}

/** Continues a quest that was put aside. */
export function reclaimQuest(engine: QuestEngine, uid: number): Reclaimed {
  if (engine.quests.has(uid)) return { ok: false, reason: 'running', returned: 0 };
  const shelved = engine.shelved.get(uid);
  if (!shelved) return { ok: false, reason: 'unknown', returned: 0 };
  const quest = revive(engine, shelved.quest);
  if (!quest) return { ok: false, reason: 'noScript', returned: 0 };
  const stood = engine.time - shelved.since;
  let returned = 0;
  for (const resource of quest.resources.values()) {
    if (resource.kind === 'Clock' && resource.endsAt !== null) resource.endsAt += stood;
    if (resource.kind === 'Foe') sendAgain(quest, resource, resource.spawned + (resource.leftBehind ?? 0));
    if (resource.kind !== 'Item' || resource.at !== 'pack') continue;
    quest.putIntoPack(resource);
    returned++;
  }
  // Spawners also continue with the time that was left.
  for (const { work } of quest.tasks.values())
    for (const { memory } of work) if (memory['next'] !== undefined) memory['next'] += stood;
  engine.shelved.delete(uid);
  engine.add(quest);
  engine.host.mountCurrentSite();
  repeatQuestions(engine, quest);
  return { ok: true, quest, returned };
}
