/** Finds the places to which a quest leads, as far as its script shows them before the start. */

import type { QuestSite } from '../questHost';
import type { Quest } from './quest';
import type { Task } from './task';

/** Values of one operand in all statements of the given types. */
export function namedIn(
  tasks: Iterable<Task<Quest>>,
  types: readonly string[],
  operand: string,
): ReadonlySet<unknown> {
  const named = new Set<unknown>();
  for (const task of tasks) {
    for (const { typeName, fields } of task.actions) if (types.includes(typeName)) named.add(fields[operand]);
  }
  return named;
}

/** The start-up task. */
export const beginningOf = ({ tasks }: Quest): readonly Task<Quest>[] => {
  const first = tasks.get('0');
  return first ? [first] : [];
};

/** Places where something happens. The others are only named or shown on the map. */
export const placesUsed = ({ tasks }: Quest): ReadonlySet<unknown> =>
  namedIn(tasks.values(), ['PlaceNpc', 'PlaceFoe', 'PlaceItem', 'CreateNpcAt', 'PcAt'], 'place');

/**
 * Sites outside this town where a person, foe or item waits, one for each place on the map. Rewards do not count.
 * `only` limits them to the sites of some people and places.
 */
export function sitesAhead(quest: Quest, only?: ReadonlySet<string>): readonly QuestSite[] {
  const places = placesUsed(quest);
  const gone = namedIn(beginningOf(quest), ['PlaceNpc'], 'person');
  const made = namedIn(quest.tasks.values(), ['CreateNpc'], 'person');
  const given = namedIn(quest.tasks.values(), ['TotingItemAndClickedNpc'], 'person');
  const away = new Map<number, QuestSite>();
  for (const resource of quest.resources.values()) {
    if (only && !only.has(resource.symbol)) continue;
    const site =
      resource.kind === 'Place' && places.has(resource.symbol)
        ? resource.siteDetails
        : resource.kind === 'Person' &&
            (resource.at === 'home' ||
              made.has(resource.symbol) ||
              (resource.isIndividualNPC && given.has(resource.symbol))) &&
            !gone.has(resource.symbol)
          ? resource.home
          : null;
    if (site && site.daysAway > 0) away.set(site.mapId, site);
  }
  return [...away.values()];
}

/** Days of cautious travel. Quests choose a farther place only if no place nearer suits. */
export const QUEST_REACH = 10;

/**
 * Days for all sites, with a return to the giver after each, as they may lie in opposite directions. `only` limits them
 * to the sites of some people and places.
 */
export function journeyDays(quest: Quest, only?: ReadonlySet<string>): number {
  const sites = new Map(sitesAhead(quest, only).map((site) => [site.mapId, site]));
  const sum = (start: number) =>
    [...sites.values()].reduce((days, { daysAway }) => days + 2 * daysAway, start);
  if (only) return sum(0);
  // Players come back on foot from the places to which the quest moves them.
  for (const symbol of namedIn(quest.tasks.values(), ['TeleportPc'], 'place')) {
    const site = quest.getPlace(String(symbol))?.siteDetails;
    if (site && site.daysAway > 0) sites.set(site.mapId, site);
  }
  // A quest that is restarted elsewhere ends far from where it begins.
  const giver = [...quest.resources.values()].find((one) => one.kind === 'Person' && one.isQuestor);
  const home = giver?.kind === 'Person' ? (giver.home?.daysAway ?? 0) : 0;
  return sum(home);
}
