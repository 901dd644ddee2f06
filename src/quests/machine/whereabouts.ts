/** Tests whether the player is at a place, and whether named people are at home. */

import type { QuestSite, Whereabouts } from '../questHost';
import type { Quest } from './quest';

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
