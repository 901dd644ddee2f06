/** What a mapmaker has to know of the land: how far each spot is from the shore, how it is lit, and its colour. */

import { CLIMATE, type Climate } from '../../core/codes/places';
import { WORLD_HEIGHT, WORLD_WIDTH } from '../../core/units';

const PIXELS = WORLD_WIDTH * WORLD_HEIGHT;

export interface LandPlanes {
  /** A byte for each map pixel, row by row from the north. */
  readonly heights: Uint8Array;
  readonly climates: Uint8Array;
  readonly regions: Uint8Array;
  readonly roads: Uint8Array;
  readonly tracks: Uint8Array;
}

export interface Atlas extends LandPlanes {
  /** Map pixels to the nearest shore: above 0 on land, below 0 at sea. */
  readonly shore: Float32Array;
  /** Light on the slopes, from the north-west; 0 is level ground. */
  readonly light: Float32Array;
  /** Red, green and blue of the land's wash; the sea has that of the nearest land. */
  readonly wash: Uint8Array;
  readonly regionNames: readonly RegionName[];
}

export interface RegionName {
  readonly name: string;
  /** The middle of its land, in map pixels. */
  readonly x: number;
  readonly y: number;
  /** How wide its land is. */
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
const FAR = 99;

export const isSea = ({ climates }: Pick<LandPlanes, 'climates'>, place: number): boolean =>
  (climates[place] as Climate) === CLIMATE.Sea;

/** Steps to the neighbours that were looked at before, and their lengths. */
const BEFORE = [
  [-1, 0, 1],
  [0, -1, 1],
  [-1, -1, Math.SQRT2],
  [1, -1, Math.SQRT2],
] as const;

export function drawAtlas(planes: LandPlanes, names: readonly string[]): Atlas {
  const far = new Float32Array(PIXELS);
  const wash = new Uint8Array(PIXELS * 3);
  const light = new Float32Array(PIXELS);
  const { heights, climates } = planes;
  const sea = (x: number, y: number) =>
    x < 0 || y < 0 || x >= WORLD_WIDTH || y >= WORLD_HEIGHT || isSea(planes, y * WORLD_WIDTH + x);
  for (let y = 0, place = 0; y < WORLD_HEIGHT; y++) {
    for (let x = 0; x < WORLD_WIDTH; x++, place++) {
      const own = sea(x, y);
      const atShore = [-1, 1].some((step) => sea(x + step, y) !== own || sea(x, y + step) !== own);
      far[place] = atShore ? 0.5 : FAR;
      const colour = WASHES[climates[place]!] ?? BARE;
      wash.set(colour, place * 3);
      const behind = Math.max(0, place - WORLD_WIDTH - 1);
      const ahead = Math.min(PIXELS - 1, place + WORLD_WIDTH + 1);
      light[place] = own ? 0 : heights[ahead]! - heights[behind]!;
    }
  }
  // Twice over the map, there and back: each spot learns from those before it how far the shore is, and its colour.
  for (const back of [false, true]) {
    for (let count = 0; count < PIXELS; count++) {
      const place = back ? PIXELS - 1 - count : count;
      const x = place % WORLD_WIDTH;
      for (const [dx, dy, length] of BEFORE) {
        const nx = x + (back ? -dx : dx);
        const from = place + (back ? -dx - dy * WORLD_WIDTH : dx + dy * WORLD_WIDTH);
        if (nx < 0 || nx >= WORLD_WIDTH || from < 0 || from >= PIXELS) continue;
        if (far[from]! + length >= far[place]!) {
          if (isSea(planes, place) && !isSea(planes, from))
            wash.copyWithin(place * 3, from * 3, from * 3 + 3);
          continue;
        }
        far[place] = far[from]! + length;
        if (isSea(planes, place)) wash.copyWithin(place * 3, from * 3, from * 3 + 3);
      }
    }
  }
  for (let place = 0; place < PIXELS; place++) if (isSea(planes, place)) far[place] = -far[place]!;
  return { ...planes, shore: far, light, wash, regionNames: nameRegions(planes, names) };
}

function nameRegions(planes: LandPlanes, names: readonly string[]): readonly RegionName[] {
  const sums = names.map((name) => ({ name, count: 0, x: 0, y: 0, west: WORLD_WIDTH, east: 0 }));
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
  return sums.flatMap(({ name, count, x, y, west, east }) =>
    count > 0 && name ? [{ name, x: x / count, y: y / count, width: east - west }] : [],
  );
}
