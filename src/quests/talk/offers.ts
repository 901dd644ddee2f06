/** Decides who offers which quests to the player. */

import { MINUTES_PER_DAY } from '../../core/clock';
import { nextStep } from '../journal/nextStep';
import type { QuestEngine } from '../machine/engine';
import type { Quest } from '../machine/quest';
import type { NpcFacts, QuestText } from '../questHost';
import type { PackRow } from '../script/packList';
import { createStatement } from '../statements/registry';
import { isDeadly, termsOf } from './terms';

export interface QuestGiver extends NpcFacts {
  /** The group in the lists for which they offer quests. */
  readonly group: string;
  /** Letter of their temple in the lists. */
  readonly temple?: string;
}

/** The player's properties that matter for offers. */
export interface Applicant {
  readonly level: number;
  readonly sex: 'male' | 'female';
  /** Rank in the giver's guild; null for non-members. */
  readonly rank: number | null;
  /** Reputation with the giver's guild or faction. */
  readonly reputation: number;
  /** False if the player wants no adult content. */
  readonly wantsAdult?: boolean;
}

const SAME_GROUP: Readonly<Record<string, string>> = { Commoner: 'Commoners', Noble: 'Nobility' };
const SOCIAL_GROUPS = ['Commoners', 'Merchants', 'Nobility', 'Witches'];
/** Towns have many people to ask, but a coven has only two, days away from the next. */
const ALWAYS_BUSY = 'Witches';
/** Members up to this rank also get the errands for strangers that suit them, as there are few others. */
const MAX_LOW_RANK = 1;
/** Game minutes after which an ended quest can be offered again. */
const REPEAT_AFTER = 7 * MINUTES_PER_DAY;
/** From this value on, a requirement is a reputation. */
const FIRST_REPUTATION = 10;

function suits(row: PackRow, giver: QuestGiver, player: Applicant): boolean {
  const { membership, minReq, level, until } = row;
  if (player.level < level || (until > 0 && player.level > until)) return false;
  const isSocial = SOCIAL_GROUPS.includes(giver.group);
  if (isSocial) {
    if (membership === 'M' && player.sex !== 'male') return false;
    if (membership === 'F' && player.sex !== 'female') return false;
  } else if (membership === 'N' || membership === 'L') {
    if (player.rank !== null && (membership === 'N' || player.rank > MAX_LOW_RANK)) return false;
  } else if (player.rank === null || (membership !== 'M' && membership !== giver.temple)) return false;
  if (minReq >= FIRST_REPUTATION) return player.reputation >= minReq;
  return (isSocial ? player.level : (player.rank ?? 0)) >= minReq;
}

/** The quests that this giver can offer to the player now. */
export function openOffers(engine: QuestEngine, giver: QuestGiver, player: Applicant): readonly PackRow[] {
  const taken = new Set([...engine.quests.values()].map(({ definition }) => definition.key));
  for (const { key, isPaid } of engine.shelved.values()) if (isPaid) taken.add(key);
  const now = engine.host.now();
  for (const { key, endedAt } of engine.ended) if (now - endedAt < REPEAT_AFTER) taken.add(key);
  // The journal can continue a quest that was given up, so a new offer would allow a second reward.
  const hadOnce = new Set([...engine.ended, ...engine.shelved.values()].map(({ key }) => key));
  return engine.library.rows.filter((row) => {
    if ((SAME_GROUP[row.group] ?? row.group) !== giver.group || taken.has(row.name)) return false;
    if (row.flag === 'X' && player.wantsAdult === false) return false;
    if (row.flag === '1' && hadOnce.has(row.name)) return false;
    return suits(row, giver, player) && engine.library.definition(row.name) !== undefined;
  });
}

/** The same result for a whole day. */
function hasWorkToday(npc: string, day: number): boolean {
  let mixed = day;
  for (const letter of npc) mixed = (Math.imul(mixed, 31) + letter.charCodeAt(0)) >>> 0;
  return mixed % 3 === 0;
}

