/** Adds large rocks of layouts to the ground's heights, and levels the ground under other layouts. */

import { GROUND } from '../../core/codes/ground';
import { tileIndex } from '../../core/groundGrid';
import { clamp, smoothstep } from '../../core/maths/scalar';
import { MAP_PIXEL_METRES, TILE_METRES, TILES_PER_PIXEL, type Vec3, WORLD_HEIGHT } from '../../core/units';
import { RING_SIDE } from '../ground/heights';
import { noiseAt } from '../ground/noise';
import { isRockOrMountainLayout, wildernessLayout } from './catalogue';
import { ceilingOf, isBoulder, isPressed, type RockEgg, reachOf, rockEgg } from './rocks';
import type { WildSite } from './sites';

/** The highest rock of a field rises at least to this fraction of its maximum height. */
const MIN_RISE = 0.55;
/** Maximum height of a rock for each metre of its radius. Steeper sides would need more vertices than the ground has. */
const MAX_STEEPNESS = 2;
/** Width of the smooth transition between two rocks, in metres. */
const SCREE_M = 5;
/** Height of crags as a fraction of a rock's height. Above `below` metres it has wider ridges instead. */
const CRAGS = { share: 0.3, below: 150 } as const;
const RIDGES = { share: 0.45, cell: 210 } as const;

export interface PressedRock extends RockEgg {
  /** World position of its middle in metres. */
  readonly worldX: number;
  readonly worldZ: number;
  /** Reduces the height of rocks that would be too high. */
  readonly share: number;
}

const rocks = new Map<string, readonly PressedRock[]>();

/** The large rocks of a site with their world positions. */
export function pressedRocks(site: WildSite): readonly PressedRock[] {
  const { layoutName, px, py, x, z } = site;
  const ceiling = ceilingOf(layoutName);
  if (ceiling === 0) return [];
  const key = `${px},${py}`;
  let known = rocks.get(key);
  if (known) return known;
  const eggs = wildernessLayout(layoutName)
    .objects.map(rockEgg)
    .filter((egg): egg is RockEgg => egg !== null && isPressed(layoutName, egg));
  const highest = Math.max(...eggs.map(({ y, tall }) => y + tall));
  // Raises a field of rocks that is too deep in the ground.
  const lift = isRockOrMountainLayout(layoutName) ? Math.max(0, ceiling * MIN_RISE - highest) : 0;
  known = eggs
    .filter(({ y, tall }) => y + tall + lift > 0)
    .map((egg) => {
      const top = egg.y + egg.tall + lift;
      const height = ceiling * (1 - Math.exp(-top / ceiling));
      const wider = Math.max(1, height / (Math.min(egg.wide, egg.deep) * MAX_STEEPNESS));
      return {
        ...widened(egg, wider),
        y: egg.y + lift,
        worldX: px * MAP_PIXEL_METRES + x + egg.x,
        worldZ: (WORLD_HEIGHT - 1 - py) * MAP_PIXEL_METRES + z + egg.z,
        share: height / top,
      };
    });
  rocks.set(key, known);
  return known;
}

function widened(egg: RockEgg, factor: number): RockEgg {
  const { east, north, xx, xz, zz, wide, deep } = egg;
  const area = factor * factor;
  return {
    ...egg,
    east: east / factor,
    north: north / factor,
    xx: xx / area,
    xz: xz / area,
    zz: zz / area,
    wide: wide * factor,
    deep: deep * factor,
  };
}

/** Height of a rock above the land at a world position; 0 where it is not. */
export function rockHeight(rock: PressedRock, worldX: number, worldZ: number): number {
  const dx = worldX - rock.worldX;
  const dz = worldZ - rock.worldZ;
  const reach = reachOf(rock, dx, dz);
  if (reach >= 1) return 0;
  const edge = rock.y + rock.east * dx + rock.north * dz;
  // A shape between an ellipsoid and a cone, for a rounded top and sides that slope down to the land.
  const rise = Math.min(edge, 0) + (Math.max(edge, 0) + rock.high) * (1 - reach ** 0.65);
  if (rise <= 0) return 0;
  const height = rise * rock.share;
  const crags = noiseAt(worldX / 46, worldZ / 46, 721) + 0.5 * noiseAt(worldX / 17, worldZ / 17, 722) - 0.75;
  const ridges = 0.5 - Math.abs(2 * noiseAt(worldX / RIDGES.cell, worldZ / RIDGES.cell, 724) - 1);
  const low = Math.min(height, CRAGS.below);
  return height + CRAGS.share * crags * low + RIDGES.share * ridges * (height - low);
}

/** Height of the rocks at each point of a map pixel with its border. */
const risen = new Float32Array(RING_SIDE * RING_SIDE);

