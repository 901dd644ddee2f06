/** Trees, bushes and rocks in the wild: forests with open land between them. They depend on the position only. */

import { GROUND } from '../../core/codes/ground';
import { CLIMATE } from '../../core/codes/places';
import { groundHeightAt, tileIndex } from '../../core/groundGrid';
import { smoothstep } from '../../core/maths/scalar';
import { MAP_PIXEL_METRES, TILE_METRES, TILES_PER_PIXEL, WORLD_HEIGHT } from '../../core/units';
import { hashPoint, noiseAt } from './noise';

/** Numbers per plant: x, y, z in metres, record, scale, slope of the ground eastwards and northwards. */
export const PLANT_NUMBERS = 7;

const BUSHES = 8;
const ROCKS = 16;
const TREES = 24;
/** Number of kinds of each in an archive. */
const KINDS = 8;

interface Wilds {
  /** Fraction of the land under trees, and metres between their trunks. */
  readonly forest: number;
  readonly spacing: number;
  /** Chance of a single tree, a bush and a rock at each position on open land. */
  readonly tree: number;
  readonly bush: number;
  readonly rock: number;
  /** Height above the sea in metres at which the last trees grow. */
  readonly treeLine: number;
}

const WILDS: Readonly<Record<number, Wilds>> = {
  [CLIMATE.Sea]: { forest: 0.1, spacing: 14, tree: 0.02, bush: 0.06, rock: 0.03, treeLine: 300 },
  [CLIMATE.Desert]: { forest: 0, spacing: 14, tree: 0.016, bush: 0.17, rock: 0.12, treeLine: 400 },
  [CLIMATE.Badlands]: { forest: 0.04, spacing: 16, tree: 0.02, bush: 0.12, rock: 0.11, treeLine: 400 },
  [CLIMATE.Mountains]: { forest: 0.38, spacing: 12, tree: 0.03, bush: 0.1, rock: 0.09, treeLine: 520 },
  [CLIMATE.Jungle]: { forest: 0.7, spacing: 11, tree: 0.1, bush: 0.14, rock: 0.01, treeLine: 600 },
  [CLIMATE.Marsh]: { forest: 0.28, spacing: 13, tree: 0.05, bush: 0.12, rock: 0.01, treeLine: 400 },
  [CLIMATE.Steppe]: { forest: 0.07, spacing: 15, tree: 0.02, bush: 0.13, rock: 0.03, treeLine: 400 },
  [CLIMATE.Highlands]: { forest: 0.24, spacing: 13, tree: 0.025, bush: 0.14, rock: 0.07, treeLine: 440 },
  [CLIMATE.Woodlands]: { forest: 0.46, spacing: 11.5, tree: 0.045, bush: 0.1, rock: 0.015, treeLine: 480 },
  [CLIMATE.Moor]: { forest: 0.1, spacing: 14, tree: 0.015, bush: 0.17, rock: 0.06, treeLine: 400 },
};

/** Density of the forest at a point, from 0 to 1; coordinates in world metres. */
function forestAt(x: number, z: number, forest: number): number {
  if (forest === 0) return 0;
  const wide = noiseAt((x * 0.8 + z * 0.6) / 520, (z * 0.8 - x * 0.6) / 520, 31);
  const near = noiseAt((x * 0.6 - z * 0.8) / 130, (z * 0.6 + x * 0.8) / 130, 32);
  const value = wide * 0.7 + near * 0.3;
  // Noise values are mostly near the middle: this corrects the threshold, so that the wanted fraction of the land is
  // forest.
  const edge = 0.5 + (0.5 - forest) * 0.62;
  return smoothstep(edge - 0.035, edge + 0.05, value);
}

/** Whether anything can grow on a tile: not on paved, trodden or flooded ground. */
function bears(tile: number): boolean {
  return tile === GROUND.Grass || tile === GROUND.Earth || tile === GROUND.Stone;
}

