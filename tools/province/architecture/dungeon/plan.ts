/** Lays the dungeon of a place out of blocks. */

import type { PlacePlan, PlaceRequest } from '../../parts';

export function planDungeon(request: PlaceRequest): PlacePlan['dungeon'] {
  if (request.dungeonType === null) return null;
  return { blocks: [{ name: 'FIRST.RDB', x: 0, z: 0, start: true }], waterLevel: null };
}
