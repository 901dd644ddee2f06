/** Factions of the player's current region. People without another faction belong to its people. */

import { FACTIONS } from '../../rules/guilds/factions';
import type { WorldRuntime } from '../worldRuntime';

/** Faction id of the region; 0 at sea. */
function regionFaction({ data: { maps }, streamer: { current } }: WorldRuntime): number {
  const region = maps.getRegionIndex(current.x, current.y);
  return region === null ? 0 : (maps.getRegion(region)?.factionId ?? 0);
}

/** The region's faction of a kind, such as its court or its people. */
export function factionHere(world: WorldRuntime, wanted: string): number | undefined {
  const region = regionFaction(world);
  const isOwn = ({ id, parent }: (typeof FACTIONS)[number]) => id === region || parent === region;
  return FACTIONS.find((row) => row.kind === wanted && isOwn(row))?.id;
}

/** The faction of the region's people. Its reputation applies to all of them. */
export const peopleHere = (world: WorldRuntime): number =>
  factionHere(world, 'people') ?? regionFaction(world);
