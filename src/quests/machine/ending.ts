/** Ends a quest: its outcome, later rumours, and cleaning up its items and foes. */

import { MINUTES_PER_DAY } from '../../core/clock';
import { BUILDING } from '../../core/codes/places';
import { placesOf } from '../journal/notebook';
import { clockIsDeadline, onlyReportIsLeft } from '../journal/taskAnalysis';
import type { Outcome, QuestSite, QuestText, TownLooks } from '../questHost';
import { isStory } from '../script/definition';
import type { PackRow } from '../script/packList';
import type { Line } from '../statements/line';
import { awaitedBy } from '../statements/operands';
import { paragraphsOf } from '../talk/paragraphs';
import { gainsOf, raisesStanding } from './gains';
import { isLetter } from './letters';
import { openTrade } from './personLook';
import type { Quest } from './quest';
import type { ItemResource } from './resources';
import { standsAt } from './whereabouts';

/** What the player reads of an ending. `otherwise`: they took another side, or said no. */
export type Verdict = Outcome | 'otherwise';

/** Game minutes for which people talk about an ended quest. */
export const RUMOUR_MINUTES = 7 * MINUTES_PER_DAY;
/** Game minutes for which the questor greets the player with the quest. */
export const GREETING_MINUTES = 30 * MINUTES_PER_DAY;

/** A building by its map id and key. */
export type House = readonly [mapId: number, buildingKey: number];

export const isSameHouse =
  ([mapId, key]: House) =>
  (other: House): boolean =>
    other[0] === mapId && other[1] === key;

/** What a quest says of a person, as they are shown. */
export interface Role {
  /** Their id in quests. */
  readonly npc: string;
  /** As in `PersonResource`. */
  readonly likeness?: string;
  readonly name: string;
  readonly sex: 'male' | 'female';
  readonly faction: number;
  readonly looks?: TownLooks;
  /** Their trade, if everybody can see it. */
  readonly trade?: string;
}

/** A person of an ended quest who lives in a building. */
export interface Settler extends Role {
  /** `KEY:SYMBOL` of their quest. */
  readonly role: string;
  /** For `tradeText`. */
  readonly trade: string;
  readonly house: House;
  /** As in `PersonResource`. */
  readonly at: string;
  readonly marker: number;
}

export interface EndedQuest {
  readonly uid: number;
  readonly key: string;
  readonly title: string;
  readonly outcome: Outcome;
  /** Older saves have none. */
  readonly verdict?: Verdict;
  /** All that the player has read of it, as paragraphs, the newest last. Older saves have none. */
  readonly pages?: readonly (readonly string[])[];
  readonly questor: string;
  /** Name of the questor. Older saves have none. */
  readonly giver?: string;
  readonly endedAt: number;
  readonly regionName: string;
  /** Where people speak of it. Older saves have none. */
  readonly regions?: readonly string[];
  /** The questor's greeting for `GREETING_MINUTES`, or until their next quest. */
  greeting: QuestText | null;
  /** Told for `RUMOUR_MINUTES` after the end. */
  rumours: readonly QuestText[];
  /** Rewards of a lost main quest, which can be restarted but must not pay twice. */
  readonly gains?: readonly string[];
  /** The court will offer it again. */
  asksAtCourt?: true;
  /** Buildings that it spoke of, which keep their names. Older saves have none. */
  readonly houses?: readonly House[];
  /** People who stay where they live. Older saves have none. */
  readonly settlers?: readonly Settler[];
}

/** Only guilds lose patience. Courts do not, as the main story depends on their favour. */
const GUILD_GROUPS: readonly string[] = [
  'FightersGuild',
  'MagesGuild',
  'HolyOrder',
  'KnightlyOrder',
  'DarkBrotherHood',
  'GeneralPopulace',
];
/** Reputation with the giver's faction for a quest that was won. */
export const REPUTATION_REWARD = 5;
/** Reputation with a guild for a quest that was lost. */
const REPUTATION_LOSS = -2;

