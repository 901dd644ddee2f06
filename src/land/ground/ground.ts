/** Builds the ground of one map pixel: for collision, for drawing, and what grows and stands on it. */

import { GROUND, type GroundTile, isRoad } from '../../core/codes/ground';
import { CLIMATE } from '../../core/codes/places';
import { heightIndex, TILE_COUNT, tileIndex } from '../../core/groundGrid';
import { roundHalfToEven } from '../../core/maths/mathf';
import { clamp } from '../../core/maths/scalar';
import { HEIGHTS_PER_PIXEL, TILE_METRES, TILES_PER_PIXEL } from '../../core/units';
import { gradeRoads } from '../roads/gradeRoads';
import { exitsOf, isPaved, paintStrokes, pavingOf, planRoads } from '../roads/layRoads';
import type { RoadMasks } from '../roads/roadMasks';
import { leavesSight, planWayside, tillFields, type WaysidePiece } from '../roads/wayside';
import { digBeds, planWaters, type WaterMasks } from '../water/brooks';
import { layPools } from '../water/pools';
import { raiseReef } from '../water/reefs';
import type { SeaBed } from '../water/seaBed';
import {
  besideBoulders,
  leavesRoom,
  levelSite,
  pressRocks,
  type StandingSite,
  treadSite,
} from '../wilderness/press';
import { besideRivers, type WildSite } from '../wilderness/sites';
import { flattenLocationRect, type LocationRect } from './flatten';
import { dredge, QUAY_METRES } from './harbour';
import type { HeightReader } from './heightSampler';
import { naturalHeights, RING_SIDE } from './heights';
import { landmarksOn } from './landmarks';
import { growPlants } from './plants';
import { isBurnt, scorch } from './scorch';
import { tileSurfaces } from './tileCodes';
import { wildTiles } from './tiles';

export interface GroundRequest {
  readonly px: number;
  readonly py: number;
  /** Climates of the surrounding 3 x 3 map pixels, rows northwards from the south-west one; element 4 is its own. */
  readonly climates: readonly number[];
  readonly place: {
    readonly rect: LocationRect;
    /** Tiles of its blocks, 128 x 128; 255 leaves the natural ground. */
    readonly tiles: Uint8Array;
    /** 1 for tiles with a house on them, or right beside them. */
    readonly built: Uint8Array;
    readonly port: boolean;
  } | null;
  readonly roads: RoadMasks | null;
  /** Makes roads level across their width, even on slopes. */
  readonly smoothRoads?: boolean;
  /** Directions in which rivers and streams leave the map pixel. */
  readonly waters?: WaterMasks;
  /** People live near enough to have fields along the roads. */
  readonly settled?: boolean;
  /** Fields may have windmills. */
  readonly mills?: boolean;
  /** A breach has opened in its middle. */
  readonly burnt?: boolean;
  /** Trees are spread evenly, instead of in forests with open land between. */
  readonly scattered?: boolean;
  /** Depth of the deepest sea plains in metres. */
  readonly seaDepth?: number;
  /** The wilderness layout on this map pixel, and others that reach into it. */
  readonly wilds?: readonly WildSite[];
}

/** Terrain data for the renderer. */
export interface GroundPicture {
  readonly px: number;
  readonly py: number;
  /** The same heights as for collision. */
  readonly heights: Float32Array;
  /** For each height, x and z of the normal there, times 32767. */
  readonly slopes: Int16Array;
  /**
   * Surface of every quarter tile, 256 x 256, rows northwards. The bit above SURFACE_MASK marks quarters whose
   * neighbours all have the same surface, so that the shader need not blend.
   */
  readonly surfaces: Uint8Array;
  readonly climates: readonly number[];
  /** A breach has burnt its middle: see `isBurnt`. */
  readonly burnt: boolean;
  readonly lowest: number;
  readonly highest: number;
  /** One bit for each square, by column and row: set if the sea reaches it. 0 for dry land. */
  readonly wetSquares: number;
  /** The same for rivers and ponds above the sea, and for steep land. */
  readonly riverSquares: number;
  readonly steepSquares: number;
}

