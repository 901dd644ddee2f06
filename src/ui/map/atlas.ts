/** Data for drawing the map: distance from the shore, shading and colour of each map pixel. */

import { CLIMATE, type Climate } from '../../core/codes/places';
import type { Steps } from '../../core/steps';
import { WORLD_HEIGHT, WORLD_WIDTH } from '../../core/units';
import { SHORE_BYTE } from '../../land/ground/elevation';

const PIXELS = WORLD_WIDTH * WORLD_HEIGHT;

export interface LandPlanes {
  /** One byte per map pixel, row by row from the north. */
  readonly heights: Uint8Array;
  readonly climates: Uint8Array;
  readonly regions: Uint8Array;
  readonly roads: Uint8Array;
  readonly tracks: Uint8Array;
  readonly rivers: Uint8Array;
  readonly streams: Uint8Array;
}

export interface Atlas extends LandPlanes {
  /** Distance to the nearest shore in map pixels: positive on land, negative at sea. */
  readonly shore: Float32Array;
  /** Shading of the slopes with light from the north-west; 0 is level ground. */
  readonly light: Int16Array;
  /** Red, green and blue of the land. Sea pixels have the colour of the nearest land. */
  readonly wash: Uint8Array;
  readonly regionNames: readonly RegionName[];
}

export interface RegionName {
  /** The region's number in `regions`. */
  readonly index: number;
  readonly storedName: string;
  /** The centre of its land in map pixels. */
  readonly x: number;
  readonly y: number;
  /** Width of its land in map pixels. */
  readonly width: number;
}

type Colour = readonly [red: number, green: number, blue: number];
const WASHES: Readonly<Partial<Record<number, Colour>>> = {
  [CLIMATE.Desert]: [238, 214, 156],
  [CLIMATE.Badlands]: [226, 188, 140],
  [CLIMATE.Mountains]: [216, 206, 184],
  [CLIMATE.Jungle]: [190, 198, 134],
  [CLIMATE.Marsh]: [196, 200, 158],
  [CLIMATE.Steppe]: [228, 216, 160],
  [CLIMATE.Highlands]: [212, 210, 164],
  [CLIMATE.Woodlands]: [196, 200, 152],
  [CLIMATE.Moor]: [214, 200, 168],
};
const BARE: Colour = [226, 212, 176];
const LAKE: Colour = [138, 176, 186];
const UNKNOWN_DISTANCE = 99;

export const isSea = ({ climates }: Pick<LandPlanes, 'climates'>, place: number): boolean =>
  (climates[place] as Climate) === CLIMATE.Sea;

/**
 * Lakes have the climate of the surrounding land. A pixel is a lake if none of its four corners is much above
 * sea level.
 */
function isLake({ heights }: Pick<LandPlanes, 'heights'>, place: number): boolean {
  const corner = (back: number) => heights[Math.max(0, place - back)]!;
  const sum = corner(0) + corner(1) + corner(WORLD_WIDTH) + corner(WORLD_WIDTH + 1);
  return sum <= SHORE_BYTE * 4 + 2;
}

/** Offsets of the neighbours that were already visited, and their distances. */
const VISITED_NEIGHBOURS = [
  { dx: -1, dy: 0, length: 1 },
  { dx: 0, dy: -1, length: 1 },
  { dx: -1, dy: -1, length: Math.SQRT2 },
  { dx: 1, dy: -1, length: Math.SQRT2 },
] as const;

/** Each step handles one row of the map. */
export function* buildAtlas(planes: LandPlanes, names: readonly string[]): Steps<Atlas> {
  const far = new Float32Array(PIXELS);
  const wash = new Uint8Array(PIXELS * 3);
  const light = new Int16Array(PIXELS);
  const { heights, climates } = planes;
  const sea = (x: number, y: number) =>
    x < 0 || y < 0 || x >= WORLD_WIDTH || y >= WORLD_HEIGHT || isSea(planes, y * WORLD_WIDTH + x);
  for (let y = 0, place = 0; y < WORLD_HEIGHT; y++) {
    for (let x = 0; x < WORLD_WIDTH; x++, place++) {
      const own = sea(x, y);
      const besides = sea(x - 1, y) !== own || sea(x + 1, y) !== own;
      const atShore = besides || sea(x, y - 1) !== own || sea(x, y + 1) !== own;
      far[place] = atShore ? 0.5 : UNKNOWN_DISTANCE;
      const colour = !own && isLake(planes, place) ? LAKE : (WASHES[climates[place]!] ?? BARE);
      wash.set(colour, place * 3);
      const behind = Math.max(0, place - WORLD_WIDTH - 1);
      const ahead = Math.min(PIXELS - 1, place + WORLD_WIDTH + 1);
      light[place] = own ? 0 : heights[ahead]! - heights[behind]!;
    }
    yield;
  }
  // Two passes, forwards and backwards: each pixel takes distance and colour from the neighbours already
  // visited.
  for (const back of [false, true]) {
    for (let count = 0; count < PIXELS; count++) {
      const place = back ? PIXELS - 1 - count : count;
      const x = place % WORLD_WIDTH;
      if (x === 0) yield;
      updateFromNeighbours(planes, far, wash, place, back);
    }
  }
  for (let place = 0; place < PIXELS; place++) if (isSea(planes, place)) far[place] = -far[place]!;
  return { ...planes, shore: far, light, wash, regionNames: nameRegions(planes, names) };
}

/** Called a million times. A separate function that allocates nothing. */
function updateFromNeighbours(
  planes: LandPlanes,
  far: Float32Array,
  wash: Uint8Array,
  place: number,
  back: boolean,
): void {
  const x = place % WORLD_WIDTH;
  const atSea = isSea(planes, place);
  for (const { dx, dy, length } of VISITED_NEIGHBOURS) {
    const nx = x + (back ? -dx : dx);
    const from = place + (back ? -dx - dy * WORLD_WIDTH : dx + dy * WORLD_WIDTH);
    if (nx < 0 || nx >= WORLD_WIDTH || from < 0 || from >= PIXELS) continue;
    const isNearer = far[from]! + length < far[place]!;
    if (isNearer) far[place] = far[from]! + length;
    if (atSea && (isNearer || !isSea(planes, from))) wash.copyWithin(place * 3, from * 3, from * 3 + 3);
  }
}

function nameRegions(planes: LandPlanes, names: readonly string[]): readonly RegionName[] {
  const sums = names.map((storedName, index) => ({
    storedName,
    index,
    count: 0,
    x: 0,
    y: 0,
    west: WORLD_WIDTH,
    east: 0,
  }));
  for (let place = 0; place < PIXELS; place++) {
    const sum = isSea(planes, place) ? undefined : sums[planes.regions[place]!];
    if (!sum) continue;
    const x = place % WORLD_WIDTH;
    sum.count++;
    sum.x += x;
    sum.y += Math.floor(place / WORLD_WIDTH);
    sum.west = Math.min(sum.west, x);
    sum.east = Math.max(sum.east, x);
  }
  return sums.flatMap(({ storedName, index, count, x, y, west, east }) =>
    count > 0 && storedName ? [{ storedName, index, x: x / count, y: y / count, width: east - west }] : [],
  );
}
