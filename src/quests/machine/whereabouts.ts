/** Whether the player is at a place. */

import type { QuestSite, Whereabouts } from '../questHost';

export function isAtSite(here: Whereabouts, site: QuestSite): boolean {
  if (here.mapId !== site.mapId) return false;
  if (site.siteType === 'Dungeon') return here.insideDungeon;
  return site.siteType === 'Town' || here.buildingKey === site.buildingKey;
}

/** By the numbers of the table of places: a dungeon's kind inside it, any other kind of location anywhere in it. */
export function isAtKind(here: Whereabouts, [domain, kind = -1]: readonly number[]): boolean {
  if (domain === 1) return here.insideDungeon && (kind === -1 || here.dungeonType === kind);
  return domain === 2 && here.locationType >= 0 && (kind === -1 || here.locationType === kind);
}
