/** Chooses the tiles of natural ground by height, slope, climate and noise. */

import { GROUND } from '../../core/codes/ground';
import { CLIMATE } from '../../core/codes/places';
import { heightIndex, TILE_COUNT, tileIndex } from '../../core/groundGrid';
import { clamp } from '../../core/maths/scalar';
import { HEIGHTS_PER_PIXEL, TILE_METRES, TILES_PER_PIXEL, WORLD_HEIGHT } from '../../core/units';
import { RING_SIDE } from './heights';
import { noiseAt } from './noise';
import { tileCodeTable } from './tileCodes';

interface Growth {
  /** Fractions of level ground that are bare earth, and stone. */
  readonly earth: number;
  readonly stone: number;
  /** Slopes (metres per metre) from which there is only earth, and only rock. */
  readonly bare: number;
  readonly rock: number;
}

const GROWTH: Readonly<Record<number, Growth>> = {
  [CLIMATE.Sea]: { earth: 0.3, stone: 0.05, bare: 0.6, rock: 0.85 },
  [CLIMATE.Desert]: { earth: 0.86, stone: 0.08, bare: 0.42, rock: 0.62 },
  [CLIMATE.Badlands]: { earth: 0.62, stone: 0.22, bare: 0.4, rock: 0.6 },
  [CLIMATE.Mountains]: { earth: 0.07, stone: 0.08, bare: 0.6, rock: 0.8 },
  [CLIMATE.Jungle]: { earth: 0.05, stone: 0.0, bare: 0.8, rock: 1.05 },
  [CLIMATE.Marsh]: { earth: 0.2, stone: 0.0, bare: 0.7, rock: 0.95 },
  [CLIMATE.Steppe]: { earth: 0.16, stone: 0.02, bare: 0.52, rock: 0.75 },
  [CLIMATE.Highlands]: { earth: 0.05, stone: 0.04, bare: 0.58, rock: 0.8 },
  [CLIMATE.Woodlands]: { earth: 0.045, stone: 0.008, bare: 0.66, rock: 0.9 },
  [CLIMATE.Moor]: { earth: 0.08, stone: 0.04, bare: 0.6, rock: 0.8 },
};

/** Lower ground is always water. */
const SHORE = 0.1;
/** Heights above the sea in metres: bare sand up to BEACH, patches of sand between the grass up to DUNES. */
const BEACH = 2.4;
const DUNES = 8;

/** Factor by which slopes count as steeper on rock than on soil. */
const SCANT_SOIL = 2.6;

const CORNERS = HEIGHTS_PER_PIXEL * HEIGHTS_PER_PIXEL;
const corners = new Uint8Array(CORNERS);
const codes = tileCodeTable();

/**
 * The base surface of a corner. It must be within one step of its neighbours' in the order of the bases, or no tile
 * fits.
 */
function chooseBase(height: number, slope: number, chance: number, growth: Growth): number {
  if (height < SHORE) return GROUND.Water;
  const steepness = slope * (0.75 + chance * 0.5);
  if (height < BEACH * (0.5 + chance) && steepness < growth.rock) return GROUND.Earth;
  if (steepness > growth.rock) return GROUND.Stone;
  if (steepness > growth.bare) return GROUND.Earth;
  if (chance < Math.max(growth.earth, height < DUNES ? 0.5 - height * 0.06 : 0)) return GROUND.Earth;
  return chance > 1 - growth.stone ? GROUND.Stone : GROUND.Grass;
}

/** Noise from 0 to 1 over the whole range. Rotated against the grid, so that patches have no square sides. */
function patchAt(x: number, z: number): number {
  const wide = noiseAt((x * 0.8 + z * 0.6) / 13, (z * 0.8 - x * 0.6) / 13, 21);
  const near = noiseAt((x * 0.6 - z * 0.8) / 4.7, (z * 0.6 + x * 0.8) / 4.7, 22);
  return clamp((wide * 0.6 + near * 0.4 - 0.5) * 1.7 + 0.5, 0, 1);
}

/** `ringed` are the heights of a map pixel with their border; `rocky` marks the samples where rocks come out. */
export function wildTiles(
  ringed: Float32Array,
  rocky: Uint8Array,
  px: number,
  py: number,
  climate: number,
  tiles = new Uint8Array(TILE_COUNT),
): Uint8Array {
  const growth = GROWTH[climate] ?? GROWTH[CLIMATE.Woodlands]!;
  const x0 = px * TILES_PER_PIXEL;
  const z0 = (WORLD_HEIGHT - 1 - py) * TILES_PER_PIXEL;
  for (let column = 0; column < HEIGHTS_PER_PIXEL; column++) {
    for (let row = 0; row < HEIGHTS_PER_PIXEL; row++) {
      const index = heightIndex(column, row);
      const ring = (column + 1) * RING_SIDE + row + 1;
      const rise = ringed[ring + RING_SIDE]! - ringed[ring - RING_SIDE]!;
      // On rock, soil stays only where the ground is nearly level.
      const steep = (rocky[ring]! ? SCANT_SOIL : 1) / (2 * TILE_METRES);
      const slope = Math.hypot(rise, ringed[ring + 1]! - ringed[ring - 1]!) * steep;
      const chance = patchAt(x0 + column, z0 + row);
      corners[index] = chooseBase(ringed[ring]!, slope, chance, growth);
    }
  }
  for (let row = 0; row < TILES_PER_PIXEL; row++) {
    for (let column = 0; column < TILES_PER_PIXEL; column++) {
      tiles[tileIndex(column, row)] = codeOfCorners(
        corners[heightIndex(column, row)]!,
        corners[heightIndex(column + 1, row)]!,
        corners[heightIndex(column, row + 1)]!,
        corners[heightIndex(column + 1, row + 1)]!,
      );
    }
  }
  return tiles;
}

/** A tile has at most two neighbouring surfaces; other corners get the nearer of the two. */
function codeOfCorners(southWest: number, southEast: number, northWest: number, northEast: number): number {
  const base = Math.min(southWest, southEast, northWest, northEast);
  const set =
    (southWest > base ? 1 : 0) |
    (southEast > base ? 2 : 0) |
    (northWest > base ? 4 : 0) |
    (northEast > base ? 8 : 0);
  return base === GROUND.Stone ? GROUND.Stone : codes[base * 16 + set]!;
}
