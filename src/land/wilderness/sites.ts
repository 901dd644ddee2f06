/** Chooses the wilderness layout of each map pixel. The choice depends on the position only. */

import type { MapPlanes, MapsFile } from '../../assets/classic/mapsFile';
import { CLIMATE, isTown, LOCATION } from '../../core/codes/places';
import { mix } from '../../core/maths/scalar';
import { MAP_PIXEL_METRES, TILE_METRES, TILES_PER_PIXEL, WORLD_HEIGHT, WORLD_WIDTH } from '../../core/units';
import { baseElevation, SHORE_BYTE } from '../ground/elevation';
import type { HeightSource } from '../ground/heightSource';
import { hillyHeight } from '../ground/heights';
import { hashPoint } from '../ground/noise';
import type { Stroke } from '../roads/layRoads';
import type { RoadMasks } from '../roads/roadMasks';
import { isRockOrMountainLayout, WILDERNESS_LAYOUT_NAMES, wildernessLayout } from './catalogue';
import { ceilingOf } from './rocks';

export interface WildSite {
  readonly layoutName: string;
  readonly px: number;
  readonly py: number;
  /** The layout's corner, in metres from the map pixel's corner. */
  readonly x: number;
  readonly z: number;
}

/** Values of `places`: any place, or one where people live. */
const PLACE = 1;
const HOME = 2;

/** Planes of the map, with a value for every map pixel that has a place. */
export type LandMap = MapPlanes & {
  readonly places: Uint8Array;
  /** The map pixel beside the ruin that players know from the start: it always has a bandit camp. */
  readonly ambush: number;
};

export function landMapOf({ planes, regions }: Pick<MapsFile, 'planes' | 'regions'>): LandMap {
  const places = new Uint8Array(WORLD_WIDTH * WORLD_HEIGHT);
  let ambush = -1;
  for (const { mapTable } of regions) {
    for (const { mapId, discovered, dungeonType, locationType } of mapTable) {
      const isHome = isTown(locationType) || locationType === LOCATION.Farm;
      places[mapId] = isHome ? HOME : PLACE;
      if (discovered && dungeonType !== null && locationType === LOCATION.Ruin) ambush = mapId + 1;
    }
  }
  return { ...planes, places, ambush };
}

/** Chance of each kind on open land, and maximum difference in height of the map pixel's corners in metres. */
const KINDS = [
  { prefix: 'WOX_BanditCamp_', chance: 0.1, steep: 90 },
  { prefix: 'WOX_Ruins_', chance: 0.09, steep: 80 },
  { prefix: 'WOX_Nature_', chance: 0.045, steep: 110 },
  { prefix: 'WOX_Shrine_', chance: 0.025, steep: 110 },
  { prefix: 'WOX_BanditFort_', chance: 0.02, steep: 45 },
  { prefix: 'WOX_Rocks_Cave_', chance: 0.03, steep: 90 },
  { prefix: 'WOX_Rocks_Small_', chance: 0.08, steep: 400 },
  { prefix: 'WOX_Rocks_Medium_', chance: 0.08, steep: 400 },
  { prefix: 'WOX_Rocks_Large_', chance: 0.05, steep: 400 },
] as const;
const MOUNTAINS = 'WOX_Mountain_';
const DOCKS = { everywhere: 'WOX_Poor_Docks_North_00', betony: 'WOX_Betony_Docks_North_00' } as const;
const BETONY = 19;
const AMBUSH = 'WOX_BanditCamp_02';
/** Fraction of the shores open to the north that have docks. */
const DOCKS_CHANCE = 0.08;
/** Least height in metres of the land in the middle of a site: there may be a lake between high corners. */
const MIN_MIDDLE_M = 2;

/**
 * At most one mountain in a square of MOUNTAIN_CELL map pixels, and no road or place within MOUNTAIN_PEACE map pixels.
 */
const MOUNTAIN_CELL = 14;
const MOUNTAIN_PEACE = 3;
/** Distance in map pixels over which parts of a large rock field, and of a mountain, can reach. */
const FIELD_REACH = 1;
const MOUNTAIN_REACH = 3;
/** Map pixels around a mountain's own into which its slopes reach. Farther away there are only low rocks. */
const MOUNTAIN_RISE = 2;

/** The four areas between the roads of a map pixel, and the road that would cross each. */
const FIELDS_BETWEEN = [
  { east: 0.73, north: 0.73, way: 16 },
  { east: 0.73, north: 0.27, way: 64 },
  { east: 0.27, north: 0.27, way: 1 },
  { east: 0.27, north: 0.73, way: 4 },
] as const;

/** Metres between a site and a river: levelled ground would raise its bed. */
const RIVERSIDE_M = 24;

