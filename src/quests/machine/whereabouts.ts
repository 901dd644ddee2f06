/** Tests whether the player is at a place, and finds the places of a quest's people, items and foes. */

import type { QuestSite, Whereabouts } from '../questHost';
import type { Quest } from './quest';
import type { FoeResource, ItemResource, PersonResource } from './resources';

export function isAtSite(here: Whereabouts, site: QuestSite): boolean {
  if (here.mapId !== site.mapId) return false;
  if (site.siteType === 'Dungeon') return here.insideDungeon;
  return site.siteType === 'Town' || here.buildingKey === site.buildingKey;
}

/**
 * Whether the player is at a kind of place of the table: a dungeon type only inside the dungeon, other types anywhere
 * in the location.
 */
export function isAtKind(here: Whereabouts, [domain, kind = -1]: readonly number[]): boolean {
  if (domain === 1) return here.insideDungeon && (kind === -1 || here.dungeonType === kind);
  return domain === 2 && here.locationType >= 0 && (kind === -1 || here.locationType === kind);
}

/** Whether a person was removed for good. Named characters may have a part in several quests, but die only once. */
export const isLost = ({ commons }: Quest, { npc, destroyed, isIndividualNPC }: PersonResource): boolean =>
  destroyed || (isIndividualNPC && commons.isLost(npc));

/** Whether a person is dead or has left for good. Some are killed as one of the quest's foes. */
export function isGone(quest: Quest, symbol: string): boolean {
  const person = quest.getPerson(symbol);
  if (person && isLost(quest, person)) return true;
  return [...quest.declarations.values()].some(
    (foe) => foe.kind === 'Foe' && foe.person === symbol && (quest.getFoe(foe.symbol)?.killCount ?? 0) > 0,
  );
}

/** Where a quest shows a person. Null for those who are nowhere, or where they always are. */
export function standsAt(
  quest: Quest,
  { symbol, at, home, hidden, isIndividualNPC }: PersonResource,
): QuestSite | null {
  if (hidden || at === null || isGone(quest, symbol)) return null;
  if (at === 'home') return isIndividualNPC ? null : home;
  return quest.getPlace(at)?.siteDetails ?? null;
}

/** Where a person is, also if they are hidden now. Null for those who are only spoken of. */
export function siteOf(
  quest: Quest,
  { at, home, isQuestor, isIndividualNPC }: PersonResource,
): QuestSite | null {
  if (at !== null && at !== 'home') return quest.getPlace(at)?.siteDetails ?? null;
  return at === 'home' || isQuestor || isIndividualNPC ? home : null;
}

/** Where the player can look for a person. Null for a hiding place that they still have to find. */
export function foundAt(quest: Quest, person: PersonResource): QuestSite | null {
  const { symbol, at, hidden } = person;
  if (hidden || isGone(quest, symbol) || quest.isHidden(at ?? '')) return null;
  return siteOf(quest, person);
}

/** Where an item lies. */
export function liesAt(quest: Quest, { at }: ItemResource): QuestSite | null {
  return (at?.startsWith('place ') && quest.getPlace(at.slice('place '.length))?.siteDetails) || null;
}

/** Where foes wait for the player. */
export function waitAt(quest: Quest, { at, waiting }: FoeResource): QuestSite | null {
  return ((waiting ?? 0) > 0 && at !== null && quest.getPlace(at)?.siteDetails) || null;
}

/** A player who has found foes in a building does not have to ask for it any more. */
export function learnPlaces(quest: Quest): void {
  for (const foe of quest.resources.values()) {
    if (foe.kind !== 'Foe' || foe.at === null) continue;
    const site = waitAt(quest, foe);
    if (site?.siteType === 'Building' && isAtSite(quest.commons.here, site)) quest.known.add(foe.at);
  }
}

/** Allows dropping a quest item only where the quest waits for it. Elsewhere it could be lost. */
export function updateDrops(quest: Quest): void {
  const { commons, host } = quest;
  for (const item of quest.resources.values()) {
    if (item.kind !== 'Item' || item.at !== 'pack' || !quest.isToBeDropped(item.symbol)) continue;
    const ref = quest.ref(item.symbol);
    const isWantedHere = [...quest.tasks.values()].some(({ conditions }) =>
      conditions.some(({ typeName, fields }) => {
        const isFor = typeName === 'DroppedItemAtPlace' && fields['item'] === item.symbol;
        const site = isFor ? quest.getPlace(String(fields['place']))?.siteDetails : undefined;
        return site !== undefined && isAtSite(commons.here, site);
      }),
    );
    if (host.carriesQuestItem(ref)) host.addToPack(item.record, isWantedHere ? { ...ref, drops: true } : ref);
  }
}

/**
 * Whether quests have moved a person away from home. If one quest only hides them while another waits for a talk with
 * them, they stay; otherwise an unrelated quest could block the other.
 */
export function isFromHome(npc: string, quests: Iterable<Quest>): boolean {
  let isHidden = false;
  let isAwaited = false;
  for (const quest of quests) {
    for (const person of quest.resources.values()) {
      if (person.kind !== 'Person' || person.npc !== npc) continue;
      if (person.destroyed || person.companion || (person.at !== null && person.at !== 'home')) return true;
      if (person.hidden) isHidden = true;
      else isAwaited ||= quest.waitsFor(person.symbol);
    }
  }
  return isHidden && !isAwaited;
}
