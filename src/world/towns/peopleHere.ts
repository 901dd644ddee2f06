/** The people of the region that the player is in: whoever belongs to nobody else belongs to them. */

import { FACTIONS } from '../../rules/guilds/factions';
import type { WorldRuntime } from '../worldRuntime';

/** The faction of the region itself; 0 at sea. */
function regionHere({ data: { maps }, streamer: { current } }: WorldRuntime): number {
  const region = maps.getRegionIndex(current.x, current.y);
  return region === null ? 0 : (maps.getRegion(region)?.factionId ?? 0);
}

/** As a faction: what one does for one of them, or to one, all the others hear of. */
export function peopleHere(world: WorldRuntime): number {
  const region = regionHere(world);
  return FACTIONS.find(({ kind, parent }) => kind === 'people' && parent === region)?.id ?? region;
}
