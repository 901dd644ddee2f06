/** Where a quest leads, as far as its script can tell before it has begun. */

import type { QuestSite } from '../questHost';
import type { Quest } from './quest';
import type { Task } from './task';

/** What statements of some kinds name in one of their places. */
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

/** The lines that run as it begins. */
export const beginningOf = ({ tasks }: Quest): readonly Task<Quest>[] => {
  const first = tasks.get('0');
  return first ? [first] : [];
};

/** Where something waits, or somebody: one site of each place on the map that is not here. Rewards lead nowhere yet. */
export function sitesAhead(quest: Quest): readonly QuestSite[] {
  const places = namedIn(
    quest.tasks.values(),
    ['PlaceNpc', 'PlaceFoe', 'PlaceItem', 'CreateNpcAt', 'PcAt'],
    'place',
  );
  const gone = namedIn(beginningOf(quest), ['PlaceNpc'], 'person');
  const made = namedIn(quest.tasks.values(), ['CreateNpc'], 'person');
  const away = new Map<number, QuestSite>();
  for (const resource of quest.resources.values()) {
    const site =
      resource.kind === 'Place' && places.has(resource.symbol)
        ? resource.siteDetails
        : resource.kind === 'Person' &&
            (resource.at === 'home' || made.has(resource.symbol)) &&
            !gone.has(resource.symbol)
          ? resource.home
          : null;
    if (site && site.daysAway > 0) away.set(site.mapId, site);
  }
  return [...away.values()];
}

/** Days of the way there and back to the farthest of them, and one for each further one. */
export function journeyDays(quest: Quest): number {
  const away = sitesAhead(quest).map(({ daysAway }) => daysAway);
  return away.length === 0 ? 0 : 2 * Math.max(...away) + away.length - 1;
}
