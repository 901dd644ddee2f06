/** Calculates the water of one map pixel: whether it is sea, its bed and its surface. */

import { GROUND } from '../../core/codes/ground';
import { CLIMATE } from '../../core/codes/places';
import { heightIndex, TILE_COUNT, tileIndex } from '../../core/groundGrid';
import { clamp } from '../../core/maths/scalar';
import { isOnMap, MAP_PIXEL_METRES, TILES_PER_PIXEL } from '../../core/units';
import { chamferDistanceField } from './chamfer';
import { FLOOR_POINTS, FLOOR_QUADS, type WaterFloor } from './waterFloor';
import { OUTER_FRAME, WATER_CELLS, type WaterPlane } from './waterMask';

export interface WaterBakeJob {
  readonly px: number;
  readonly py: number;
  /** The ground's heights; read with `heightIndex`. */
  readonly samples: Float32Array;
  readonly tilemap: Uint8Array;
  readonly tilemapBytes: Uint8Array;
  /** Climates of the surrounding 3 x 3 map pixels, rows southwards; element 4 is its own. */
  readonly climates: readonly number[];
  /** Minimum depth of the water in metres, away from the shore. */
  readonly waterDepth: number;
  /** Heights of the surrounding 3 x 3 map pixels, rows northwards; null if unknown. Element 4 is not read. */
  readonly neighbours?: readonly (Float32Array | null)[];
  readonly spawnSurfaces: boolean;
}

export interface WaterBakeResult {
  readonly px: number;
  readonly py: number;
  readonly ocean: boolean;
  readonly fallback: boolean;
  readonly biomeClimateIndex: number;
  /** Quads of the ground that are replaced by water. */
  readonly holes: Uint8Array | null;
  readonly floor: WaterFloor | null;
  readonly cap: { readonly hide: boolean; readonly tilemap: Uint8Array | null };
  readonly surface: SpawnSurface | null;
  readonly planes: readonly WaterPlane[];
}

/** Where water creatures may appear: local x, depth and z of each position. */
export interface SpawnSurface {
  readonly spots: Float32Array;
}

/** The worker's information about surrounding water. */
export interface WaterBakeContext {
  holdsSea(x: number, y: number): boolean;
  prepare(x: number, y: number): void;
  adoptPlanes(planes: readonly WaterPlane[]): void;
  exportPlanes?(x: number, y: number): readonly WaterPlane[];
}

/** Tile value for ground that is not drawn, because the sea bed below is. */
const CLIPPED = 255;

export class TileWaterAnalysis {
  readonly oceanConnected: boolean;
  readonly usedLocalFallback: boolean;
  readonly biomeClimateIndex: number;
  /** Water quads, rows northwards, and metres from each to dry ground; `distance` is null on dry land. */
  readonly wet: Uint8Array;
  readonly distance: Float32Array | null;

  constructor(
    { px, py, samples, neighbours = [] }: WaterBakeJob,
    climate: number,
    climateAt: (x: number, y: number) => number,
    context: WaterBakeContext,
  ) {
    this.wet = wetQuads(samples);
    const isWet = this.wet.some((quad) => quad !== 0);
    const sides = [px, py, px + 1, py, px - 1, py, px, py + 1, px, py - 1];
    let bySea = false;
    for (let side = 0; side < sides.length; side += 2)
      bySea ||= context.holdsSea(sides[side]!, sides[side + 1]!);
    this.oceanConnected = isWet && bySea;
    // Water without a connection to the sea is a pond of this map pixel only.
    this.usedLocalFallback = isWet && !bySea;
    this.distance = isWet ? shoreDistances(this.wet, neighbours) : null;
    this.biomeClimateIndex = climate === CLIMATE.Sea ? landClimate(px, py, climateAt) : climate;
  }
}

/**
 * Metres from each quad to the nearest dry one, also across the border. Without a dry quad it is the width of the map
 * pixel everywhere.
 */
function shoreDistances(wet: Uint8Array, neighbours: readonly (Float32Array | null)[]): Float32Array {
  const side = FLOOR_QUADS * 3;
  // Unknown land counts as sea.
  const around = new Uint8Array(side * side).fill(1);
  const startOf = (place: number, row: number) =>
    (Math.floor(place / 3) * FLOOR_QUADS + row) * side + (place % 3) * FLOOR_QUADS;
  for (let place = 0; place < 9; place++) {
    const heights = neighbours[place];
    const quads = place === 4 ? wet : heights && wetQuads(heights);
    if (!quads) continue;
    for (let row = 0; row < FLOOR_QUADS; row++)
      around.set(quads.subarray(row * FLOOR_QUADS, (row + 1) * FLOOR_QUADS), startOf(place, row));
  }
  const distances = new Float32Array(wet.length).fill(MAP_PIXEL_METRES);
  if (!around.includes(0)) return distances;
  const cells = chamferDistanceField(around, side, side);
  for (let quad = 0; quad < wet.length; quad++) {
    const far = cells[startOf(4, Math.floor(quad / FLOOR_QUADS)) + (quad % FLOOR_QUADS)]!;
    distances[quad] = Math.min(MAP_PIXEL_METRES, (far * MAP_PIXEL_METRES) / FLOOR_QUADS);
  }
  return distances;
}

