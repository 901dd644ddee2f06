/** What a quest leaves behind: its outcome, what people say of it, and a world in order. */

import type { QuestText } from '../questHost';
import type { PackRow } from '../script/packList';
import type { Quest } from './quest';

export interface EndedQuest {
  readonly uid: number;
  readonly key: string;
  readonly title: string;
  readonly won: boolean;
  readonly questor: string;
  readonly endedAt: number;
  readonly regionName: string;
  /** What the questor says when the player comes back, until their next quest. */
  greeting: QuestText | null;
  /** What people tell for a week. */
  rumours: readonly QuestText[];
}

/** A quest well done is remembered by those who gave it. */
const THANKS = 5;

/** Null for a quest that left without an outcome. */
export function endQuest(quest: Quest, hasOutcome: boolean, row: PackRow | undefined): EndedQuest | null {
  const { host, won } = quest;
  quest.questComplete = true;
  for (const resource of quest.resources.values()) {
    if (resource.kind !== 'Item' || resource.at !== 'pack') continue;
    const ref = quest.ref(resource.symbol);
    if (resource.permanent) host.releaseItem(ref);
    else host.removeFromPack(ref);
  }
  host.freeFoes(quest.uid);
  if (hasOutcome && won) {
    for (const person of quest.resources.values()) {
      if (person.kind === 'Person' && person.isQuestor && person.faction > 0) {
        host.changeReputation(person.faction, THANKS);
      }
    }
    if (row?.membership === 'P') host.joinGuild(row.group);
  }
  host.onQuestEnded(quest.uid, hasOutcome ? won : null);
  // A find or an event that no journal tells of is no quest to look back on.
  if (!hasOutcome || (row?.group === 'None' && quest.log.size === 0)) return null;
  return {
    uid: quest.uid,
    key: quest.definition.key,
    title: quest.title,
    won,
    questor: quest.questor,
    endedAt: quest.commons.time,
    regionName: quest.regionName,
    greeting: quest.wording(won ? 1008 : 1009),
    rumours: quest.wordings(won ? 1007 : 1006),
  };
}