/** `ringed` are the heights of a map pixel with their border; `rocky` is set where a rock comes out of the ground. */
export function pressRocks(
  ringed: Float32Array,
  rocky: Uint8Array,
  px: number,
  py: number,
  sites: readonly WildSite[],
): void {
  rocky.fill(0);
  risen.fill(0);
  const west = px * MAP_PIXEL_METRES - TILE_METRES;
  const south = (WORLD_HEIGHT - 1 - py) * MAP_PIXEL_METRES - TILE_METRES;
  const first = (metres: number) => Math.max(0, Math.ceil(metres / TILE_METRES));
  const last = (metres: number) => Math.min(RING_SIDE - 1, Math.floor(metres / TILE_METRES));
  for (const site of sites) {
    for (const rock of pressedRocks(site)) {
      const x = rock.worldX - west;
      const z = rock.worldZ - south;
      for (let column = first(x - rock.wide); column <= last(x + rock.wide); column++) {
        for (let row = first(z - rock.deep); row <= last(z + rock.deep); row++) {
          const index = column * RING_SIDE + row;
          const height = rockHeight(rock, west + column * TILE_METRES, south + row * TILE_METRES);
          if (height > 0) rocky[index] = 1;
          risen[index] = joined(risen[index]!, height);
        }
      }
    }
  }
  for (let index = 0; index < risen.length; index++) ringed[index]! += risen[index]!;
}

/** The higher of two rocks, with a smooth transition. */
function joined(a: number, b: number): number {
  const apart = Math.abs(a - b);
  const scree = Math.min(SCREE_M, a, b);
  if (apart >= scree) return Math.max(a, b);
  return Math.max(a, b) + ((scree - apart) * (scree - apart)) / (4 * scree);
}

/** Tiles over which levelled ground returns to the natural height. */
const SLOPE_TILES = 7;
const MIN_LEVEL_M = 1.2;

/** Levels a rectangle of tiles. Returns its height above the sea. */
function levelTiles(
  ringed: Float32Array,
  west: number,
  south: number,
  east: number,
  north: number,
  wanted: number | null,
): number {
  let sum = 0;
  let count = 0;
  for (let column = west; column <= east; column++) {
    for (let row = south; row <= north; row++) {
      sum += ringed[(column + 1) * RING_SIDE + row + 1]!;
      count++;
    }
  }
  const level = wanted ?? Math.max(MIN_LEVEL_M, sum / count);
  const limit = (at: number) => clamp(at, 1, TILES_PER_PIXEL - 1);
  for (let column = limit(west - SLOPE_TILES); column <= limit(east + SLOPE_TILES); column++) {
    const aside = Math.max(west - column, column - east, 0);
    for (let row = limit(south - SLOPE_TILES); row <= limit(north + SLOPE_TILES); row++) {
      const away = Math.hypot(aside, Math.max(south - row, row - north, 0));
      const index = (column + 1) * RING_SIDE + row + 1;
      ringed[index]! += (level - ringed[index]!) * smoothstep(SLOPE_TILES, 0.5, away);
    }
  }
  return level;
}

interface Extent {
  readonly west: number;
  readonly east: number;
  readonly south: number;
  readonly north: number;
}

/**
 * Areas of docks in metres: raised ground for the quay, and deep water for ships beside the jetty, which points north.
 */
const QUAY = { west: -39, east: 82, south: -53, north: -6, high: 3.7 } as const;
const BASIN = { west: -26, east: 30, south: -3, north: 118, deep: -6 } as const;
/** The beach below the jetty's first planks. */
const BELOW_JETTY = { west: -5, east: 18, south: -6, north: 13 } as const;

/** Metres from a layout's corner to the point from which QUAY and BASIN are measured. */
const docksIn = (layoutName: string): readonly [x: number, z: number] =>
  layoutName.includes('_Betony_') ? [-159.5, -13.99] : [0, 0];

/** A layout with its position. */
export interface StandingSite {
  readonly layoutName: string;
  /** The layout's corner: metres from the map pixel's corner, and height above the sea. */
  readonly position: Vec3;
  /** Each object is placed on the ground at its own position, instead of at the layout's height. */
  readonly drapes: boolean;
}

/** Levels the ground for the site on its own map pixel. */
export function levelSite(ringed: Float32Array, { layoutName, x, z }: WildSite): StandingSite | null {
  if (layoutName.includes('_Docks_')) return levelDocks(ringed, layoutName, x);
  if (isRockOrMountainLayout(layoutName)) return { layoutName, position: [x, 0, z], drapes: true };
  const { width, height } = wildernessLayout(layoutName);
  const west = Math.round(x / TILE_METRES);
  const south = Math.round(z / TILE_METRES);
  const level = levelTiles(ringed, west, south, west + width, south + height, null);
  return { layoutName, position: [x, level, z], drapes: false };
}

