/** Finds the roads between towns near the player, on which people travel. Works in slices between frames. */

import type { LocationRecord } from '../../assets/records';
import { isTown } from '../../core/codes/places';
import { runInSlices, type Steps } from '../../core/steps';
import { type MapPixel, middleOfPixel, TOWN_BLOCK_METRES } from '../../core/units';
import { nameOfPlace } from '../../land/places/placeNames';
import { roadLine } from '../../land/roads/roadLine';
import { waysAt } from '../../land/roads/roadMasks';
import type { Road } from '../../life/roads/wayfarers';
import { type PathPoint, pointAlongPath, type WalkingPath, walkingPath } from '../../life/towns/walkingPath';
import { roadWay } from '../../rules/travel/roadWay';
import type { WorldData } from '../../scenes/worldData';

/** Greatest distances in map pixels: from the player to a town, and from there to the next. */
const TOWN_DISTANCE = 15;
const TRIP_DISTANCE = 14;
const TOWNS_AROUND = 3;
/** Longest road in map pixels. */
const MAX_LENGTH = 20;
/** Map pixels from the player within which a road is returned. */
const NEAR_DISTANCE = 2;

/** A road between two towns, in one direction. */
export interface LandRoad extends Road {
  readonly pixels: readonly MapPixel[];
}

export class RoadsAround {
  readonly #from = new Map<number, readonly LandRoad[]>();
  #around: MapPixel = { x: -1, y: -1 };
  #near: LandRoad[] = [];
  #isSearching = false;

  constructor(private readonly data: WorldData) {}

  /**
   * Roads near a map pixel. Starts a search if the pixel is new; until it is done, the result is incomplete.
   */
  near({ x, y }: MapPixel): readonly LandRoad[] {
    if (this.#isSearching || (this.#around.x === x && this.#around.y === y)) return this.#near;
    this.#isSearching = true;
    runInSlices(this.findRoads({ x, y }))
      .catch((error: unknown) => console.warn('[roads] nobody is on them:', error))
      .finally(() => {
        this.#isSearching = false;
      });
    return this.#near;
  }

  *findRoads(pixel: MapPixel): Steps<readonly LandRoad[]> {
    this.#around = pixel;
    this.#near = [];
    for (const town of yield* this.#townsAround(pixel, TOWN_DISTANCE)) {
      const { mapId } = town.mapTableData;
      const roads = this.#from.get(mapId) ?? (yield* this.#roadsFrom(town));
      this.#from.set(mapId, roads);
      this.#addNear(roads);
    }
    return this.#near;
  }

  #addNear(roads: readonly LandRoad[]): void {
    const { x, y } = this.#around;
    for (const road of roads) {
      const passes = road.pixels.some(
        (at) => Math.max(Math.abs(at.x - x), Math.abs(at.y - y)) <= NEAR_DISTANCE,
      );
      if (passes && !this.#near.some(({ key }) => key === road.key)) this.#near.push(road);
    }
  }

  /** Nearest first. */
  *#townsAround({ x, y }: MapPixel, reach: number): Steps<readonly LocationRecord[]> {
    const { maps } = this.data;
    const found: { readonly away: number; readonly town: LocationRecord }[] = [];
    for (let dy = -reach; dy <= reach; dy++) {
      yield;
      for (let dx = -reach; dx <= reach; dx++) {
        const at = maps.locationAt(x + dx, y + dy);
        const town = at && maps.getLocation(at.region, at.location);
        if (!town || !isTown(town.mapTableData.locationType)) continue;
        found.push({ away: Math.hypot(dx, dy), town });
      }
    }
    return found.sort((a, b) => a.away - b.away).map(({ town }) => town);
  }

  /** Roads to the nearest towns, in both directions. */
  *#roadsFrom(town: LocationRecord): Steps<readonly LandRoad[]> {
    const { maps } = this.data;
    const land = {
      climateAt: (x: number, y: number) => maps.getClimateIndex(x, y),
      roadsAt: (x: number, y: number) => waysAt(maps.planes, x, y),
    };
    const isPlace = (x: number, y: number) => maps.locationAt(x, y) !== null;
    const found: LandRoad[] = [];
    const around = yield* this.#townsAround(town.mapPixel, TRIP_DISTANCE);
    for (const other of around.slice(1, TOWNS_AROUND + 1)) {
      yield;
      const way = roadWay(town.mapPixel, other.mapPixel, land);
      const isRoad = way?.every(({ x, y }) => land.roadsAt(x, y) !== 0);
      if (!way || !isRoad || way.length < 2 || way.length > MAX_LENGTH) continue;
      const line = roadLine(maps.planes, way, isPlace);
      found.push(roadAlong(town, other, way, line), roadAlong(other, town, way, [...line].reverse()));
    }
    return found;
  }
}

function roadAlong(
  from: LocationRecord,
  to: LocationRecord,
  pixels: readonly MapPixel[],
  line: readonly PathPoint[],
): LandRoad {
  const path = walkingPath(line);
  const yard = yardBefore(to, path);
  return {
    key: `${from.mapTableData.mapId}>${to.mapTableData.mapId}`,
    get from() {
      return nameOfPlace(from);
    },
    get to() {
      return nameOfPlace(to);
    },
    there: to.mapPixel,
    pixels,
    path,
    ...(yard > 0 ? { yard } : {}),
  };
}

/**
 * Metres between a town's houses and the yard beside the road where merchants sell, and the step of the
 * search for it.
 */
const YARD_DISTANCE = 45;
const YARD_STEP = 8;

function yardBefore({ mapPixel, exterior }: LocationRecord, path: WalkingPath): number {
  const { width, height } = exterior.exteriorData;
  const middle = middleOfPixel(mapPixel);
  const isInTown = (along: number) => {
    const at = pointAlongPath(path, along);
    return (
      Math.abs(at.x - middle[0]) < (width * TOWN_BLOCK_METRES) / 2 + YARD_DISTANCE &&
      Math.abs(at.z - middle[1]) < (height * TOWN_BLOCK_METRES) / 2 + YARD_DISTANCE
    );
  };
  let along = path.len;
  while (along > 0 && isInTown(along)) along -= YARD_STEP;
  return along;
}
