/** What a quest leaves behind: its outcome, what people say of it, and a world in order. */

import { clockIsDeadline } from '../journal/taskAnalysis';
import type { Outcome, QuestText } from '../questHost';
import { isStory } from '../script/definition';
import type { PackRow } from '../script/packList';
import { gainsOf } from './gains';
import type { Quest } from './quest';

export interface EndedQuest {
  readonly uid: number;
  readonly key: string;
  readonly title: string;
  readonly outcome: Outcome;
  readonly questor: string;
  readonly endedAt: number;
  readonly regionName: string;
  /** What the questor says when the player comes back, until their next quest. */
  greeting: QuestText | null;
  /** What people tell for a week. */
  rumours: readonly QuestText[];
  /** What it gave all the same: only of links of the great story, which can begin again. */
  readonly gains?: readonly string[];
  /** Begun again by calling at court. */
  asksAtCourt?: true;
}

/** A quest well done is remembered by those who gave it. */
const THANKS = 5;

/** A quest without a goal, or one that has moved the great story on without thanks, is neither won nor lost. */
function outcomeOf(quest: Quest): Outcome {
  if (quest.won) return 'won';
  if (quest.movedTheStory) return 'over';
  return quest.hasGoal || clockIsDeadline(quest, quest.endedBy) ? 'lost' : 'over';
}

/** Null for a quest that left without an outcome. */
export function endQuest(quest: Quest, hasOutcome: boolean, row: PackRow | undefined): EndedQuest | null {
  const { host } = quest;
  const outcome = outcomeOf(quest);
  const won = outcome === 'won';
  quest.questComplete = true;
  const gains = new Set(gainsOf(quest));
  for (const resource of quest.resources.values()) {
    if (resource.kind !== 'Item' || resource.at !== 'pack') continue;
    const { permanent, symbol } = resource;
    // A quest that begins again gives its things again.
    if (permanent && hasOutcome && !quest.gainedBefore.has(symbol)) {
      host.releaseItem(quest.ref(symbol));
      gains.add(symbol);
    } else host.removeFromPack(quest.ref(symbol));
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
  // Of what is merely over people speak well, if they have words for it.
  const wellSpoken = (well: number, ill: number) =>
    won || (outcome === 'over' && quest.hasText(well)) ? well : ill;
  host.onQuestEnded(quest.uid, hasOutcome ? outcome : null);
  // A find or an event that no journal tells of is no quest to look back on.
  if (!hasOutcome || (row?.group === 'None' && quest.log.size === 0)) return null;
  return {
    uid: quest.uid,
    key: quest.definition.key,
    // What had neither a name nor a word in the journal has run unseen.
    title: quest.log.size > 0 ? quest.title : quest.displayName,
    outcome,
    questor: quest.questor,
    endedAt: quest.commons.time,
    regionName: quest.regionName,
    greeting: quest.wording(wellSpoken(1008, 1009)),
    rumours: quest.wordings(wellSpoken(1007, 1006)),
    ...(gains.size > 0 && outcome === 'lost' && isStory(quest.definition.key) ? { gains: [...gains] } : {}),
  };
}