/** A quest without a goal, or one that moved the main story on without a reward, is neither won nor lost. */
function outcomeOf(quest: Quest): Outcome {
  if (quest.won) return 'won';
  if (quest.movedTheStory) return 'over';
  return quest.hasGoal || clockIsDeadline(quest, quest.endedBy) ? 'lost' : 'over';
}

/** Whether the player chose this ending: it pays or praises them, or it follows from their answer to a question. */
function isChoice(quest: Quest): boolean {
  const task = quest.getTask(quest.endedBy);
  if (!task || quest.getClock(task.symbol)) return false;
  const causes = new Set([task]);
  // The last task may only combine several endings, so follow what it waits for. The loop includes new entries.
  for (const cause of causes)
    for (const symbol of awaitedBy(cause)) {
      const awaited = quest.getTask(symbol);
      if (awaited && quest.taskIsSet(awaited)) causes.add(awaited);
    }
  const symbols: readonly unknown[] = [...causes].map(({ symbol }) => symbol);
  const isAnswer = ({ typeName, fields: { yes, no } }: Line<Quest>) =>
    typeName === 'Prompt' && (symbols.includes(yes) || symbols.includes(no));
  return (
    task.work.some(({ typeName }) => typeName === 'GetItem') ||
    [...causes].some(({ work }) => work.some(raisesStanding)) ||
    [...quest.tasks.values()].some(({ work }) => work.some(isAnswer))
  );
}

/**
 * The main story has gone on without it: it was ended by a flag that only other quests set, or by a clock that such a
 * flag has started.
 */
function isLeftBehind(quest: Quest): boolean {
  const { endedBy } = quest;
  const startsEnd = ({ typeName, fields }: Line<Quest>) =>
    typeName === 'StartStopTimer' && fields['order'] === 'start' && fields['clock'] === endedBy;
  return [...quest.tasks.values()].some(
    (task) =>
      task.flag >= 0 &&
      !quest.raisesFlag(task) &&
      (task.symbol === endedBy || (quest.taskIsSet(task) && task.work.some(startsEnd))),
  );
}

/** Whether the line changes the giver's opinion of the player. */
const judgesPlayer = (quest: Quest, { typeName, fields }: Line<Quest>): boolean =>
  typeName === 'ChangeRepute' && quest.getPerson(String(fields['person']))?.isQuestor === true;

/** Whether a lost quest raises the opinion of all its givers. It is then neither a failure nor a choice. */
function pleasesGivers(quest: Quest): boolean {
  const opinions = quest.getTask(quest.endedBy)?.work.filter((line) => judgesPlayer(quest, line)) ?? [];
  return opinions.length > 0 && opinions.every(raisesStanding);
}

export function verdictOf(quest: Quest, outcome: Outcome): Verdict {
  if (quest.movedTheStory) return 'won';
  if (outcome === 'lost' && (isLeftBehind(quest) || pleasesGivers(quest))) return 'over';
  return outcome === 'lost' && isChoice(quest) ? 'otherwise' : outcome;
}

/** Whether the script has changed the giver's opinion of the player. Then a loss costs nothing more. */
const judgesItself = (quest: Quest): boolean =>
  [...quest.tasks.values()].some(
    ({ wasSet, work }) => wasSet && work.some((line) => judgesPlayer(quest, line)),
  );

/** People speak of a quest where it began, where its people live, and where its places lie. */
export function regionsOf({ regionName, resources }: Quest): readonly string[] {
  const regions = new Set([regionName]);
  for (const resource of resources.values()) {
    if (resource.kind === 'Place') regions.add(resource.siteDetails.regionName);
    else if (resource.kind === 'Person' && resource.home) regions.add(resource.home.regionName);
  }
  return [...regions];
}

const houseAt = ({ mapId, buildingKey }: QuestSite): House => [mapId, buildingKey];