/** The quests for beginners. */
export const firstErrands = (engine: QuestEngine, giver: QuestGiver, player: Applicant): readonly PackRow[] =>
  openOffers(engine, giver, player).filter(({ until }) => until > 0);

/** Whether the player is a beginner who has not had a quest yet. */
function isUnproved({ library, quests, shelved, ended }: QuestEngine, { level }: Applicant): boolean {
  const work = new Set(library.rows.map(({ name }) => name));
  const had = [
    ...[...quests.values()].map(({ definition }) => definition.key),
    ...[...shelved.values(), ...ended].map(({ key }) => key),
  ];
  return library.rows.some(({ until }) => until >= level) && !had.some((key) => work.has(key));
}

/**
 * Whether a giver has work today: guilds and witches always, others on one day in three, and always if they have quests
 * for beginners. Nobody gives a second quest before the first is done, and commoners give none to a beginner without any
 * quest.
 */
export function givesWork(engine: QuestEngine, giver: QuestGiver, player: Applicant): boolean {
  if ([...engine.quests.values()].some(({ questor }) => questor === giver.npc)) return false;
  if (giver.group === 'Commoners' && isUnproved(engine, player)) return false;
  const day = Math.floor(engine.host.now() / MINUTES_PER_DAY);
  return (
    !SOCIAL_GROUPS.includes(giver.group) ||
    giver.group === ALWAYS_BUSY ||
    hasWorkToday(giver.npc, day) ||
    firstErrands(engine, giver, player).length > 0
  );
}

/** The unfinished quest of this giver, or of their guild if it has no other to offer. */
export function firstToDo(engine: QuestEngine, giver: QuestGiver, player: Applicant): Quest | null {
  const isSocial = SOCIAL_GROUPS.includes(giver.group);
  // A quest may go on until its last clock has run out, after the reward or when it cannot be won any more. A guild has
  // others who give work meanwhile.
  const isToDo = (quest: Quest) => (isSocial && !quest.won) || nextStep(quest) !== null;
  const running = [...engine.quests.values()];
  const own = running.find((quest) => quest.questor === giver.npc && isToDo(quest));
  if (own || isSocial || openOffers(engine, giver, player).length > 0) return own ?? null;
  const isOfGuild = ({ definition }: Quest) =>
    engine.library.rows.some(({ name, group }) => name === definition.key && group === giver.group);
  return running.find((quest) => isOfGuild(quest) && isToDo(quest)) ?? null;
}

/** Whether the player has enough magicka for the spells that the quest asks for. */
function isCastable({ library, host }: QuestEngine, { name }: PackRow): boolean {
  const lines = library.definition(name)?.tasks.flatMap((task) => task.lines) ?? [];
  return lines.every(({ text }) => {
    const action = createStatement(text);
    if (action?.typeName !== 'CastSpellDo') return true;
    return host.canAfford(library.tablesOf(name).id('spells', String(action.fields['spell'])) ?? -1);
  });
}

/** Random order, with quests already done last, the latest at the very end. */
function newFirst({ ended, host }: QuestEngine, rows: readonly PackRow[]): readonly PackRow[] {
  const lots = rows.map((row) => {
    const last = ended.findLastIndex(({ key }) => key === row.name);
    return { row, lot: last < 0 ? host.random() : 1 + last };
  });
  return lots.sort((a, b) => a.lot - b.lot).map(({ row }) => row);
}

/** What this giver has offered today already. */
function standingOffers(engine: QuestEngine, { npc }: QuestGiver): readonly Quest[] {
  const now = engine.host.now();
  engine.offers = engine.offers.filter(({ until }) => until > now);
  return engine.offers.filter(({ giver }) => giver === npc).map(({ quest }) => quest);
}