export interface Ground {
  readonly px: number;
  readonly py: number;
  /** Metres above the sea; read with `heightIndex` and `groundHeightAt`. */
  readonly heights: Float32Array;
  /** Tile codes; read with `tileIndex`. */
  readonly tiles: Uint8Array;
  /** Height of the place on this map pixel, or null. */
  readonly placeLevel: number | null;
  /** The wilderness layout on this map pixel. */
  readonly wild: StandingSite | null;
  /** Bridges and other objects along the roads. */
  readonly wayside: readonly WaysidePiece[];
  /** Wild plants and rocks, PLANT_NUMBERS numbers each, in metres from the pixel's south-west corner. */
  readonly plants: Float32Array;
  readonly picture: GroundPicture;
}

/** Squares along one side of a map pixel. Water is drawn only over those that the sea reaches. */
export const GROUND_SQUARES = 4;
/** Height of a slope's normal below which the ground is drawn as rock. */
export const ROCK_BELOW = 0.78;
/** Metres above the sea from which water on the ground is drawn as a river. */
export const RIVERS_FROM_M = 0.9;
/** Metres above the sea that waves can reach in a storm. */
const WAVES_REACH = 0.4;
/** Minimum height of a place in metres, so that it stays dry. */
const LOWEST_PLACE = 1.6;
export const UNLAID = 255;
export const SURFACE_MASK = 0x7f;

/** Surfaces along one side of a map pixel: two per tile. */
export const SURFACE_SIDE = TILES_PER_PIXEL * 2;
const QUARTER_METRES = TILE_METRES / 2;

/** The surface at a point, in metres from the map pixel's south-west corner. */
export function surfaceOn(surfaces: Uint8Array, x: number, z: number): number {
  const quarter = (metres: number) => clamp(Math.floor(metres / QUARTER_METRES), 0, SURFACE_SIDE - 1);
  return surfaces[quarter(z) * SURFACE_SIDE + quarter(x)]! & SURFACE_MASK;
}

const ringed = new Float32Array(RING_SIDE * RING_SIDE);
/** Where rocks come out of the ground; same layout as `ringed`. */
const rocky = new Uint8Array(RING_SIDE * RING_SIDE);
const surfacesOf = tileSurfaces();