function levelDocks(ringed: Float32Array, layoutName: string, x: number): StandingSite | null {
  const column = Math.round(x / TILE_METRES);
  let shore = TILES_PER_PIXEL;
  while (shore > 0 && ringed[(column + 1) * RING_SIDE + shore + 1]! < 0) shore--;
  const tiles = (metres: number) => Math.round(metres / TILE_METRES);
  // There must be room for the quay behind the shore; the jetty may reach over the next map pixel's water.
  if (shore + tiles(QUAY.south) < SLOPE_TILES || shore > TILES_PER_PIXEL - SLOPE_TILES) return null;
  const end = Math.min(shore + tiles(BASIN.north), TILES_PER_PIXEL - 1);
  for (let at = column + tiles(BASIN.west); at <= column + tiles(BASIN.east); at++) {
    for (let row = shore + tiles(BASIN.south); row <= end; row++) {
      const index = (at + 1) * RING_SIDE + row + 1;
      ringed[index] = Math.min(ringed[index]!, BASIN.deep);
    }
  }
  const { west, east, south, north, high } = QUAY;
  levelTiles(
    ringed,
    column + tiles(west),
    shore + tiles(south),
    column + tiles(east),
    shore + tiles(north),
    high,
  );
  const [aside, ahead] = docksIn(layoutName);
  const position: Vec3 = [column * TILE_METRES - aside, 0, shore * TILE_METRES - ahead];
  return { layoutName, position, drapes: false };
}

/** Ground that a layout takes up, in metres from its corner. */
export function groundIn(layoutName: string): Extent {
  if (layoutName.includes('_Docks_')) {
    const [x, z] = docksIn(layoutName);
    return { west: x + QUAY.west, east: x + QUAY.east, south: z + QUAY.south, north: z + QUAY.north };
  }
  const { width, height } = wildernessLayout(layoutName);
  return { west: 0, east: width * TILE_METRES, south: 0, north: height * TILE_METRES };
}

/** Area of a site in metres from the map pixel's corner; null for rocks, as plants grow between them. */
function groundOf({ layoutName, position }: StandingSite): Extent | null {
  if (isRockOrMountainLayout(layoutName)) return null;
  const { west, east, south, north } = groundIn(layoutName);
  const [x, , z] = position;
  return { west: x + west, east: x + east, south: z + south, north: z + north };
}

/** Bandit camps have bare ground with an uneven edge. Docks have it too, or grass would grow through their planks. */
export function treadSite(tiles: Uint8Array, site: StandingSite): void {
  const tread = (column: number, row: number) => {
    const index = tileIndex(column, row);
    if (tiles[index] !== GROUND.Water) tiles[index] = GROUND.Track;
  };
  if (site.layoutName.includes('_Docks_')) {
    const [aside, ahead] = docksIn(site.layoutName);
    const [x, z] = [site.position[0] + aside, site.position[2] + ahead];
    for (const { west, east, south, north } of [QUAY, BELOW_JETTY]) {
      for (let column = Math.floor((x + west) / TILE_METRES); column < (x + east) / TILE_METRES; column++) {
        for (let row = Math.floor((z + south) / TILE_METRES); row < (z + north) / TILE_METRES; row++)
          tread(column, row);
      }
    }
    return;
  }
  const ground = site.layoutName.includes('_Bandit') ? groundOf(site) : null;
  if (!ground) return;
  const { west, east, south, north } = ground;
  const [x, z] = [(west + east) / 2 / TILE_METRES, (south + north) / 2 / TILE_METRES];
  const [width, depth] = [(east - west) / TILE_METRES, (north - south) / TILE_METRES];
  for (let column = Math.floor(x - width); column <= x + width; column++) {
    for (let row = Math.floor(z - depth); row <= z + depth; row++) {
      const away = Math.hypot((column + 0.5 - x) / width, (row + 0.5 - z) / depth) * 2;
      if (away < 0.65 + 0.6 * noiseAt(column / 2.3, row / 2.3, 723)) tread(column, row);
    }
  }
}

/** Metres around a site without trees and bushes. */
const CLEARING_M = 10;

/** Whether a plant at a point is outside the site and its clearing. */
export function leavesRoom(site: StandingSite | null): (x: number, z: number) => boolean {
  const ground = site && groundOf(site);
  if (!ground) return () => true;
  const { west, east, south, north } = ground;
  return (x, z) =>
    x < west - CLEARING_M || x > east + CLEARING_M || z < south - CLEARING_M || z > north + CLEARING_M;
}

/** Whether a plant at a point is outside the site's boulders, which are drawn as models. */
export function besideBoulders(site: StandingSite | null): (x: number, z: number) => boolean {
  if (!site) return () => true;
  const { layoutName, position } = site;
  const boulders = wildernessLayout(layoutName)
    .objects.map(rockEgg)
    .filter((egg): egg is RockEgg => egg !== null && isBoulder(layoutName, egg));
  return (x, z) =>
    boulders.every((egg) => reachOf(egg, x - position[0] - egg.x, z - position[2] - egg.z) >= 1);
}
