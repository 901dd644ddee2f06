/** Named places for screenshots, measurements and tests: `?place=square`. */

import type { LocationRecord } from '../assets/records';
import { BUILDING, CLIMATE, DUNGEON, type DungeonType, isTown, LOCATION } from '../core/codes/places';
import { MAP_PIXEL_METRES, type MapPixel, TILE_METRES, TOWN_BLOCK_METRES } from '../core/units';
import { baseElevation, SHORE_BYTE } from '../land/ground/elevation';
import { reefOn } from '../land/water/reefs';
import type { Weather } from '../land/weather/weather';
import { wildernessLayout } from '../land/wilderness/catalogue';
import { landMapOf, WildSites } from '../land/wilderness/sites';
import { planTown } from '../scenes/exterior/townPlan';
import type { WorldData } from '../scenes/worldData';
import type { TestSeason } from '../systems/worldStart';
import { beforeTown } from './landings';
import { openView } from './openView';

export interface Spot {
  readonly pixel: MapPixel;
  /** Metres east and north of the pixel's middle. */
  readonly east: number;
  readonly north: number;
  readonly yaw: number;
  readonly hour: number;
  readonly month: number;
  readonly weather: Weather;
  /** Where to walk after arriving: in the direction of `yaw` to the edge of the water, or to the widest view nearby. */
  readonly onTo?: 'shore' | 'view';
  /** Enters the first building of this type or the dungeon below. 'wake' starts where new characters do. */
  readonly inside: number | 'dungeon' | 'wake' | null;
}

const AT_NOON: Omit<Spot, 'pixel'> = {
  east: 0,
  north: 0,
  yaw: 0.6,
  hour: 10,
  month: 5,
  weather: 'sunny',
  inside: null,
};

/** Height difference between neighbouring map pixels, in the bytes of the height map. */
const MAX_RISE = 10;

/** The middle of each season. */
const MONTH_OF: Readonly<Record<TestSeason, number>> = { winter: 0, spring: 3, summer: 6, fall: 9 };

const isDungeon = (name: string): name is keyof typeof DUNGEON => name in DUNGEON;
const isClimate = (name: string): name is keyof typeof CLIMATE => name in CLIMATE;

export class NamedPlaces {
  constructor(private readonly data: WorldData) {}

