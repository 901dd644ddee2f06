/** Sites in the wilderness, free ground and near towns, for features that place something there. */

import { CLIMATE, isTown } from '../../core/codes/places';
import { runInSlices, type Steps } from '../../core/steps';
import { type MapPixel, TILES_PER_PIXEL, WORLD_HEIGHT, WORLD_WIDTH } from '../../core/units';
import { baseElevation } from '../../land/ground/elevation';
import { hillyHeight } from '../../land/ground/heights';
import { nameOfPlace } from '../../land/places/placeNames';
import { waysAt } from '../../land/roads/roadMasks';
import { WILDERNESS_LAYOUT_NAMES, wildernessLayout } from '../../land/wilderness/catalogue';
import { landMapOf, type WildSite, WildSites } from '../../land/wilderness/sites';
import { labelMapRegions } from '../../life/events/raidingParties';
import type { WorldData } from '../../scenes/worldData';
import { hasWildSites } from '../videoSettings';

/** Least height above the sea, and greatest difference in height within a map pixel, of free ground. */
const MIN_HEIGHT = 6;
const MAX_HEIGHT_DIFFERENCE = 60;
/** Least height of its middle, which may be a valley with a lake. Small details of the ground may be some metres lower. */
const MIN_MIDDLE_HEIGHT = 12;

export interface NearTown {
  readonly name: string;
  readonly pixel: MapPixel;
}

export class LandSites {
  #sites: WildSites | null = null;
  /** For each map pixel, the number of its connected land mass. */
  #lands: Int32Array = new Int32Array();
  /** Resolves once `known` is true, or when loading has failed. */
  readonly loaded: Promise<void>;

  constructor(private readonly data: WorldData) {
    this.loaded = runInSlices(this.#load()).catch((error: unknown) =>
      console.warn('[events] nobody knows what stands in the wild:', error),
    );
  }

  *#load(): Steps<void> {
    const { heights, maps } = this.data;
    // Reads all layouts now, with pauses: a later call of `siteOn` would have to read them at once.
    for (const name of WILDERNESS_LAYOUT_NAMES) {
      wildernessLayout(name);
      yield;
    }
    this.#lands = yield* labelMapRegions((x, y) => maps.getClimateIndex(x, y) === CLIMATE.Sea);
    this.#sites = new WildSites(heights, landMapOf(maps));
  }

  /** False while loading: until then there are no sites and no free ground. */
  get known(): boolean {
    return this.#sites !== null;
  }

  /** Always null if sites are switched off, so that no rumour or bounty is about a missing camp. */
  siteOn(px: number, py: number): WildSite | null {
    return (hasWildSites() && this.#sites?.siteOn(px, py)) || null;
  }

  isFree(px: number, py: number): boolean {
    const { heights, maps } = this.data;
    if (!this.#sites || maps.locationAt(px, py) || waysAt(maps.planes, px, py) !== 0) return false;
    if (maps.getClimateIndex(px, py) === CLIMATE.Sea || this.#sites.near(px, py).length > 0) return false;
    // The height in a pixel's byte is that of its south-eastern corner.
    const corners = [0, 1, 2, 3].map((corner) =>
      baseElevation(heights.getHeightMapValue(px - (corner % 2), py - (corner >> 1))),
    );
    const land = corners.reduce((sum, height) => sum + height, 0) / corners.length;
    const [x, z] = [(px + 0.5) * TILES_PER_PIXEL, (WORLD_HEIGHT - py - 0.5) * TILES_PER_PIXEL];
    return (
      Math.min(...corners) > MIN_HEIGHT &&
      hillyHeight(land, x, z) > MIN_MIDDLE_HEIGHT &&
      Math.max(...corners) - Math.min(...corners) < MAX_HEIGHT_DIFFERENCE
    );
  }

  /** The nearest town within `reach` map pixels on the same land mass. */
  townNear(px: number, py: number, reach: number): NearTown | null {
    const { maps } = this.data;
    const lands = this.#lands;
    let nearest: NearTown | null = null;
    let least = reach + 1;
    for (let y = py - reach; y <= py + reach; y++) {
      for (let x = px - reach; x <= px + reach; x++) {
        const away = Math.hypot(x - px, y - py);
        const isWalk = lands[y * WORLD_WIDTH + x] === lands[py * WORLD_WIDTH + px];
        const at = isWalk && away < least ? maps.locationAt(x, y) : null;
        const town = at && maps.getLocation(at.region, at.location);
        if (!town || !isTown(town.mapTableData.locationType)) continue;
        least = away;
        nearest = { name: nameOfPlace(town), pixel: town.mapPixel };
      }
    }
    return nearest;
  }
}
