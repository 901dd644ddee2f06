/** How hard it is to walk on the loaded land: for ways off the roads. */

import { isRoad } from '../../core/codes/ground';
import { heightIndex } from '../../core/groundGrid';
import { lengthOf } from '../../core/maths/scalar';
import { type MapPixel, TILE_METRES, TILES_PER_PIXEL, WORLD_HEIGHT } from '../../core/units';
import type { LocationRect } from '../../land/ground/flatten';
import { SURFACE_MASK, SURFACE_SIDE } from '../../land/ground/ground';
import { groundIn, type StandingSite } from '../../land/wilderness/press';
import type { Effort } from '../../rules/travel/groundWay';
import type { LoadedPixel } from '../streaming/loadedPixel';

/** Rise per metre from which a slope is avoided if possible, and from which it is too steep to climb. */
const [STEEP, SHEER] = [0.95, 1.2];
/** Height above the sea in metres below which the water is too deep to wade. */
const WADED_TO_M = -0.7;
/** Efforts per metre. Between houses and ruins there may be walls, and people slide from the edge of a cliff. */
const [CLIMBING, WADING, UNKNOWN, BUILT, AT_EDGE] = [25, 4, 2, 12, 10];
const LAST_TILE = TILES_PER_PIXEL - 1;

/** Tiles count from the province's south-west corner. */
export function effortOn(
  pixelAt: (x: number, y: number) => Pick<LoadedPixel, 'ground' | 'plan'> | null,
): Effort {
  let here: MapPixel | null = null;
  let effort: Effort = () => UNKNOWN;
  return (column, row) => {
    const x = Math.floor(column / TILES_PER_PIXEL);
    const north = Math.floor(row / TILES_PER_PIXEL);
    const y = WORLD_HEIGHT - 1 - north;
    if (here?.x !== x || here.y !== y) {
      here = { x, y };
      effort = effortWithin(pixelAt(x, y));
    }
    return effort(column - x * TILES_PER_PIXEL, row - north * TILES_PER_PIXEL);
  };
}

/** Tiles count from the map pixel's corner. */
function effortWithin(pixel: Pick<LoadedPixel, 'ground' | 'plan'> | null): Effort {
  const ground = pixel?.ground;
  if (!ground) return () => UNKNOWN;
  const { heights, wild, wayside } = ground;
  const built = [pixel.plan?.rect ?? null, wild && !wild.drapes ? rectOf(wild) : null];
  const { surfaces } = ground.picture;
  /** Roads lead through water on narrow banks. */
  const hasRoad = (column: number, row: number) =>
    [0, 1, SURFACE_SIDE, SURFACE_SIDE + 1].some((quarter) =>
      isRoad(surfaces[row * 2 * SURFACE_SIDE + column * 2 + quarter]! & SURFACE_MASK),
    );
  const bridges = wayside
    .filter(({ kind }) => kind.endsWith('Bridge'))
    .map(({ position: [x, , z] }) => [x, z]);
  const isBridge = (column: number, row: number) =>
    bridges.some(([x, z]) => Math.floor(x! / TILE_METRES) === column && Math.floor(z! / TILE_METRES) === row);
  const heightAt = (column: number, row: number) => heights[heightIndex(column, row)]!;
  const slopeAt = (column: number, row: number) => {
    const southEast = heightAt(column + 1, row);
    const northWest = heightAt(column, row + 1);
    const [southWest, northEast] = [heightAt(column, row), heightAt(column + 1, row + 1)];
    return (
      Math.max(
        lengthOf(southEast - southWest, northEast - southEast),
        lengthOf(northEast - northWest, northWest - southWest),
      ) / TILE_METRES
    );
  };
  const isBesideCliff = (column: number, row: number) =>
    slopeAt(Math.max(0, column - 1), row) > SHEER ||
    slopeAt(Math.min(LAST_TILE, column + 1), row) > SHEER ||
    slopeAt(column, Math.max(0, row - 1)) > SHEER ||
    slopeAt(column, Math.min(LAST_TILE, row + 1)) > SHEER;
  return (column, row) => {
    const lowest = Math.min(
      heightAt(column, row),
      heightAt(column + 1, row),
      heightAt(column, row + 1),
      heightAt(column + 1, row + 1),
    );
    if (lowest < WADED_TO_M) return hasRoad(column, row) || isBridge(column, row) ? 1 : Infinity;
    const slope = slopeAt(column, row);
    if (slope > SHEER) return Infinity;
    if (slope > STEEP) return CLIMBING;
    const isBuilt = built.some(
      (rect) => rect && column >= rect.xMin && column < rect.xMax && row >= rect.yMin && row < rect.yMax,
    );
    const surface = isBuilt ? BUILT : lowest < 0 ? WADING : 1;
    return surface + 2 * slope * slope + (isBesideCliff(column, row) ? AT_EDGE : 0);
  };
}

function rectOf({ layoutName, position: [x, , z] }: StandingSite): LocationRect {
  const { west, east, south, north } = groundIn(layoutName);
  const tiles = (metres: number) => Math.round(metres / TILE_METRES);
  return { xMin: tiles(x + west), yMin: tiles(z + south), xMax: tiles(x + east), yMax: tiles(z + north) };
}