  /** Where a new character starts: in the dungeon of the only ruin that is known from the beginning. */
  beginning(): Spot {
    for (const region of this.data.maps.regions) {
      const index = region.mapTable.findIndex(
        ({ discovered, dungeonType, locationType }) =>
          discovered && dungeonType !== null && locationType === LOCATION.Ruin,
      );
      const location = index < 0 ? null : this.data.maps.getLocation(region.index, index);
      if (location?.dungeon) return { ...AT_NOON, pixel: location.mapPixel, inside: 'wake' };
    }
    return { ...AT_NOON, pixel: this.#city().mapPixel };
  }

  find(name: string): Spot | null {
    const city = () => this.#city();
    switch (name) {
      case 'square':
      case 'walk':
        return { ...AT_NOON, ...this.#market(city()), hour: 7.5 };
      case 'gate':
        return this.#gate(city().mapPixel);
      case 'harbour':
        return this.#harbour();
      case 'night':
        return { ...AT_NOON, ...this.#market(city()), hour: 21.5 };
      case 'snow':
        return { ...AT_NOON, ...this.#market(city()), month: 0, weather: 'snow' };
      case 'tavern':
        return { ...AT_NOON, pixel: city().mapPixel, hour: 19, inside: BUILDING.Tavern };
      case 'palace':
        return { ...AT_NOON, pixel: city().mapPixel, inside: BUILDING.Palace };
      case 'hills':
        // On a hill, with a valley in front and higher land behind it.
        return this.#wild(({ x, y }) => {
          const ahead = (steps: number) =>
            baseElevation(this.data.heights.getHeightMapValue(x + Math.round(steps * 0.7), y - steps));
          return ahead(0) > 90 && ahead(2) < ahead(0) - 50 && Math.max(ahead(4), ahead(5)) > ahead(0) + 110;
        });
      case 'coast': {
        const spot = this.#wild(({ x, y }) => {
          // A pixel's height is that of its south-eastern corner.
          const isLand = (east: number, south: number) =>
            this.data.heights.getHeightMapValue(x + east, y + south) >= SHORE_BYTE;
          return isLand(-1, -1) && isLand(0, -1) && !isLand(-1, 0) && !isLand(0, 0) && !isLand(0, 2);
        }, Math.PI);
        return spot && { ...spot, onTo: 'shore' };
      }
      case 'blueHole':
        return this.#blueHole();
      case 'cell':
        return this.beginning();
      case 'firstLight':
        // Outside the first dungeon, facing the nearest town in the west.
        return { ...AT_NOON, pixel: this.beginning().pixel, east: 4, yaw: -Math.PI / 2, hour: 9 };
      case 'crypt':
        return this.#under(DUNGEON.Crypt);
      case 'cave':
        return this.#under(DUNGEON.NaturalCave);
      case 'keep':
        return this.#under(DUNGEON.HumanStronghold);
      default:
        // Any other dungeon type by name: `Laboratory`.
        if (isDungeon(name)) return this.#under(DUNGEON[name]);
        // Open land in the middle of a climate: `Marsh`.
        if (isClimate(name)) {
          const spot = this.#wild((pixel) => this.#isDeepIn(CLIMATE[name], pixel));
          return spot && { ...spot, onTo: 'view' };
        }
        // `423,183` is the middle of a map pixel. `423,183,20,-60,1.5` is 20 m east and 60 m south of it,
        // facing east.
        if (/^-?\d+,\d+(,-?[\d.]+)*$/.test(name)) {
          const [x = 0, y = 0, east = 0, north = 0, yaw = AT_NOON.yaw] = name.split(',').map(Number);
          return { ...AT_NOON, pixel: { x, y }, east, north, yaw };
        }
        // The nearest wilderness site whose layout name begins so: `WOX_Ruins`.
        if (name.startsWith('WOX_')) return this.#site(name);
        // Inside the city's first building of this type: `Bank`, `Palace`.
        return name in BUILDING
          ? { ...AT_NOON, pixel: city().mapPixel, inside: BUILDING[name as keyof typeof BUILDING] }
          : null;
    }
  }

  /** On the market square of a random town, in the middle of a season. */
  someTown(season: TestSeason, weather: Weather, random: () => number = Math.random): Spot {
    const towns = this.data.maps.regions.flatMap((region) =>
      region.mapTable.flatMap(({ locationType }, index) => (isTown(locationType) ? [{ region, index }] : [])),
    );
    const at = towns[Math.floor(random() * towns.length)];
    const town = (at && this.data.maps.getLocation(at.region.index, at.index)) ?? this.#city();
    return { ...AT_NOON, ...this.#market(town), month: MONTH_OF[season], weather };
  }

  /** The largest walled city. */
  #city(): LocationRecord {
    let best: LocationRecord | null = null;
    let size = 0;
    for (const region of this.data.maps.regions) {
      for (const [index, row] of region.mapTable.entries()) {
        if (row.locationType !== LOCATION.City) continue;
        const location = this.data.maps.getLocation(region.index, index)!;
        const { width, height, walled } = location.exterior.exteriorData;
        const area = width * height + (walled ? 100 : 0);
        if (area <= size) continue;
        best = location;
        size = area;
      }
    }
    if (!best) throw new Error('[world] the data folder has no city');
    return best;
  }

