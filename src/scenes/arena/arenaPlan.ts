/** The arena as an inner scene of its town. */

import type { DungeonBlock, LocationRecord } from '../../assets/records';
import type { InnerPlan } from '../innerScene';
import { AT_ORIGIN } from '../placing';

/** The block of the data folder with the arena. Without it there is no arena. */
export const ARENA_BLOCK = 'ARENAPIT.RDB';
export const ARENA_KEY = -1;

export const isArena = ({ savedAs }: InnerPlan): boolean => savedAs === ARENA_KEY;

export function arenaPlan(location: LocationRecord, block: DungeonBlock): InnerPlan {
  return {
    mode: 'interior',
    key: `arena:${location.mapTableData.mapId}`,
    location,
    site: null,
    savedAs: ARENA_KEY,
    parts: [{ name: 'arena', part: block.scene, place: AT_ORIGIN }],
    surroundings: { kind: 'indoors', ambient: [0.3, 0.27, 0.24], visibility: 90 },
    waterLevel: null,
    exitName: 'world.look.wayOut',
  };
}