export function buildGround(reader: HeightReader, seaBed: SeaBed, request: GroundRequest): Ground {
  const { px, py, climates, place, roads } = request;
  const waters = request.waters ? planWaters(request.waters, px, py) : [];
  const isHere = (site: WildSite) => site.px === px && site.py === py;
  const wilds = (request.wilds ?? []).map((site) =>
    isHere(site) ? besideRivers(site, waters, roads) : site,
  );
  naturalHeights(reader, px, py, ringed, roads ? exitsOf(roads) : []);
  seaBed.lower(ringed, px, py, request.seaDepth);
  raiseReef(ringed, px, py);
  pressRocks(ringed, rocky, px, py, wilds);
  digBeds(ringed, RING_SIDE, waters);
  if (climates[4] === CLIMATE.Marsh && !place) waters.push(...layPools(ringed, RING_SIDE, px, py));
  const site = wilds.find(isHere);
  const wild = site ? levelSite(ringed, site) : null;
  const placeLevel = place ? levelPlace(place) : null;
  const ways = roads ? planRoads(roads, place, px, py) : [];
  const wayside = ways.length > 0 ? gradeRoads(ringed, RING_SIDE, ways, request.smoothRoads) : [];
  const heights = withoutRing();
  const tiles = wildTiles(ringed, rocky, px, py, climates[4]!);
  if (place) {
    for (let index = 0; index < TILE_COUNT; index++) {
      if (place.tiles[index] !== UNLAID) tiles[index] = place.tiles[index]!;
    }
  }
  if (wild) treadSite(tiles, wild);
  if (roads && !place) {
    const ground = { px, py, climate: climates[4]!, heights, tiles };
    wayside.push(...planWayside(roads, ways, ground));
    if (request.settled && !wild) wayside.push(...tillFields(ways, ground, request.mills));
  }
  if (!place && !roads && wilds.length === 0) wayside.push(...landmarksOn(heights, px, py, climates[4]!));
  if (request.burnt) wayside.push(...scorch(tiles, heights, px, py));
  const surfaces = quarterTiles(tiles);
  dryBanks(surfaces, heights);
  const besideSite = leavesRoom(wild);
  /** Water and plants leave room for a site or a breach. */
  const isOpen = (x: number, z: number) => besideSite(x, z) && !(request.burnt && isBurnt(x, z));
  if (waters.length > 0) {
    const isWild = (column: number, row: number) => {
      const tile = tiles[tileIndex(column, row)]!;
      const isFree = place ? tile < GROUND.Cobbles : tile !== GROUND.Field;
      return isFree && isOpen(column * TILE_METRES, row * TILE_METRES);
    };
    paintStrokes(surfaces, SURFACE_SIDE, waters, GROUND.Water, isWild);
    takeTiles(tiles, surfaces, GROUND.Water);
  }
  if (ways.length > 0) {
    paintStrokes(surfaces, SURFACE_SIDE, ways, GROUND.Track, (column, row) => {
      const laid = place !== null && place.tiles[tileIndex(column, row)] !== UNLAID;
      return !laid && heights[heightIndex(column, row)]! > 0.3;
    });
    takeTiles(tiles, surfaces, GROUND.Track);
    // Paving is only drawn: for gameplay the tile stays a road.
    const isPavedHere = (column: number, row: number) =>
      tiles[tileIndex(column, row)] === GROUND.Track && isPaved(px, py, column, row);
    paintStrokes(surfaces, SURFACE_SIDE, pavingOf(ways), GROUND.Cobbles, isPavedHere);
  }
  const besideRoad = leavesSight(wayside);
  const besideRock = besideBoulders(wild);
  /** A tile with a road may still be a meadow beside it; nothing grows on the road itself. */
  const isWay = (x: number, z: number) => isRoad(surfaceOn(surfaces, x, z));
  /** Houses in villages stand on grass: trees would grow through them. */
  const isBuilt = (x: number, z: number) =>
    place?.built[tileIndex(Math.floor(x / TILE_METRES), Math.floor(z / TILE_METRES))] === 1;
  const isFree = (x: number, z: number) =>
    !isBuilt(x, z) && !isWay(x, z) && isOpen(x, z) && besideRoad(x, z) && besideRock(x, z);
  const plants = growPlants(heights, tiles, px, py, climates[4]!, isFree, !request.scattered);
  const picture = paint(heights, surfaces, request);
  return { px, py, heights, tiles, placeLevel, wild, wayside, plants, picture };
}

/** Replaces water by earth where the sea or a harbour rises to the land: above sea level it is drawn as a river. */
function dryBanks(surfaces: Uint8Array, heights: Float32Array): void {
  for (let at = surfaces.indexOf(GROUND.Water); at >= 0; at = surfaces.indexOf(GROUND.Water, at + 1)) {
    const [column, row] = [at % SURFACE_SIDE, Math.floor(at / SURFACE_SIDE)];
    const heightOf = (east: number, north: number) =>
      heights[heightIndex((column >> 1) + east, (row >> 1) + north)]!;
    if (heightOf(column & 1, row & 1) <= RIVERS_FROM_M) continue;
    const lowest = Math.min(heightOf(0, 0), heightOf(1, 0), heightOf(0, 1), heightOf(1, 1));
    if (lowest < WAVES_REACH) surfaces[at] = GROUND.Earth;
  }
}

