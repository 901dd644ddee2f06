/**
 * Rooms: all players in one see the same place in the same state. There is one for the open land of each region, one
 * for each building or dungeon, and instances that only their owner's party may enter. A party also has a room,
 * wherever its members are.
 */

import { intUpTo } from '../../core/loose';

export type Room =
  | { readonly kind: 'land'; readonly region: number }
  | { readonly kind: 'house'; readonly map: number; readonly building: number }
  | { readonly kind: 'dungeon'; readonly map: number }
  | { readonly kind: 'instance'; readonly map: number; readonly owner: string }
  | { readonly kind: 'party'; readonly id: string };

const FORMS =
  /^(?:land\.(\d{1,3})|house\.(\d{1,10})\.(\d{1,10})|dungeon\.(\d{1,10})|own\.([\w-]{1,40})\.(\d{1,10})|party\.([\w-]{1,40}))$/;
const HIGHEST = 0xffffffff;
export const MAX_REGION = 999;

export function roomName(room: Room): string {
  switch (room.kind) {
    case 'land':
      return `land.${room.region}`;
    case 'house':
      return `house.${room.map}.${room.building}`;
    case 'dungeon':
      return `dungeon.${room.map}`;
    case 'instance':
      return `own.${room.owner}.${room.map}`;
    case 'party':
      return `party.${room.id}`;
  }
}

export function parseRoom(name: unknown): Room | null {
  const found = typeof name === 'string' ? FORMS.exec(name) : null;
  if (!found) return null;
  const [, region, houseMap, building, dungeon, owner, ownMap, party] = found;
  if (region !== undefined) return { kind: 'land', region: Number(region) };
  if (party !== undefined) return { kind: 'party', id: party };
  const map = intUpTo(Number(houseMap ?? dungeon ?? ownMap), HIGHEST);
  if (map === null) return null;
  if (building !== undefined) return { kind: 'house', map, building: Number(building) };
  return owner === undefined ? { kind: 'dungeon', map } : { kind: 'instance', map, owner };
}

/** Dungeons that everybody has for themselves and their party, by name. Their numbers differ between data folders. */
const PRIVATE_DUNGEONS: readonly string[] = ["Zaradoziv'u Zodi"];
export const isClosedToPublic = (dungeon: string): boolean =>
  PRIVATE_DUNGEONS.includes(dungeon.replace('\u2019', "'"));

export const isValidRoom = (name: unknown): name is string => parseRoom(name) !== null;

/** Rooms for the open land of a region. */
export const isWorldRoom = (name: string): boolean => parseRoom(name)?.kind === 'land';