/**
 * Plants of a map pixel: tall ones first, each group shuffled, so that the first part of the list is a thinner forest.
 */
export function growPlants(
  heights: Float32Array,
  tiles: Uint8Array,
  px: number,
  py: number,
  climate: number,
  isFree: (x: number, z: number) => boolean = () => true,
  /** Without forests the same number of trees is spread evenly. */
  hasForests = true,
): Float32Array {
  const wilds = WILDS[climate] ?? WILDS[CLIMATE.Woodlands]!;
  const west = px * MAP_PIXEL_METRES;
  const south = (WORLD_HEIGHT - 1 - py) * MAP_PIXEL_METRES;
  const cells = Math.floor(MAP_PIXEL_METRES / wilds.spacing);
  const spacing = MAP_PIXEL_METRES / cells;
  const trees: number[] = [];
  const small: number[] = [];
  for (let index = 0; index < cells * cells; index++) {
    // Visits every cell once, each far from the previous one.
    const cell = (index * 7919) % (cells * cells);
    const column = cell % cells;
    const row = Math.floor(cell / cells);
    const salt = px * 1009 + py;
    const x = (column + 0.12 + 0.76 * hashPoint(column, row, salt)) * spacing;
    const z = (row + 0.12 + 0.76 * hashPoint(column, row, salt + 7)) * spacing;
    const tile = tiles[tileIndex(tileOf(x), tileOf(z))]!;
    if (!bears(tile & 0x3f) || !isFree(x, z)) continue;
    const y = groundHeightAt(heights, x, z);
    if (y < 0.5) continue;
    const east = (groundHeightAt(heights, x + 2, z) - groundHeightAt(heights, x - 2, z)) / 4;
    const north = (groundHeightAt(heights, x, z + 2) - groundHeightAt(heights, x, z - 2)) / 4;
    const steep = Math.hypot(east, north);
    // Nothing grows on steep rock.
    if (steep > 1.15) continue;
    const dice = hashPoint(column, row, salt + 13);
    const kind = hashPoint(column, row, salt + 17);
    const size = 0.78 + 0.45 * hashPoint(column, row, salt + 19);
    const wood = steep < 0.85 && y < wilds.treeLine * (0.85 + 0.3 * kind) ? 1 : 0;
    // Near the water only bushes grow, and at the shore there are rocks.
    const inland = smoothstep(4, 11, y);
    const rocks = wilds.rock + (tile === GROUND.Stone ? 0.06 : 0) + 0.05 * (1 - inland);
    const thick = hasForests ? forestAt(west + x, south + z, wilds.forest) : wilds.forest;
    const forest = thick * wood * inland * (tile === GROUND.Stone ? 0.2 : 1);
    if (dice < Math.max(forest * 0.92, wilds.tree * wood * inland)) {
      trees.push(x, y, z, TREES + speciesAt(west + x, south + z, kind), size, east, north);
    } else if (dice > 1 - rocks) {
      small.push(x, y, z, ROCKS + Math.floor(kind * KINDS), size, east, north);
    } else if (dice > 1 - rocks - wilds.bush * (0.4 + 0.6 * inland) - forest * 0.05) {
      small.push(x, y, z, BUSHES + Math.floor(kind * KINDS), size, east, north);
    }
  }
  return Float32Array.from(trees.concat(small));
}

/** Trees near each other are mostly of one kind, mixed with some others. */
function speciesAt(x: number, z: number, chance: number): number {
  if (chance < 0.25) return Math.floor(chance * 4 * KINDS);
  const stand = noiseAt(x / 170, z / 170, 33);
  return Math.min(
    KINDS - 1,
    Math.floor(((stand - 0.5) * 1.6 + 0.5 + (chance - 0.6) * 0.3) * KINDS) & (KINDS - 1),
  );
}

function tileOf(metres: number): number {
  return Math.min(TILES_PER_PIXEL - 1, Math.floor(metres / TILE_METRES));
}