/** The corner of a layout whose middle is at a fraction of its map pixel. */
function cornerAt({ layoutName }: Pick<WildSite, 'layoutName'>, east: number, north: number) {
  const { width, height } = wildernessLayout(layoutName);
  const metres = (share: number, tiles: number) =>
    (Math.round(share * TILES_PER_PIXEL) - Math.floor(tiles / 2)) * TILE_METRES;
  return { x: metres(east, width), z: metres(north, height) };
}

/** Moves a site away from the rivers of its map pixel, but not onto a road. Large rocks and docks stay. */
export function besideRivers(site: WildSite, rivers: readonly Stroke[], roads: RoadMasks | null): WildSite {
  const { layoutName } = site;
  const ways = roads ? roads.roads | roads.paths : 0;
  const { width, height } = wildernessLayout(layoutName);
  const isCrossed = ({ x, z }: Pick<WildSite, 'x' | 'z'>) =>
    rivers.some(({ points, radius }) => {
      const room = radius * TILE_METRES + RIVERSIDE_M;
      for (let at = 0; at < points.length; at += 2) {
        const [east, north] = [points[at]! * TILE_METRES - x, points[at + 1]! * TILE_METRES - z];
        const isInside = Math.min(east, north) > -room && east < width * TILE_METRES + room;
        if (isInside && north < height * TILE_METRES + room) return true;
      }
      return false;
    });
  if (ceilingOf(layoutName) > 0 || layoutName.includes('_Docks_') || !isCrossed(site)) return site;
  const free = FIELDS_BETWEEN.filter(({ way }) => !(ways & way))
    .map(({ east, north }) => cornerAt(site, east, north))
    .find((corner) => !isCrossed(corner));
  return { ...site, ...free };
}

const named = (prefix: string) => WILDERNESS_LAYOUT_NAMES.filter((name) => name.startsWith(prefix));

function draw(names: readonly string[], dice: number): string {
  return names[Math.min(names.length - 1, Math.floor(dice * names.length))]!;
}

export class WildSites {
  readonly #known = new Map<number, WildSite | null>();
  readonly #mountains = new Map<number, WildSite | null>();
  readonly #kinds = KINDS.map((kind) => ({ ...kind, names: named(kind.prefix) }));
  readonly #peaks = named(MOUNTAINS);

  constructor(
    private readonly heights: Pick<HeightSource, 'getHeightMapValue'>,
    private readonly map: LandMap,
  ) {}

  /** The site of a map pixel, or null. Mountains are separate: see `mountainsNear`. */
  siteOn(px: number, py: number): WildSite | null {
    if (px < 2 || py < 2 || px > WORLD_WIDTH - 3 || py > WORLD_HEIGHT - 3) return null;
    const pixel = py * WORLD_WIDTH + px;
    let site = this.#known.get(pixel);
    if (site === undefined) {
      site = this.#choose(px, py);
      this.#known.set(pixel, site);
    }
    return site;
  }

  /** Whether people live on this or an adjacent map pixel, and have fields. */
  isSettled(px: number, py: number): boolean {
    for (let y = py - 1; y <= py + 1; y++) {
      for (let x = px - 1; x <= px + 1; x++) {
        if (this.map.places[y * WORLD_WIDTH + x] === HOME) return true;
      }
    }
    return false;
  }

  /** All sites that may reach into a map pixel, including its own. */
  near(px: number, py: number): WildSite[] {
    const sites: WildSite[] = [];
    for (let dy = -FIELD_REACH; dy <= FIELD_REACH; dy++) {
      for (let dx = -FIELD_REACH; dx <= FIELD_REACH; dx++) {
        const site = this.siteOn(px + dx, py + dy);
        const own = dx === 0 && dy === 0;
        if (site && (own || site.layoutName.startsWith('WOX_Rocks_Large_'))) sites.push(site);
      }
    }
    return sites.concat(this.mountainsNear(px, py, MOUNTAIN_REACH));
  }

  mountainsNear(px: number, py: number, reach: number): WildSite[] {
    const found: WildSite[] = [];
    const first = (at: number) => Math.floor((at - reach) / MOUNTAIN_CELL);
    for (let row = first(py); row <= Math.floor((py + reach) / MOUNTAIN_CELL); row++) {
      for (let column = first(px); column <= Math.floor((px + reach) / MOUNTAIN_CELL); column++) {
        const site = this.#mountainOf(column, row);
        if (site && Math.max(Math.abs(site.px - px), Math.abs(site.py - py)) <= reach) found.push(site);
      }
    }
    return found;
  }

  /** Marks every map pixel on which a mountain rises. */
  mountainLand(): Uint8Array {
    const land = new Uint8Array(WORLD_WIDTH * WORLD_HEIGHT);
    for (const { px, py } of this.mountainsNear(WORLD_WIDTH / 2, WORLD_HEIGHT / 2, WORLD_WIDTH / 2)) {
      for (let y = py - MOUNTAIN_RISE; y <= py + MOUNTAIN_RISE; y++)
        land.fill(1, y * WORLD_WIDTH + px - MOUNTAIN_RISE, y * WORLD_WIDTH + px + MOUNTAIN_RISE + 1);
    }
    return land;
  }

