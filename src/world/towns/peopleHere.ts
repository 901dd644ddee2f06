/** The powers of the region that the player is in; whoever belongs to nobody else belongs to its people. */

import { FACTIONS } from '../../rules/guilds/factions';
import type { WorldRuntime } from '../worldRuntime';

/** The faction of the region itself; 0 at sea. */
function regionFaction({ data: { maps }, streamer: { current } }: WorldRuntime): number {
  const region = maps.getRegionIndex(current.x, current.y);
  return region === null ? 0 : (maps.getRegion(region)?.factionId ?? 0);
}

/** What the region has of a kind of its own: its court, its people, or itself. */
export function factionHere(world: WorldRuntime, wanted: string): number | undefined {
  const region = regionFaction(world);
  const isOwn = ({ id, parent }: (typeof FACTIONS)[number]) => id === region || parent === region;
  return FACTIONS.find((row) => row.kind === wanted && isOwn(row))?.id;
}

/** As a faction: what one does for one of them, or to one, all the others hear of. */
export const peopleHere = (world: WorldRuntime): number =>
  factionHere(world, 'people') ?? regionFaction(world);
