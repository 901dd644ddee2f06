/** The room that the player is in, and the origin of its coordinates: the corner of the map, or of the building. */

import { type MutableVec3, mapPixelOrigin, metresFromUnits, type Vec3 } from '../../core/units';
import { MAX_REGION, type Room, roomName } from '../../rules/online/rooms';
import { ARENA_KEY, isArena } from '../../scenes/arena/arenaPlan';
import type { Uses } from '../uses';

/** Numbers for the open sea, which has no region, and for an arena, which has no building key. */
const [SEA, SAND] = [MAX_REGION, 0xffffffff];

const regionAt = (world: Uses<'data'>, x: number, y: number): number =>
  world.data.maps.getRegionIndex(x, y) ?? SEA;
const regionRoom = (world: Uses<'data'>, x: number, y: number): string =>
  roomName({ kind: 'land', region: regionAt(world, x, y) });

/** The key by which a save finds the building of this room; 0 for a dungeon. */
export const buildingKeyOf = (room: Room): number => {
  if (room.kind !== 'house') return 0;
  return room.building === SAND ? ARENA_KEY : room.building;
};

/** The region that the player is in, also indoors. */
export const regionOf = (world: Uses<'data' | 'streamer'>): number =>
  regionAt(world, world.streamer.current.x, world.streamer.current.y);

/** Empty while the player changes places. `owner` is that of a private dungeon. */
export function roomOf(world: Uses<'controller' | 'data' | 'streamer'>, owner: string | null): string {
  const { controller, streamer } = world;
  const { mode, location, site } = controller.scene;
  if (controller.changing) return '';
  if (mode === 'exterior') return regionRoom(world, streamer.current.x, streamer.current.y);
  const map = location?.mapTableData.mapId ?? 0;
  if (controller.inner && isArena(controller.inner.plan))
    return roomName({ kind: 'house', map, building: SAND });
  if (site) return roomName({ kind: 'house', map, building: site.key });
  return roomName(owner === null ? { kind: 'dungeon', map } : { kind: 'instance', map, owner });
}

/** Rooms of other regions next to the current map pixel. */
export function neighboursOf(world: Uses<'controller' | 'data' | 'streamer'>): readonly string[] {
  if (world.controller.mode !== 'exterior') return [];
  const { x, y } = world.streamer.current;
  const rooms = new Set<string>();
  for (const dy of [-1, 0, 1]) for (const dx of [-1, 0, 1]) rooms.add(regionRoom(world, x + dx, y + dy));
  rooms.delete(regionRoom(world, x, y));
  return [...rooms];
}

/** Scene position of the room's origin. */
export function roomCorner(world: Uses<'controller' | 'data' | 'streamer'>, out: MutableVec3): MutableVec3 {
  const { controller, streamer } = world;
  const { inner } = controller;
  if (inner) {
    const [x, y, z] = inner.toScene(ORIGIN);
    out[0] = x;
    out[1] = y;
    out[2] = z;
    return out;
  }
  const { x, y } = streamer.current;
  const corner = mapPixelOrigin(x, y);
  streamer.pixelTranslation(x, y, out);
  out[0] -= metresFromUnits(corner.x);
  out[2] -= metresFromUnits(corner.z);
  return out;
}

const ORIGIN: Vec3 = [0, 0, 0];
