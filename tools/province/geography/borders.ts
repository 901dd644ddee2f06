/** Assigns a region and a climate to every map pixel. */

import { NO_REGION } from '../../../src/assets/classic/mapsFile';
import { CLIMATE } from '../../../src/core/codes/places';
import { WORLD_HEIGHT, WORLD_WIDTH } from '../../../src/core/units';
import { fractal, noise } from './noise';
import { CELL, REALM_ROWS, type Realm, realmAt } from './realm';
import type { Relief } from './relief';

/** Height in metres above which every climate becomes mountains. */
const TREE_LINE = 520;

export interface Borders {
  readonly climates: Uint8Array;
  readonly regions: Uint8Array;
}

export function drawBorders(relief: Relief): Borders {
  const climates = new Uint8Array(relief.length).fill(CLIMATE.Sea);
  const regions = new Uint8Array(relief.length).fill(NO_REGION);
  for (let y = 0; y < WORLD_HEIGHT; y++) {
    for (let x = 0; x < WORLD_WIDTH; x++) {
      const pixel = y * WORLD_WIDTH + x;
      const corners = cornerHeights(relief, x, y);
      if (Math.max(...corners) <= 0) continue;
      regions[pixel] = nearestRealm(x, y, 41)?.index ?? NO_REGION;
      // Climates have softer borders than regions: another distortion that also crosses the border.
      const land = nearestRealm(x + 5 * noise(x / 2, y / 2, 43), y + 5 * noise(x / 2, y / 2, 44), 45);
      const high = Math.max(...corners) > TREE_LINE + 60 * noise(x / 3, y / 3, 46);
      climates[pixel] = high ? CLIMATE.Mountains : (land?.climate ?? CLIMATE.Woodlands);
    }
  }
  return { climates, regions };
}

/** Heights at the four corners of a map pixel, in metres. `relief` stores the south-eastern corner of each pixel. */
export function cornerHeights(relief: Relief, x: number, y: number): readonly number[] {
  const west = Math.max(0, x - 1);
  const north = Math.max(0, y - 1);
  return [
    y * WORLD_WIDTH + x,
    y * WORLD_WIDTH + west,
    north * WORLD_WIDTH + x,
    north * WORLD_WIDTH + west,
  ].map((pixel) => relief[pixel] ?? 0);
}

interface Seat {
  readonly realm: Realm;
  readonly x: number;
  readonly y: number;
}

/** Centre of every land cell, shifted slightly, so that borders are not straight. */
const SEATS: readonly (readonly (Seat | null)[])[] = REALM_ROWS.map((keys, row) =>
  Array.from(keys, (_, column) => {
    const realm = realmAt(column, row);
    return (
      realm && {
        realm,
        x: (column + 0.5 + 0.35 * noise(column * 1.7, row * 1.7, 47)) * CELL,
        y: (row + 0.5 + 0.35 * noise(column * 1.7, row * 1.7, 48)) * CELL,
      }
    );
  }),
);
/** Search radius in cells for the nearest centre. Islands are far from theirs. */
const REACH = 3;

function nearestRealm(x: number, y: number, seed: number): Realm | null {
  const bentX = x + 11 * fractal(x / 24, y / 24, seed, 4);
  const bentY = y + 11 * fractal(x / 24, y / 24, seed + 1, 4);
  const column = Math.floor(bentX / CELL);
  const row = Math.floor(bentY / CELL);
  let nearest: Realm | null = null;
  let shortest = Number.POSITIVE_INFINITY;
  for (let j = Math.max(0, row - REACH); j <= row + REACH; j++) {
    const seats = SEATS[j];
    if (!seats) break;
    for (let i = Math.max(0, column - REACH); i <= column + REACH; i++) {
      const seat = seats[i];
      if (!seat) continue;
      const distance = (bentX - seat.x) ** 2 + (bentY - seat.y) ** 2;
      if (distance >= shortest) continue;
      shortest = distance;
      nearest = seat.realm;
    }
  }
  return nearest;
}