  /** On the first quay with open water to the south, looking along its ships. */
  #harbour(): Spot | null {
    for (const region of this.data.maps.regions) {
      for (const index of region.mapTable.keys()) {
        const location = this.data.maps.getLocation(region.index, index)!;
        const { width, height, blockNames } = location.exterior.exteriorData;
        const at = blockNames.indexOf('HARBO000.RMB');
        if (at < 0) continue;
        const east = ((at % width) + 0.5 - width / 2) * TOWN_BLOCK_METRES;
        const north = (Math.floor(at / width) + 0.42 - height / 2) * TOWN_BLOCK_METRES;
        return { ...AT_NOON, pixel: location.mapPixel, east, north, yaw: Math.PI + 0.7 };
      }
    }
    return null;
  }

  /** On the market square. */
  #market(location: LocationRecord): Pick<Spot, 'pixel' | 'east' | 'north' | 'yaw'> {
    const { blocks } = planTown(location, this.data.blocksOf(location));
    const market = blocks.find(({ block }) => block.name.startsWith('MARKET'));
    const half = MAP_PIXEL_METRES / 2;
    const view = market ? openView(market.block) : { x: 0, z: 0, yaw: 0 };
    return {
      pixel: location.mapPixel,
      east: market ? market.x + view.x - half : 0,
      north: market ? market.z + view.z - half : 0,
      yaw: view.yaw,
    };
  }

  #gate(pixel: MapPixel): Spot {
    const [x, , z] = beforeTown(this.data, pixel).outside;
    const half = MAP_PIXEL_METRES / 2;
    return { ...AT_NOON, pixel, east: x - half, north: z - half, yaw: 0 };
  }

  /** Metres from the map pixel's corner to the middle of the gateway. */
  gateOfCity(): readonly [x: number, z: number] {
    const [x, , z] = beforeTown(this.data, this.#city().mapPixel).outside;
    return [x, z + 26];
  }

  /** The nearest map pixel to the city without a place that fulfils the condition. */
  #wild(suits: (pixel: MapPixel) => boolean, yaw = 0.6): Spot | null {
    const { x, y } = this.#city().mapPixel;
    for (let ring = 2; ring < 400; ring++) {
      for (let step = -ring; step <= ring; step++) {
        for (const pixel of [
          { x: x + step, y: y - ring },
          { x: x + step, y: y + ring },
          { x: x - ring, y: y + step },
          { x: x + ring, y: y + step },
        ]) {
          if (!this.data.maps.locationAt(pixel.x, pixel.y) && suits(pixel)) return { ...AT_NOON, pixel, yaw };
        }
      }
    }
    return null;
  }

  /** Whether the land around is of this climate too, and not too steep to stand on. */
  #isDeepIn(climate: number, { x, y }: MapPixel): boolean {
    const { heights, maps } = this.data;
    const around = [-1, 0, 1].flatMap((south) => [-1, 0, 1].map((east) => [x + east, y + south] as const));
    const levels = around.map((at) => heights.getHeightMapValue(...at));
    const isLevel = climate === CLIMATE.Mountains || Math.max(...levels) - Math.min(...levels) < MAX_RISE;
    return (
      isLevel &&
      Math.min(...levels) > SHORE_BYTE &&
      around.every((at) => maps.getClimateIndex(...at) === climate)
    );
  }

  /** At the nearest blue hole, under water on the reef. */
  #blueHole(): Spot | null {
    const isSea = ({ x, y }: MapPixel) =>
      [-3, 0, 3].every((east) =>
        [-3, 0, 3].every((south) => this.data.heights.getHeightMapValue(x + east, y + south) < SHORE_BYTE),
      );
    const hasHole = (pixel: MapPixel) => (reefOn(pixel.x, pixel.y)?.rank ?? 1) < 0.5;
    const spot = this.#wild((pixel) => hasHole(pixel) && isSea(pixel), 0);
    const reef = spot && reefOn(spot.pixel.x, spot.pixel.y);
    const half = MAP_PIXEL_METRES / 2;
    return reef && { ...spot, east: reef.x - half, north: reef.z - half - 24 };
  }

  #site(prefix: string): Spot | null {
    const sites = new WildSites(this.data.heights, landMapOf(this.data.maps));
    const here = ({ x, y }: MapPixel) => {
      const site = sites.siteOn(x, y);
      return site?.layoutName.startsWith(prefix) ? site : null;
    };
    const spot = this.#wild((pixel) => here(pixel) !== null, 0);
    const site = spot && here(spot.pixel);
    if (!site) return null;
    const { width } = wildernessLayout(site.layoutName);
    const half = MAP_PIXEL_METRES / 2;
    return { ...spot, east: site.x + (width * TILE_METRES) / 2 - half, north: site.z - half - 12 };
  }

  #under(type: DungeonType): Spot | null {
    for (const region of this.data.maps.regions) {
      const index = region.mapTable.findIndex(({ dungeonType }) => dungeonType === type);
      if (index < 0) continue;
      return {
        ...AT_NOON,
        pixel: this.data.maps.getLocation(region.index, index)!.mapPixel,
        inside: 'dungeon',
      };
    }
    return null;
  }
}
