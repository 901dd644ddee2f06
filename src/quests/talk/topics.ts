/** What people know about running quests. */

import { BUILDING } from '../../core/codes/places';
import { thingName } from '../../rules/tableNames';
import { addressText } from '../../text/compose';
import { t } from '../../text/textManager';
import { nextStep } from '../journal/nextStep';
import { onlyReportIsLeft } from '../journal/taskAnalysis';
import { GREETING_MINUTES, RUMOUR_MINUTES, regionsOf } from '../machine/ending';
import type { QuestEngine } from '../machine/engine';
import type { Quest } from '../machine/quest';
import { foundAt, isAtSite, isGone } from '../machine/whereabouts';
import type { QuestSite, QuestText } from '../questHost';
import { siteNameOf, townNameOf } from '../siteNames';

export interface QuestTopic {
  readonly uid: number;
  readonly symbol: string;
  readonly kind: 'Person' | 'Place' | 'Item';
  readonly name: string;
}

/** The texts are about absent people. They do not fit the dead or the player's companions. */
const isSpokenOf = (quest: Quest, symbol: string): boolean =>
  !isGone(quest, symbol) && !quest.getPerson(symbol)?.companion;

/** The quest has paid and only waits for a last clock. Topics and rumours treat it as ended. */
const isSettled = (quest: Quest): boolean => quest.won && nextStep(quest) === null;
const openQuests = (engine: QuestEngine): readonly Quest[] =>
  [...engine.quests.values()].filter((quest) => !isSettled(quest));

/** Items, people and places that the player can ask about. Hidden ones must have been mentioned first. */
export function questTopics(engine: QuestEngine): readonly QuestTopic[] {
  const topics: QuestTopic[] = [];
  for (const quest of openQuests(engine)) {
    for (const { symbol, anyInfo } of quest.definition.resources) {
      const resource = quest.resources.get(symbol);
      if (!quest.hasText(anyInfo) || (quest.linked.has(symbol) && !quest.known.has(symbol))) continue;
      if (!isSpokenOf(quest, symbol)) continue;
      if (resource?.kind === 'Person') {
        topics.push({ uid: quest.uid, symbol, kind: 'Person', name: resource.name });
      } else if (resource?.kind === 'Item') {
        topics.push({ uid: quest.uid, symbol, kind: 'Item', name: thingName(resource.record.name) });
      } else if (resource?.kind === 'Place') {
        const name = siteNameOf(resource.siteDetails);
        topics.push({ uid: quest.uid, symbol, kind: 'Place', name });
      }
    }
  }
  return topics;
}

interface MentionedSite {
  readonly name: string;
  readonly site: QuestSite;
}

/**
 * People and places that quests have mentioned, for asking the way. Those with texts of their own are topics instead.
 */
export function mentionedSites(engine: QuestEngine): readonly MentionedSite[] {
  const all = openQuests(engine).flatMap((quest) =>
    quest.definition.resources.flatMap(({ symbol, anyInfo }) => {
      if (quest.hasText(anyInfo) || !quest.known.has(symbol)) return [];
      const site = siteOfTopic(quest, symbol);
      return site ? [{ name: quest.getPerson(symbol)?.name ?? siteNameOf(site), site }] : [];
    }),
  );
  // Several quests may mention the same place.
  return all.filter(({ name, site: { mapId, buildingKey } }, at) => {
    const isIt = (one: MentionedSite) =>
      one.name === name && one.site.mapId === mapId && one.site.buildingKey === buildingKey;
    return all.findIndex(isIt) === at;
  });
}

/** Where people send a player who looks for a person or place. */
function siteOfTopic(quest: Quest, symbol: string): QuestSite | null {
  const resource = quest.resources.get(symbol);
  if (resource?.kind === 'Place') return resource.siteDetails;
  return resource?.kind === 'Person' && !resource.isQuestor ? foundAt(quest, resource) : null;
}

/**
 * The player's question for directions. Includes the town for palaces, which have no name, and if several places in `all`
 * have the same name, as many banks do.
 */
export function wayQuestion(
  name: string,
  site: QuestSite,
  all: readonly { readonly name: string }[] = [],
): string {
  const town = townNameOf(site);
  if (site.buildingType === BUILDING.Palace && site.buildingName === name)
    return t('quest.way.askPalace', { town });
  const isOneOfMany = all.filter((one) => one.name === name).length > 1;
  return t('quest.way.ask', { name: isOneOfMany ? addressText(name, town) : name });
}

/** The answer about a topic. Everything that it names can be asked about from now on. */
export function answerTopic(
  engine: QuestEngine,
  { uid, symbol }: Pick<QuestTopic, 'uid' | 'symbol'>,
): QuestText | null {
  const quest = engine.getQuest(uid);
  const declared = quest?.declarations.get(symbol);
  if (!quest || !declared) return null;
  const site = siteOfTopic(quest, symbol);
  const isThere = site !== null && isAtSite(engine.here, site);
  return quest.hearsay(declared.anyInfo, { about: symbol, isThere });
}

/**
 * The site that an answer is about, if it is in another town that the answer does not mention ("At the Old Library,
 * north of here."); otherwise null.
 */
export function siteLeftOut(
  { here, quests }: QuestEngine,
  { uid, symbol }: Pick<QuestTopic, 'uid' | 'symbol'>,
  answer: string,
): QuestSite | null {
  const quest = quests.get(uid);
  const site = quest ? siteOfTopic(quest, symbol) : null;
  if (!site || site.mapId === here.mapId) return null;
  return answer.toLowerCase().includes(townNameOf(site).toLowerCase()) ? null : site;
}

const [RUMOURS_DURING, RUMOURS_AFTER] = [1005, 1007];

/**
 * What has happened since replaces the rumours of a quest's beginning. People know of a death before the player is paid
 * for it.
 */
function rumourMessages(quest: Quest): readonly number[] {
  const isOver = isSettled(quest);
  const told = isOver || onlyReportIsLeft(quest) ? RUMOURS_AFTER : RUMOURS_DURING;
  const news = quest.rumours.size > 0 ? quest.rumours : [told];
  const own = quest.definition.resources.flatMap(({ symbol, rumors }) =>
    !isOver && isSpokenOf(quest, symbol) ? rumors : [],
  );
  return [...news, ...own].filter((message) => quest.hasText(message));
}

/** A rumour of the region; null if there is none. */
export function questRumour(engine: QuestEngine, regionName: string): QuestText | null {
  const told: (() => QuestText | null)[] = [];
  for (const quest of engine.quests.values()) {
    if (!regionsOf(quest).includes(regionName)) continue;
    for (const message of rumourMessages(quest)) told.push(() => quest.hearsay(message));
  }
  for (const quest of engine.ended) {
    const { regions = [quest.regionName], endedAt } = quest;
    if (!regions.includes(regionName) || engine.time - endedAt > RUMOUR_MINUTES) continue;
    for (const text of quest.rumours) told.push(() => text);
  }
  return told[Math.floor(engine.host.random() * told.length)]?.() ?? null;
}

/** How a questor greets the player after their last quest. It may still go on behind the scenes. */
export function questorGreeting(engine: QuestEngine, npc: string): QuestText | null {
  const won = [...engine.quests.values()].findLast((quest) => quest.questor === npc && quest.won);
  const last = engine.ended.findLast(({ questor, greeting }) => questor === npc && greeting !== null);
  const isRecent = last !== undefined && engine.time - last.endedAt <= GREETING_MINUTES;
  return won?.greeting(1008) ?? (isRecent ? last.greeting : null);
}
