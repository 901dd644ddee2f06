/**
 * Rooms: everyone in one stands on the same ground and shares one state of the world. The open land has a room for
 * each region, a building or a dungeon one for itself, and an instance one that only its owner's party may enter. A
 * party has a room of its own, wherever its members stand.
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

export const isValidRoom = (name: unknown): name is string => parseRoom(name) !== null;

/** Rooms under the open sky, where the sky and the crowd are everyone's. */
export const isWorldRoom = (name: string): boolean => parseRoom(name)?.kind === 'land';