  #mountainOf(column: number, row: number): WildSite | null {
    const key = row * WORLD_WIDTH + column;
    let site = this.#mountains.get(key);
    if (site !== undefined) return site;
    const free = MOUNTAIN_CELL - 2;
    const px = column * MOUNTAIN_CELL + 1 + Math.floor(hashPoint(column, row, 711) * free);
    const py = row * MOUNTAIN_CELL + 1 + Math.floor(hashPoint(column, row, 712) * free);
    site = null;
    if (this.#isPeaceful(px, py, MOUNTAIN_PEACE) && this.#metres(px, py) > 30) {
      const layoutName = draw(this.#peaks, hashPoint(column, row, 713));
      site = { layoutName, px, py, x: MAP_PIXEL_METRES / 2, z: MAP_PIXEL_METRES / 2 };
    }
    this.#mountains.set(key, site);
    return site;
  }

  /** Whether there is no road, place or sea within `reach` map pixels. */
  #isPeaceful(px: number, py: number, reach: number): boolean {
    const { roads, tracks, places, climates } = this.map;
    for (let y = py - reach; y <= py + reach; y++) {
      for (let x = px - reach; x <= px + reach; x++) {
        if (x < 0 || y < 0 || x >= WORLD_WIDTH || y >= WORLD_HEIGHT) return false;
        const at = y * WORLD_WIDTH + x;
        if (roads[at] || tracks[at] || places[at] || climates[at] === CLIMATE.Sea) return false;
      }
    }
    return true;
  }

  #metres(x: number, y: number): number {
    return baseElevation(this.heights.getHeightMapValue(x, y));
  }

  #choose(px: number, py: number): WildSite | null {
    const at = py * WORLD_WIDTH + px;
    const { roads, tracks, places, climates, regions } = this.map;
    if (places[at] || climates[at] === CLIMATE.Sea) return null;
    if (this.mountainsNear(px, py, MOUNTAIN_RISE).length > 0) return null;
    // A pixel's byte is the height of its south-eastern corner.
    const corners = [
      this.#metres(px - 1, py - 1),
      this.#metres(px, py - 1),
      this.#metres(px - 1, py),
      this.#metres(px, py),
    ] as const;
    const dice = hashPoint(px, py, 701);
    const ways = (roads[at] ?? 0) | (tracks[at] ?? 0);
    if (at === this.map.ambush) return this.#stand(AMBUSH, px, py, ways);
    if (Math.min(...corners) < 4) {
      const open = corners[0] < 0 && corners[1] < 0 && corners[2] > 0 && corners[3] > 0;
      const isHarbour = open && ways === 0 && this.heights.getHeightMapValue(px, py - 2) < SHORE_BYTE;
      if (!isHarbour || dice > DOCKS_CHANCE) return null;
      const layoutName = regions[at] === BETONY ? DOCKS.betony : DOCKS.everywhere;
      return { layoutName, px, py, x: MAP_PIXEL_METRES / 2, z: MAP_PIXEL_METRES / 2 };
    }
    const steep = Math.max(...corners) - Math.min(...corners);
    let sum = 0;
    for (const kind of this.#kinds) {
      sum += kind.chance;
      if (dice >= sum) continue;
      if (steep > kind.steep) return null;
      return this.#stand(draw(kind.names, hashPoint(px, py, 702)), px, py, ways);
    }
    return null;
  }

  #stand(layoutName: string, px: number, py: number, ways: number): WildSite | null {
    const isRock = isRockOrMountainLayout(layoutName);
    const isLarge = layoutName.startsWith('WOX_Rocks_Large_') || layoutName.startsWith('WOX_Rocks_Cave_');
    if ((isRock || isLarge) && !this.#isPeaceful(px, py, isLarge ? FIELD_REACH : 0)) return null;
    const fields = FIELDS_BETWEEN.filter(({ way }) => !(ways & way));
    const dice = hashPoint(px, py, 703);
    const field =
      ways === 0
        ? { east: 0.4 + 0.2 * dice, north: 0.4 + 0.2 * hashPoint(px, py, 704) }
        : fields[Math.floor(dice * fields.length)];
    if (!field) return null;
    if (!isRock && !this.#isDry(px, py, field)) return null;
    return { layoutName, px, py, ...cornerAt({ layoutName }, field.east, field.north) };
  }

  #isDry(
    px: number,
    py: number,
    { east, north }: { readonly east: number; readonly north: number },
  ): boolean {
    const edgeAt = (y: number) => mix(this.#metres(px - 1, y), this.#metres(px, y), east);
    const [x, z] = [px + east, WORLD_HEIGHT - 1 - py + north];
    const land = mix(edgeAt(py), edgeAt(py - 1), north);
    return hillyHeight(land, x * TILES_PER_PIXEL, z * TILES_PER_PIXEL) > MIN_MIDDLE_M;
  }
}
