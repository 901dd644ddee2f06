/** Ground outside the map: open sea with islands, blended with the heights at the map's edge. */

import { CLIMATE, type Climate } from '../../core/codes/places';
import { clamp } from '../../core/maths/scalar';
import { MAP_PIXEL_METRES, WORLD_HEIGHT, WORLD_WIDTH } from '../../core/units';
import { DEEP_WATERS, type IslandRecord, islandForCell } from '../water/islands';
import { LEVEL_NOISE_BYTE, SHORE_BYTE } from './elevation';
import { flattenTowardRegions, type LevelRegion } from './flattenRegions';
import { type CoarseSource, type HeightSource, RangedHeights } from './heightSource';
import { hashPoint } from './noise';
import { terrainStyleHeight } from './terrainStyles';

/** Distance from the map in map pixels; 0 on the map. */
export function distanceFromMap(x: number, y: number): number {
  return Math.max(-x, x - (WORLD_WIDTH - 1), -y, y - (WORLD_HEIGHT - 1), 0);
}

/** The heights of the map's edge continue for CHARTED map pixels, then fade out over BLEND more. */
const CHARTED = 2;
const BLEND = 12;

const STYLES: Readonly<Partial<Record<Climate, string>>> = {
  [CLIMATE.Mountains]: 'ridged',
  [CLIMATE.Highlands]: 'foothills',
  [CLIMATE.Desert]: 'desert',
  [CLIMATE.Badlands]: 'broken',
  [CLIMATE.Steppe]: 'knolls',
  [CLIMATE.Moor]: 'hummocks',
};

const CELL = 10;
const islands = new Map<number, IslandRecord | null>();

/** The island of the cell that contains a map pixel. */
export function islandNear(x: number, y: number): IslandRecord | null {
  const cx = Math.floor((x - DEEP_WATERS.x0) / CELL);
  const cy = Math.floor((y - DEEP_WATERS.y0) / CELL);
  const key = cy * 1000 + cx;
  let island = islands.get(key);
  if (island === undefined) {
    island = islandForCell(cx, cy, `${cx},${cy}`);
    islands.set(key, island);
  }
  return island;
}

function generatedHeight(x: number, y: number): number {
  const island = islandNear(x, y);
  if (!island) return 0;
  // Ships reach a port from the south; its land rises to the north.
  const isPort = island.kind === 'port';
  if (isPort && y >= island.py) return 0;
  const far = Math.hypot(x - island.px, y - (isPort ? island.py - 1 : island.py)) / (island.r + 0.5);
  if (far >= 1) return 0;
  const shape = (1 - far) ** island.fall;
  const style = STYLES[island.climate] ?? '';
  const relief = terrainStyleHeight(style, x * MAP_PIXEL_METRES, y * MAP_PIXEL_METRES, 4, 0.4, shape, {
    rockFrom: 0.7,
  });
  const height = clamp(SHORE_BYTE + 1 + island.peak * shape * (0.7 + 0.6 * relief), 0, 255);
  return isPort ? flattenTowardRegions([quayside(island)], x, y, height, left) : height;
}

/** The island with land on this map pixel. A pixel's byte is the height of its south-eastern corner. */
export function islandOn(x: number, y: number): IslandRecord | null {
  for (const north of [0, 1])
    for (const west of [0, 1])
      if (generatedHeight(x - west, y - north) > SHORE_BYTE) return islandNear(x - west, y - north);
  return null;
}

const left = [1];
/** Flat ground for the houses, a little above the water. */
const quayside = ({ px, py }: IslandRecord): LevelRegion => ({
  x0: px,
  x1: px,
  y0: py - 1,
  y1: py - 1,
  reach: 1.5,
  level: () => SHORE_BYTE + 3,
});

/** Height of a map pixel, on or outside the map. `bay` has the heights of the map. */
export function outerHeight(bay: CoarseSource, x: number, y: number): number {
  const far = distanceFromMap(x, y);
  if (far <= CHARTED) return bay.getHeightMapValue(x, y);
  const share = Math.min(1, (far - CHARTED) / BLEND);
  return Math.round(bay.getHeightMapValue(x, y) * (1 - share) + generatedHeight(x, y) * share);
}

class OuterGround extends RangedHeights {
  readonly isQuorwenGround = true;

  constructor(readonly bay: HeightSource) {
    super();
  }

  getHeightMapValue(x: number, y: number): number {
    return outerHeight(this.bay, x, y);
  }

  getLargeMapData(x: number, y: number): readonly (readonly number[])[] {
    if (distanceFromMap(x, y) <= CHARTED) return this.bay.getLargeMapData(x, y);
    return Array.from({ length: 5 }, (_, column) =>
      Array.from({ length: 5 }, (_, row) =>
        Math.round(LEVEL_NOISE_BYTE + (hashPoint(x * 3 + column, y * 3 + row, 101) - 0.5) * 90),
      ),
    );
  }
}

export type { OuterGround };

export function blendOuterGround(bay: HeightSource): OuterGround {
  return new OuterGround(bay);
}
