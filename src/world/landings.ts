/** Landing points outdoors: a spot of the land, a town's gate, a building's door or a quay. */

import type { MapsFile } from '../assets/classic/mapsFile';
import { mapPixelOf } from '../assets/classic/mapTable';
import type { LocationRecord } from '../assets/records';
import { GROUND } from '../core/codes/ground';
import { BUILDING } from '../core/codes/places';
import { groundHeightAt, heightIndex } from '../core/groundGrid';
import {
  HEIGHTS_PER_PIXEL,
  MAP_PIXEL_METRES,
  type MapPixel,
  TILE_METRES,
  TILES_PER_BLOCK,
  type Vec3,
} from '../core/units';
import { ARENA_KEY } from '../scenes/arena/arenaPlan';
import { placesOf } from '../scenes/exterior/townPlaces';
import { planTown, type TownPlan } from '../scenes/exterior/townPlan';
import type { WorldData } from '../scenes/worldData';
import type { WorldStreamer } from './streaming/worldStreamer';
import type { Journeys } from './subjects/journeys';

export interface Landing {
  readonly pixel: MapPixel;
  /** Metres east, up and north of the map pixel's south-west corner. */
  readonly outside: Vec3;
  readonly yaw: number;
  /** Exactly there if there is room, as for saves. Otherwise on free ground nearby. */
  readonly exactly?: boolean;
  /** Before the camp, ruin or docks of the map pixel, if it has any. Otherwise on dry land. */
  readonly beforeSite?: boolean;
}

export interface Destination {
  readonly landing: Landing;
  /** Leads inside or aboard after the landing. */
  readonly onward?: () => Promise<unknown>;
}

const MIDDLE = MAP_PIXEL_METRES / 2;
/** Metres from a gate, and from the southern edge of a place without one. */
const [GATE_DISTANCE_M, TOWN_DISTANCE_M] = [22, 14];
/** Map pixels by which inns and farms may have been moved towards a road since older saves. */
const MAX_MOVED_PIXELS = 8;

/** Metres above the sea from which ground on a coast counts as dry. */
const DRY_FROM_M = 1;

/** `east` and `north` are metres from the map pixel's middle. */
export function inMiddle(pixel: MapPixel, east = 0, north = 0, yaw = 0): Landing {
  return { pixel, outside: [MIDDLE + east, 0, MIDDLE + north], yaw };
}

/**
 * Scene position at which travellers arrive on a map pixel without a town: before its camp, ruin or docks. Without any,
 * at `middle`. If the sea is there, on the nearest dry ground.
 */
export function arrivalOn(
  streamer: Pick<WorldStreamer, 'at' | 'pixelTranslation'>,
  { x, y }: MapPixel,
  middle: Vec3,
): Vec3 {
  const { wild, ground } = streamer.at(x, y) ?? {};
  const at = wild?.arrival ?? middle;
  const corner = streamer.pixelTranslation(x, y);
  const [east, north] = [at[0] - corner[0], at[2] - corner[2]];
  if (!ground || groundHeightAt(ground.heights, east, north) >= DRY_FROM_M) return at;
  let nearest = at;
  let least = Infinity;
  for (let column = 0; column < HEIGHTS_PER_PIXEL; column++) {
    for (let row = 0; row < HEIGHTS_PER_PIXEL; row++) {
      if (ground.heights[heightIndex(column, row)]! < DRY_FROM_M) continue;
      const away = Math.hypot(column * TILE_METRES - east, row * TILE_METRES - north);
      if (away >= least) continue;
      least = away;
      nearest = [corner[0] + column * TILE_METRES, at[1], corner[2] + row * TILE_METRES];
    }
  }
  return nearest;
}

function townOn(data: WorldData, { x, y }: MapPixel): TownPlan | null {
  const location = data.maps.placeOn(x, y);
  return location && planTown(location, data.blocksOf(location));
}

/** The new map pixel of a place that has been moved. Null if it is still there or no longer exists. */
export function movedTo(
  maps: Pick<MapsFile, 'getRegion' | 'getRegionIndex'>,
  from: MapPixel,
  name: string,
): MapPixel | null {
  const region = maps.getRegion(maps.getRegionIndex(from.x, from.y) ?? -1);
  const away = ({ x, y }: MapPixel) => Math.max(Math.abs(x - from.x), Math.abs(y - from.y));
  const [nearest] = (region?.mapTable ?? [])
    .filter((_, index) => region?.mapNames[index] === name)
    .map(mapPixelOf)
    .sort((a, b) => away(a) - away(b));
  return nearest && away(nearest) > 0 && away(nearest) <= MAX_MOVED_PIXELS ? nearest : null;
}