/** A tile becomes a road or water if at least half of it is. */
function takeTiles(tiles: Uint8Array, surfaces: Uint8Array, surface: GroundTile): void {
  for (let row = 0; row < TILES_PER_PIXEL; row++) {
    for (let column = 0; column < TILES_PER_PIXEL; column++) {
      const first = row * 2 * SURFACE_SIDE + column * 2;
      let taken = 0;
      for (const at of [first, first + 1, first + SURFACE_SIDE, first + SURFACE_SIDE + 1]) {
        if (surfaces[at] === surface) taken++;
      }
      if (taken >= 2) tiles[tileIndex(column, row)] = surface;
    }
  }
}

function withoutRing(): Float32Array {
  const heights = new Float32Array(HEIGHTS_PER_PIXEL * HEIGHTS_PER_PIXEL);
  for (let column = 0; column < HEIGHTS_PER_PIXEL; column++) {
    const from = (column + 1) * RING_SIDE + 1;
    heights.set(ringed.subarray(from, from + HEIGHTS_PER_PIXEL), column * HEIGHTS_PER_PIXEL);
  }
  return heights;
}

/** Levels the place at the average height of its ground. */
function levelPlace({ rect, tiles, port }: NonNullable<GroundRequest['place']>): number {
  const heights = withoutRing();
  let sum = 0;
  let count = 0;
  for (let column = rect.xMin; column <= rect.xMax; column += 4) {
    for (let row = rect.yMin; row <= rect.yMax; row += 4) {
      sum += heights[heightIndex(column, row)]!;
      count++;
    }
  }
  const level = port ? QUAY_METRES : Math.max(LOWEST_PLACE, sum / count);
  const natural = port ? heights.slice() : heights;
  flattenLocationRect(heights, level, rect);
  if (port) dredge(heights, natural, rect, tiles);
  for (let column = 0; column < HEIGHTS_PER_PIXEL; column++) {
    const from = column * HEIGHTS_PER_PIXEL;
    ringed.set(heights.subarray(from, from + HEIGHTS_PER_PIXEL), (column + 1) * RING_SIDE + 1);
  }
  return level;
}

function paint(
  heights: Float32Array,
  surfaces: Uint8Array,
  { px, py, climates, burnt = false }: GroundRequest,
): GroundPicture {
  const slopes = new Int16Array(HEIGHTS_PER_PIXEL * HEIGHTS_PER_PIXEL * 2);
  let lowest = Infinity;
  let highest = -Infinity;
  let steepSquares = 0;
  for (let column = 0; column < HEIGHTS_PER_PIXEL; column++) {
    for (let row = 0; row < HEIGHTS_PER_PIXEL; row++) {
      const index = heightIndex(column, row);
      const ring = (column + 1) * RING_SIDE + row + 1;
      const height = heights[index]!;
      lowest = Math.min(lowest, height);
      highest = Math.max(highest, height);
      const east = (ringed[ring + RING_SIDE]! - ringed[ring - RING_SIDE]!) / (2 * TILE_METRES);
      const north = (ringed[ring + 1]! - ringed[ring - 1]!) / (2 * TILE_METRES);
      const length = Math.sqrt(1 + east * east + north * north);
      if (length * ROCK_BELOW > 1) steepSquares |= squaresAround(column, row, TILES_PER_PIXEL);
      slopes[index * 2] = roundHalfToEven((-east / length) * 32767);
      slopes[index * 2 + 1] = roundHalfToEven((-north / length) * 32767);
    }
  }
  return {
    px,
    py,
    heights,
    slopes,
    surfaces: markEven(surfaces),
    climates,
    burnt,
    lowest,
    highest,
    wetSquares: lowest < WAVES_REACH ? findWetSquares(heights) : 0,
    steepSquares,
    riverSquares: highest > RIVERS_FROM_M ? findRiverSquares(heights, surfaces) : 0,
  };
}

