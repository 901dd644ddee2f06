/** Units of length and angle, and the only conversions between them. */

/**
 * A position or direction in metres: x east, y up, z north. Whoever faces north has east on the right hand,
 * so this frame is left-handed: a camera for a right-handed one shows the world as in a mirror.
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
/** Height samples along one side of a map pixel: one more than the tiles, so that neighbours share an edge. */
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

export function pixelKey(px: number, py: number): string {
  return `${px},${py}`;
}

/** The direction that a yaw faces: yaw 0 looks along +z, a quarter turn along +x. */
export function facing(yaw: number): Vec3 {
  return [Math.sin(yaw), 0, Math.cos(yaw)];
}