/** People in their own house or shop, and those whom the quest has brought to a house. Guests of an inn leave. */
function settlersOf(quest: Quest): readonly Settler[] {
  return [...quest.resources.values()].flatMap((person) => {
    if (person.kind !== 'Person' || person.isIndividualNPC || person.isQuestor || person.companion) return [];
    const { symbol, npc, likeness, name, sex, faction, looks, at, marker } = person;
    const site = standsAt(quest, person);
    if (at === null || site?.siteType !== 'Building') return [];
    if (at !== 'home' && (site.buildingType ?? 0) < BUILDING.House1) return [];
    const trade = openTrade(quest, person);
    const house = houseAt(site);
    const role = `${quest.definition.key}:${symbol}`;
    const appearance = { ...(likeness ? { likeness } : {}), ...(looks ? { looks } : {}) };
    return { role, npc, name, sex, faction, ...appearance, trade, house, at, marker };
  });
}

/** What a letter says, as the player can still read it after the quest. Undefined for other items. */
function letterText(quest: Quest, item: ItemResource): string | undefined {
  const declared = quest.declarations.get(item.symbol);
  const text = declared?.kind === 'Item' && isLetter(item) ? quest.wording(declared.used) : null;
  return text ? paragraphsOf(text).join('\n') : undefined;
}

/** Null if the quest is not listed among the ended ones. */
export function endQuest(quest: Quest, hasOutcome: boolean, row: PackRow | undefined): EndedQuest | null {
  const { host } = quest;
  const outcome = outcomeOf(quest);
  const won = outcome === 'won';
  quest.questComplete = true;
  const gains = new Set(gainsOf(quest));
  for (const resource of quest.resources.values()) {
    if (resource.kind !== 'Item' || resource.at !== 'pack') continue;
    const { permanent, symbol } = resource;
    // A restarted quest gives its items again.
    if (permanent && hasOutcome && !quest.gainedBefore.has(symbol)) {
      host.releaseItem(quest.ref(symbol), letterText(quest, resource));
      gains.add(symbol);
    } else host.removeFromPack(quest.ref(symbol));
  }
  host.freeFoes(quest.uid);
  const losesTrust =
    verdictOf(quest, outcome) === 'lost' &&
    row !== undefined &&
    GUILD_GROUPS.includes(row.group) &&
    !judgesItself(quest);
  if (hasOutcome && (won || losesTrust)) {
    for (const person of quest.resources.values()) {
      if (person.kind === 'Person' && person.isQuestor && person.faction > 0) {
        host.changeReputation(person.faction, won ? REPUTATION_REWARD : REPUTATION_LOSS);
      }
    }
    if (won && row?.membership === 'P') host.joinGuild(row.group);
  }
  // The dead stay dead in rumours, even if the player came back too late.
  const isDone = won || onlyReportIsLeft(quest);
  // Good rumours also for an ending without a verdict, if the quest has a text for them.
  const wellSpoken = (well: number, ill: number) =>
    isDone || (outcome === 'over' && quest.hasText(well)) ? well : ill;
  // Rumours of success that are already known are not followed by rumours of failure.
  const news = quest.rumours.has(1007) ? [...quest.rumours] : [wellSpoken(1007, 1006), ...quest.rumours];
  host.onQuestEnded(quest.uid, hasOutcome ? outcome : null);
  // Events that were never in the journal are not listed.
  if (!hasOutcome || (row?.group === 'None' && quest.log.size === 0)) return null;
  return {
    uid: quest.uid,
    key: quest.definition.key,
    // Without a name and a journal entry, the player never saw the quest.
    title: quest.log.size > 0 ? quest.title : quest.displayName,
    outcome,
    verdict: verdictOf(quest, outcome),
    pages: [...quest.pages.values()].map(paragraphsOf),
    questor: quest.questor,
    ...(quest.giver ? { giver: quest.giver.name } : {}),
    endedAt: quest.commons.time,
    regionName: quest.regionName,
    regions: regionsOf(quest),
    greeting: quest.greeting(wellSpoken(1008, 1009)),
    rumours: news.flatMap((message) => quest.wordings(message)),
    ...(gains.size > 0 && outcome === 'lost' && isStory(quest.definition.key) ? { gains: [...gains] } : {}),
    houses: placesOf(quest)
      .filter(({ siteType }) => siteType === 'Building')
      .map(houseAt),
    settlers: settlersOf(quest),
  };
}