function findWetSquares(heights: Float32Array): number {
  const squares = GROUND_SQUARES;
  const side = TILES_PER_PIXEL / squares;
  const isWet = (west: number, south: number) => {
    for (let column = west; column <= west + side; column++) {
      for (let row = south; row <= south + side; row++) {
        if (heights[heightIndex(column, row)]! < WAVES_REACH) return true;
      }
    }
    return false;
  };
  let wet = 0;
  for (let square = 0; square < squares * squares; square++) {
    if (isWet(Math.floor(square / squares) * side, (square % squares) * side)) wet |= 1 << square;
  }
  return wet;
}

/** The squares within `reach` of a point, which counts up to `side` at the end of the map pixel. */
function squaresAround(column: number, row: number, side: number, reach = 1): number {
  const squareAt = (place: number) =>
    clamp(Math.floor((place / side) * GROUND_SQUARES), 0, GROUND_SQUARES - 1);
  let squares = 0;
  for (const x of [column - reach, column + reach]) {
    for (const y of [row - reach, row + reach]) squares |= 1 << (squareAt(x) * GROUND_SQUARES + squareAt(y));
  }
  return squares;
}

function findRiverSquares(heights: Float32Array, surfaces: Uint8Array): number {
  let squares = 0;
  for (let at = surfaces.indexOf(GROUND.Water); at >= 0; at = surfaces.indexOf(GROUND.Water, at + 1)) {
    const [column, row] = [at % SURFACE_SIDE, Math.floor(at / SURFACE_SIDE)];
    const [west, south] = [column >> 1, row >> 1];
    const highest = Math.max(
      heights[heightIndex(west, south)]!,
      heights[heightIndex(west + 1, south)]!,
      heights[heightIndex(west, south + 1)]!,
      heights[heightIndex(west + 1, south + 1)]!,
    );
    if (highest <= RIVERS_FROM_M) continue;
    // Banks are irregular: they reach into the next quarter tile.
    squares |= squaresAround(column + 0.5, row + 0.5, SURFACE_SIDE, 1.5);
  }
  return squares;
}

function markEven(surfaces: Uint8Array): Uint8Array {
  const marked = Uint8Array.from(surfaces);
  for (let row = 0; row < SURFACE_SIDE; row++) {
    const south = Math.max(row - 1, 0) * SURFACE_SIDE;
    const here = row * SURFACE_SIDE;
    const north = Math.min(row + 1, SURFACE_SIDE - 1) * SURFACE_SIDE;
    for (let column = 0; column < SURFACE_SIDE; column++) {
      const own = surfaces[here + column]!;
      const west = Math.max(column - 1, 0);
      const east = Math.min(column + 1, SURFACE_SIDE - 1);
      const even =
        surfaces[here + west] === own &&
        surfaces[here + east] === own &&
        surfaces[south + column] === own &&
        surfaces[north + column] === own &&
        surfaces[south + west] === own &&
        surfaces[south + east] === own &&
        surfaces[north + west] === own &&
        surfaces[north + east] === own;
      if (even) marked[here + column] = own | (SURFACE_MASK + 1);
    }
  }
  return marked;
}

function quarterTiles(tiles: Uint8Array): Uint8Array {
  const side = SURFACE_SIDE;
  const surfaces = new Uint8Array(side * side);
  for (let row = 0; row < TILES_PER_PIXEL; row++) {
    for (let column = 0; column < TILES_PER_PIXEL; column++) {
      const code = tiles[tileIndex(column, row)]! * 4;
      const at = row * 2 * side + column * 2;
      surfaces[at] = surfacesOf[code]!;
      surfaces[at + 1] = surfacesOf[code + 1]!;
      surfaces[at + side] = surfacesOf[code + 2]!;
      surfaces[at + side + 1] = surfacesOf[code + 3]!;
    }
  }
  return surfaces;
}
