/** Units of length and angle, and the conversions between them. */

/**
 * A position or direction in metres: x east, y up, z north. This frame is left-handed: a right-handed camera would show
 * the world mirrored.
 */
export type Vec3 = readonly [x: number, y: number, z: number];
export type MutableVec3 = [x: number, y: number, z: number];

export const UNITS_PER_METRE = 40;
/** World units along one side of a world-map pixel. */
export const MAP_PIXEL_UNITS = 32768;
/** Metres along one side of a world-map pixel: 819.2. */
export const MAP_PIXEL_METRES = MAP_PIXEL_UNITS / UNITS_PER_METRE;

/** Ground tiles along one side of a map pixel, and of a town block. */
export const TILES_PER_PIXEL = 128;
export const TILES_PER_BLOCK = 16;
export const TILE_METRES = MAP_PIXEL_METRES / TILES_PER_PIXEL;
export const TOWN_BLOCK_METRES = TILE_METRES * TILES_PER_BLOCK;
export const DUNGEON_BLOCK_METRES = TOWN_BLOCK_METRES / 2;
/** Height samples along one side of a map pixel: one more than the tiles, as neighbours share an edge. */
export const HEIGHTS_PER_PIXEL = TILES_PER_PIXEL + 1;

export const WORLD_WIDTH = 1000;
export const WORLD_HEIGHT = 500;

export function metresFromUnits(units: number): number {
  return units / UNITS_PER_METRE;
}

export function unitsFromMetres(metres: number): number {
  return metres * UNITS_PER_METRE;
}

/** A pixel of the world map. Rows count southwards, against the z axis. */
export interface MapPixel {
  readonly x: number;
  readonly y: number;
}

/** The open sea, with its islands, can be sailed this many map pixels beyond the edges of the map. */
export const SEA_BEYOND = 320;

export const isOnMap = (x: number, y: number): boolean =>
  Number.isInteger(x) && Number.isInteger(y) && x >= 0 && y >= 0 && x < WORLD_WIDTH && y < WORLD_HEIGHT;

/** On the uncharted open sea around the map. */
export const isBeyondMap = (x: number, y: number): boolean =>
  Number.isInteger(x) &&
  Number.isInteger(y) &&
  !isOnMap(x, y) &&
  Math.max(-x, -y, x - (WORLD_WIDTH - 1), y - (WORLD_HEIGHT - 1)) <= SEA_BEYOND;

/** The id of a place in tables and saves: that of its map pixel. */
export const mapIdOf = ({ x, y }: MapPixel): number => y * WORLD_WIDTH + x;
export const pixelOf = (mapId: number): MapPixel => ({
  x: mapId % WORLD_WIDTH,
  y: Math.floor(mapId / WORLD_WIDTH),
});

/** The map pixel that holds a position given in world units. */
export function mapPixelAt(worldX: number, worldZ: number): MapPixel {
  return {
    x: Math.floor(worldX / MAP_PIXEL_UNITS),
    y: WORLD_HEIGHT - 1 - Math.floor(worldZ / MAP_PIXEL_UNITS),
  };
}

/** World units of a map pixel's south-west corner. */
export function mapPixelOrigin(px: number, py: number): { x: number; z: number } {
  return { x: px * MAP_PIXEL_UNITS, z: (WORLD_HEIGHT - 1 - py) * MAP_PIXEL_UNITS };
}

/** World metres of a map pixel's middle. */
export const middleOfPixel = ({ x, y }: MapPixel): readonly [x: number, z: number] => [
  (x + 0.5) * MAP_PIXEL_METRES,
  (WORLD_HEIGHT - 0.5 - y) * MAP_PIXEL_METRES,
];

export function pixelKey(px: number, py: number): string {
  return `${px},${py}`;
}

/** The eight directions, clockwise from north. Their texts are `talk.direction.ne` and so on. */
export const DIRECTIONS = ['n', 'ne', 'e', 'se', 's', 'sw', 'w', 'nw'] as const;
export type Direction = (typeof DIRECTIONS)[number];

/** The direction of a point that is `east` and `north` of here. */
export function directionOf(east: number, north: number): Direction {
  const eighth = Math.round((Math.atan2(east, north) / Math.PI) * 4);
  return DIRECTIONS[(eighth + 8) % 8]!;
}

/** The direction that a yaw faces: yaw 0 looks along +z, a quarter turn along +x. */
export function facing(yaw: number): Vec3 {
  return [Math.sin(yaw), 0, Math.cos(yaw)];
}