/** The giver will offer the same quest again until midnight. */
function keepOffer(engine: QuestEngine, { npc: giver }: QuestGiver, quest: Quest | null): Quest | null {
  const until = (Math.floor(engine.host.now() / MINUTES_PER_DAY) + 1) * MINUTES_PER_DAY;
  if (quest) engine.offers = [...engine.offers, { giver, until, quest }];
  return quest;
}

/** The quest that the player has chosen among several. Null if it finds no place. */
export function offerOf(engine: QuestEngine, giver: QuestGiver, key: string): Quest | null {
  const same = standingOffers(engine, giver).find(({ definition }) => definition.key === key);
  return same ?? keepOffer(engine, giver, engine.setUp(key, giver));
}

/** The quest that the giver offers today, a deadly one only if there is no other. Null if there is no work. */
export function drawOffer(engine: QuestEngine, giver: QuestGiver, player: Applicant): Quest | null {
  if (!givesWork(engine, giver, player)) return null;
  const first = firstErrands(engine, giver, player);
  const rows = first.length > 0 ? first : openOffers(engine, giver, player);
  const isOpen = ({ definition }: Quest) => rows.some(({ name }) => name === definition.key);
  const same = standingOffers(engine, giver).find(isOpen);
  if (same) return same;
  let deadly: Quest | null = null;
  for (const row of newFirst(engine, rows)) {
    const quest = isCastable(engine, row) ? engine.setUp(row.name, giver) : null;
    if (!quest) continue;
    if (!isDeadly(quest, player.level)) return keepOffer(engine, giver, quest);
    deadly ??= quest;
  }
  return keepOffer(engine, giver, deadly);
}

/** Who offered work in each house. People of one group have the same quests, so only one of them offers any. */
export class HouseOffers {
  readonly #givers = new Map<string, QuestGiver>();

  #house({ site, group }: QuestGiver): string | null {
    return site?.siteType === 'Building' ? `${site.mapId}:${site.buildingKey}:${group}` : null;
  }

  add(giver: QuestGiver): void {
    const house = this.#house(giver);
    if (house) this.#givers.set(house, giver);
  }

  /** The colleague who has offered work and still has some. Null if there is none, or if they are not here. */
  colleagueOf(
    engine: QuestEngine,
    giver: QuestGiver,
    player: Applicant,
    isHere: (npc: string) => boolean,
  ): QuestGiver | null {
    const first = this.#givers.get(this.#house(giver) ?? '');
    if (!first || first.npc === giver.npc || !isHere(first.npc)) return null;
    return givesWork(engine, first, player) ? first : null;
  }
}

/** The quests that a guild lets the player choose from. Empty for other givers. */
export const jobsOf = (engine: QuestEngine, giver: QuestGiver, player: Applicant): readonly PackRow[] =>
  SOCIAL_GROUPS.includes(giver.group) || !givesWork(engine, giver, player)
    ? []
    : openOffers(engine, giver, player).filter((row) => isCastable(engine, row));

/** Shows the offer with its reward, destination and danger. */
export function offerQuest(engine: QuestEngine, quest: Quest, { level }: Pick<Applicant, 'level'>): void {
  const offer = quest.wording(1000);
  if (!offer) {
    engine.startQuestImmediate(quest);
    return;
  }
  engine.host.ask({
    title: quest.displayName,
    lines: [...offer.lines, ...['', termsOf(quest, level)].map((text) => ({ text }))],
    choices: ['yes', 'no'],
    answer: (choice) => answerOffer(engine, quest, offer, choice === 0),
  });
}

/** Yes starts the quest, no drops it. */
export function answerOffer(
  engine: QuestEngine,
  quest: Quest,
  offer: QuestText | null,
  isAccepted: boolean,
): void {
  const refusal = quest.wording(1001);
  if (isAccepted) {
    if (offer) quest.keepPage(offer);
    engine.startQuestImmediate(quest, true);
  } else if (refusal) engine.host.tell(refusal);
}