/** Outside a town's southernmost gate, facing it. Without a gate: south of the town, or of what is there in the wild. */
export function beforeTown(data: WorldData, pixel: MapPixel): Landing {
  const town = townOn(data, pixel);
  if (!town) return { ...inMiddle(pixel), beforeSite: true };
  const gate = southernGate(town);
  if (gate) return { pixel, outside: [gate[0], 0, gate[1] - GATE_DISTANCE_M], yaw: 0 };
  return { pixel, outside: [MIDDLE, 0, town.rect.yMin * TILE_METRES - TOWN_DISTANCE_M], yaw: 0 };
}

/**
 * At the door of the town's first building of this type, facing the street. Without one: outside the town.
 */
export const beforeBuilding = (data: WorldData, pixel: MapPixel, type: number): Landing =>
  atDoor(data, pixel, (_, itsType) => itsType === type);

/** The same for one building, by its key. For an arena, this is the hall above it. */
export const beforeHouse = (data: WorldData, pixel: MapPixel, key: number): Landing =>
  key === ARENA_KEY
    ? beforeBuilding(data, pixel, BUILDING.Town4)
    : atDoor(data, pixel, (building) => building === key);

function atDoor(
  data: WorldData,
  pixel: MapPixel,
  isWanted: (key: number, type: number | undefined) => boolean,
): Landing {
  const town = townOn(data, pixel);
  const places = town && placesOf(town);
  const door =
    places &&
    [...places.doors.values()].find(({ building }) => isWanted(building, places.types.get(building)));
  return door ? { pixel, outside: [door.x, 0, door.z], yaw: door.yaw } : beforeTown(data, pixel);
}

/** Metres from the map pixel's corner. */
function southernGate({ blocks }: TownPlan): readonly [x: number, z: number] | null {
  const leaves = blocks.flatMap(({ block, x, z }) =>
    block.scenery.doors.map(({ hinge }) => [x + hinge[0], z + hinge[2]] as const),
  );
  const south = Math.min(...leaves.map(([, z]) => z));
  const gate = leaves.filter(([, z]) => z < south + 1);
  return gate.length > 0 ? [gate.reduce((sum, [x]) => sum + x, 0) / gate.length, south] : null;
}

export const isPort = ({ exterior }: LocationRecord): boolean => exterior.exteriorData.port;

/** On a port's quay, facing inland. Without one: outside the town. */
export function onQuay(data: WorldData, pixel: MapPixel): Landing {
  const town = townOn(data, pixel);
  if (!town || !isPort(town.location)) return beforeTown(data, pixel);
  for (const { block, x, z } of town.blocks) {
    const quay = quayOf(block.fldHeader.groundData);
    if (!quay) continue;
    const [east, north, yaw] = quay;
    return { pixel, outside: [x + east, 0, z + north], yaw };
  }
  return beforeTown(data, pixel);
}

/** Where a journey ends. */
export function journeyEnd(
  { data, journeys }: { readonly data: WorldData; readonly journeys: Journeys },
  pixel: MapPixel,
  aboard: boolean,
): Landing {
  const away = journeys.keepAwayM.first(pixel);
  if (away !== null) return inMiddle(pixel, 0, -away);
  return aboard ? onQuay(data, pixel) : beforeTown(data, pixel);
}

/** A step inland from the paving that is nearest to the middle of the block's water. */
function quayOf(tiles: Uint8Array): readonly [east: number, north: number, yaw: number] | null {
  const spots = [...tiles].map((code, tile) => ({
    isWater: code === GROUND.Water,
    x: (tile % TILES_PER_BLOCK) + 0.5,
    z: Math.floor(tile / TILES_PER_BLOCK) + 0.5,
  }));
  const water = spots.filter(({ isWater }) => isWater);
  if (water.length < TILES_PER_BLOCK) return null;
  const x = water.reduce((sum, spot) => sum + spot.x, 0) / water.length;
  const z = water.reduce((sum, spot) => sum + spot.z, 0) / water.length;
  const away = (spot: { readonly x: number; readonly z: number }) => Math.hypot(spot.x - x, spot.z - z);
  const [edge] = spots.filter(({ isWater }) => !isWater).sort((a, b) => away(a) - away(b));
  if (!edge) return null;
  const yaw = Math.atan2(edge.x - x, edge.z - z);
  return [(edge.x + Math.sin(yaw)) * TILE_METRES, (edge.z + Math.cos(yaw)) * TILE_METRES, yaw];
}
