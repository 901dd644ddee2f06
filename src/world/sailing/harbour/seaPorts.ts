/** The ports of the province, and their distances by water. */

import type { MapsFile } from '../../../assets/classic/mapsFile';
import type { LocationRecord } from '../../../assets/records';
import { CLIMATE } from '../../../core/codes/places';
import { runInSlices, runToEnd, type Steps } from '../../../core/steps';
import { isOnMap, type MapPixel, mapIdOf, pixelOf } from '../../../core/units';
import { nameOfPlace } from '../../../land/places/placeNames';
import type { Reached } from '../../../life/sea/contracts';
import { isPort } from '../../landings';

export interface Port {
  /** Map id of the location. */
  readonly key: number;
  readonly name: string;
  readonly pixel: MapPixel;
  /** Whether it is on an island beyond the map. */
  readonly isIsland: boolean;
}

const portOf = (location: LocationRecord): Port => ({
  key: location.mapTableData.mapId,
  get name() {
    return nameOfPlace(location);
  },
  pixel: location.mapPixel,
  isIsland: !isOnMap(location.mapPixel.x, location.mapPixel.y),
});

/** Greatest distance by water, in map pixels, between ports that trade. */
const MAX_TRADE_DISTANCE = 90;

export class SeaPorts {
  #all: ReadonlyMap<number, Port> | null = null;
  readonly #reached = new Map<number, readonly Reached[]>();

  constructor(private readonly maps: MapsFile) {}

  get all(): ReadonlyMap<number, Port> {
    this.#all ??= runToEnd(this.#find());
    return this.#all;
  }

  /**
   * Finds the ports in slices between frames, so that the first use of `all` does not block: there are
   * thousands of locations.
   */
  async preload(): Promise<void> {
    const found = await runInSlices(this.#find());
    this.#all ??= found;
  }

  *#regions(): Generator<readonly [region: number, places: number]> {
    for (let region = 0; ; region++) {
      const record = this.maps.getRegion(region);
      if (!record) return;
      yield [region, record.mapTable.length];
    }
  }

  *#find(): Steps<ReadonlyMap<number, Port>> {
    const ports = new Map<number, Port>();
    for (const [region, places] of this.#regions()) {
      for (let place = 0; place < places; place++) {
        const location = this.maps.getLocation(region, place);
        if (location && isPort(location)) ports.set(location.mapTableData.mapId, portOf(location));
        yield;
      }
    }
    return ports;
  }

  at({ x, y }: MapPixel): Port | null {
    const place = this.maps.placeOn(x, y);
    return place && isPort(place) ? portOf(place) : null;
  }

  /** Whether a port protects this map pixel. There are no pirates there. */
  isProtected({ x, y }: MapPixel): boolean {
    return isOnMap(x, y) ? this.all.has(mapIdOf({ x, y })) : this.at({ x, y }) !== null;
  }

  /** The nearest port within `reach` map pixels. */
  near({ x, y }: MapPixel, reach: number): Port | null {
    if (!isOnMap(x, y)) return this.at({ x, y });
    const away = ({ pixel }: Port) => Math.max(Math.abs(pixel.x - x), Math.abs(pixel.y - y));
    const [nearest] = [...this.all.values()].sort((a, b) => away(a) - away(b));
    return nearest && away(nearest) <= reach ? nearest : null;
  }

  /** Ports that can be reached by water, with the distance in map pixels. Cached. */
  reachedFrom({ key, isIsland }: Port): readonly Reached[] {
    const known = this.#reached.get(key);
    if (known || isIsland) return known ?? [];
    const reached: Reached[] = [];
    const seen = new Set([key]);
    let shore = [key];
    for (let away = 1; away <= MAX_TRADE_DISTANCE && shore.length > 0; away++) {
      const next: number[] = [];
      for (const at of shore) {
        for (const beside of this.#around(at)) {
          if (seen.has(beside)) continue;
          seen.add(beside);
          const { x, y } = pixelOf(beside);
          if (this.all.has(beside)) reached.push({ key: beside, away });
          else if (this.maps.getClimateIndex(x, y) === CLIMATE.Sea) next.push(beside);
        }
      }
      shore = next;
    }
    this.#reached.set(key, reached);
    return reached;
  }

  *#around(at: number): Generator<number> {
    const { x, y } = pixelOf(at);
    for (let dy = -1; dy <= 1; dy++)
      for (let dx = -1; dx <= 1; dx++) if (isOnMap(x + dx, y + dy)) yield mapIdOf({ x: x + dx, y: y + dy });
  }
}