function landClimate(px: number, py: number, climateAt: (x: number, y: number) => number): number {
  for (let dy = -1; dy <= 1; dy++) {
    for (let dx = -1; dx <= 1; dx++) {
      const climate = climateAt(px + dx, py + dy);
      if (climate !== CLIMATE.Sea) return climate;
    }
  }
  return CLIMATE.Sea;
}

const STEP = TILES_PER_PIXEL / FLOOR_QUADS;

function wetQuads(samples: Float32Array): Uint8Array {
  return Uint8Array.from({ length: FLOOR_QUADS * FLOOR_QUADS }, (_, quad) => {
    const column = ((quad % FLOOR_QUADS) + 0.5) * STEP;
    const row = (Math.floor(quad / FLOOR_QUADS) + 0.5) * STEP;
    return Number(samples[heightIndex(column, row)]! < 0);
  });
}

export function bakeWaterTile(job: WaterBakeJob, bake: WaterBakeContext): WaterBakeResult {
  const { px, py } = job;
  const climateAt = (x: number, y: number) =>
    job.climates[clamp(y - py + 1, 0, 2) * 3 + clamp(x - px + 1, 0, 2)]!;
  bake.prepare(px, py);
  const analysis = new TileWaterAnalysis(job, job.climates[4]!, climateAt, bake);
  const { distance, wet } = analysis;
  const carves = analysis.oceanConnected && distance !== null;
  const surface = job.spawnSurfaces && distance ? findSpawnSurface(job, distance) : null;
  bake.adoptPlanes([planeOf(job, analysis, carves)]);
  return {
    px,
    py,
    ocean: analysis.oceanConnected,
    fallback: analysis.usedLocalFallback,
    biomeClimateIndex: analysis.biomeClimateIndex,
    holes: carves ? wet : null,
    floor: carves ? buildFloor(job, wet, distance) : null,
    cap: carves ? buildCap(job.tilemapBytes, wet) : { hide: false, tilemap: null },
    surface,
    planes: bake.exportPlanes?.(px, py) ?? [],
  };
}

/** The bed: the ground's heights, lowered to the given depth with the distance from the shore. */
function buildFloor(
  { samples, waterDepth }: WaterBakeJob,
  wet: Uint8Array,
  distance: Float32Array,
): WaterFloor {
  const vertexLocalY = new Float32Array(FLOOR_POINTS * FLOOR_POINTS);
  for (let row = 0; row < FLOOR_POINTS; row++) {
    for (let column = 0; column < FLOOR_POINTS; column++) {
      const ground = samples[heightIndex(column * STEP, row * STEP)]!;
      const quad = Math.min(row, FLOOR_QUADS - 1) * FLOOR_QUADS + Math.min(column, FLOOR_QUADS - 1);
      const away = clamp(distance[quad]! / 120, 0, 1);
      vertexLocalY[row * FLOOR_POINTS + column] = Math.min(ground, -waterDepth * away);
    }
  }
  return { vertexLocalY, floorQuadWater: wet };
}

function buildCap(tiles: Uint8Array, wet: Uint8Array): { hide: boolean; tilemap: Uint8Array } {
  const tilemap = Uint8Array.from(tiles);
  for (let tile = 0; tile < TILE_COUNT; tile++) {
    const column = tile % TILES_PER_PIXEL;
    const row = Math.floor(tile / TILES_PER_PIXEL);
    const quad = Math.floor(row / STEP) * FLOOR_QUADS + Math.floor(column / STEP);
    if (wet[quad] && tiles[tileIndex(column, row)] === GROUND.Water)
      tilemap[tileIndex(column, row)] = CLIPPED;
  }
  return { hide: tilemap.every((code) => code === CLIPPED), tilemap };
}

/** Minimum distance from the shore in metres for large creatures. */
const SPAWN_DISTANCE = 40;

function findSpawnSurface({ samples }: WaterBakeJob, distance: Float32Array): SpawnSurface | null {
  const spots: number[] = [];
  const side = MAP_PIXEL_METRES / FLOOR_QUADS;
  for (let row = 4; row < FLOOR_QUADS; row += 8) {
    for (let column = 4; column < FLOOR_QUADS; column += 8) {
      if (distance[row * FLOOR_QUADS + column]! < SPAWN_DISTANCE) continue;
      spots.push(column * side, samples[heightIndex(column * STEP, row * STEP)]!, row * side);
    }
  }
  return spots.length > 0 ? { spots: Float32Array.from(spots) } : null;
}

function planeOf(
  { px, py }: WaterBakeJob,
  { wet, distance }: TileWaterAnalysis,
  carved: boolean,
): WaterPlane {
  const cells = wet.map((quad) => (quad ? (carved ? 2 : 1) : 0));
  return {
    ...(isOnMap(px, py) ? {} : { f: OUTER_FRAME }),
    px,
    py,
    cells,
    distance: distance ?? new Float32Array(WATER_CELLS * WATER_CELLS),
  };
}
