/** Heights of a map pixel in metres, with a border of one sample, which the slopes at its edge need. */

import { lengthOf, smoothstep } from '../../core/maths/scalar';
import { HEIGHTS_PER_PIXEL, TILES_PER_PIXEL, WORLD_HEIGHT } from '../../core/units';
import { elevationOf } from './elevation';
import { cubic, type HeightReader } from './heightSampler';
import { fillNoise, noiseAt } from './noise';

export const RING_SIDE = HEIGHTS_PER_PIXEL + 2;
const RING_COUNT = RING_SIDE * RING_SIDE;
/** Fine bytes along one side of a map pixel. */
const FINE = 3;

/** The widest hills, which distant terrain has, too. */
export const WIDE_SWELL = { cell: 64, salt: 11, low: 22, high: 60 } as const;
/** Hills and ridges too small for the height file. `cell` is their size in tiles. */
const SWELLS = [
  WIDE_SWELL,
  { cell: 27, salt: 12, low: 8, high: 32 },
  { cell: 11, salt: 13, low: 1.6, high: 9 },
  { cell: 4, salt: 14, low: 0.25, high: 2.4 },
] as const;

/** Smooth hills in lowlands; in mountains the same noise becomes sharp ridges. */
export function swellAt(
  { low, high }: { readonly low: number; readonly high: number },
  noise: number,
  rolling: number,
  rugged: number,
): number {
  const wave = noise * 2 - 1;
  return wave * low * rolling * (1 - rugged) + (0.55 - Math.abs(wave) * 1.6) * high * rugged;
}

/** How mountainous the land is, from 0 to 1. */
export function ruggednessOf(height: number): number {
  return smoothstep(15, 420, height);
}

const COUNTRY = { cell: 400, salt: 10 } as const;
/** Strength of the hills in lowlands: by the noise of COUNTRY, plains alternate with hilly country. Shores are flat. */
function rollingOf(height: number, noise: number): number {
  return (0.25 + 1.5 * noise) * smoothstep(-4, 22, height);
}

/**
 * Height of a point with its hills, on land of this height. `x` and `z` are tiles from the world's south-west corner. The
 * built ground differs by some metres, as only the workers have the fine heights.
 */
export function hillyHeight(land: number, x: number, z: number): number {
  const noise = ({ cell, salt }: typeof COUNTRY | (typeof SWELLS)[number]) =>
    noiseAt(x / cell, z / cell, salt);
  const [rolling, rugged] = [rollingOf(land, noise(COUNTRY)), ruggednessOf(land)];
  return SWELLS.reduce((height, kind) => height + swellAt(kind, noise(kind), rolling, rugged), land);
}

/** Makes the land rise steeply at the water's edge, whatever the slope behind it. */
function bank(height: number): number {
  return height * (1 + 3 / (1 + Math.abs(height) * 0.8));
}

/** Heights above the sea in metres between which there are dunes. */
const DUNES = { from: 1.2, full: 2.6, to: 5.5, gone: 9, high: 2.6 } as const;
/**
 * Where the coast is steep, land above the height `from` is raised by `high` metres, which forms a cliff at `from` to
 * `to`. The raise fades out between the natural heights `behind` and `gone`.
 */
const CLIFF = { high: 19, from: 0.9, to: 1.15, behind: 9, gone: 60 } as const;

/** Tiles around the exit of a road within which there is no cliff, and from which it has its full height. */
const CLIFF_GAP = { open: 9, closed: 22 } as const;

/** Share of a cliff's height that is left at a point near the exits of roads. */
function besideRoads(exits: readonly Exit[], column: number, row: number): number {
  let share = 1;
  for (const [x, z] of exits)
    share = Math.min(share, smoothstep(CLIFF_GAP.open, CLIFF_GAP.closed, lengthOf(column - x, row - z)));
  return share;
}

/** Shapes the shore: dunes on some parts of the coast, cliffs on others, with slopes between them. */
function shapeShore(heights: Float32Array, x0: number, z0: number, exits: readonly Exit[]): void {
  // Above `gone` neither cliffs nor dunes have an effect. Skipping more would break the common edge with neighbours.
  if (heights.some((height) => height < CLIFF.gone)) {
    fillNoise(swell, RING_SIDE, x0, z0, 110, 15);
    fillNoise(rolling, RING_SIDE, x0, z0, 7, 16);
  }
  for (let i = 0; i < RING_COUNT; i++) {
    const natural = heights[i]!;
    const height = bank(natural);
    const bold = smoothstep(0.5, 0.62, swell[i]!);
    const sandy = smoothstep(DUNES.from, DUNES.full, height) * smoothstep(DUNES.gone, DUNES.to, height);
    const crest = 1 - Math.abs(rolling[i]! * 2 - 1) * 1.4;
    const cliff =
      CLIFF.high *
      bold *
      smoothstep(CLIFF.from, CLIFF.to, natural) *
      smoothstep(CLIFF.gone, CLIFF.behind, natural);
    const gap = cliff > 0 ? besideRoads(exits, Math.floor(i / RING_SIDE) - 1, (i % RING_SIDE) - 1) : 1;
    heights[i] = height + cliff * gap + DUNES.high * (1 - bold) * sandy * crest;
  }
}

const swell = new Float32Array(RING_COUNT);
const rugged = new Float32Array(RING_COUNT);
const rolling = new Float32Array(RING_COUNT);

/** Where a road leaves a map pixel, in tiles from its corner. */
export type Exit = readonly [x: number, z: number];

/**
 * Heights of a map pixel, RING_SIDE to a side, column by column, starting one step west and south of its corner. A
 * point has the same height in every map pixel that contains it. Cliffs have gaps at the exits of roads.
 */
export function naturalHeights(
  reader: HeightReader,
  px: number,
  py: number,
  heights = new Float32Array(RING_COUNT),
  exits: readonly Exit[] = [],
): Float32Array {
  fillCoarse(reader, px, py, heights);
  const x0 = px * TILES_PER_PIXEL - 1;
  const z0 = (WORLD_HEIGHT - 1 - py) * TILES_PER_PIXEL - 1;
  fillNoise(swell, RING_SIDE, x0, z0, COUNTRY.cell, COUNTRY.salt);
  for (let i = 0; i < RING_COUNT; i++) {
    rugged[i] = ruggednessOf(heights[i]!);
    rolling[i] = rollingOf(heights[i]!, swell[i]!);
  }
  for (const kind of SWELLS) {
    fillNoise(swell, RING_SIDE, x0, z0, kind.cell, kind.salt);
    for (let i = 0; i < RING_COUNT; i++) heights[i]! += swellAt(kind, swell[i]!, rolling[i]!, rugged[i]!);
  }
  shapeShore(heights, x0, z0, exits);
  return heights;
}

/** Interpolates the bytes of the file, first across columns and then along each. */
function fillCoarse(reader: HeightReader, px: number, py: number, heights: Float32Array): void {
  // One pixel more on every side than a single pixel needs, for the border.
  const small = reader.getHeightMapValuesRange1Dim(px - 3, py - 3, 6);
  const large = reader.getLargeHeightMapValuesRange(px - 2, py + 1, 5);
  const smallLine = new Float32Array(6);
  const largeLine = new Float32Array(5 * FINE);
  for (let column = 0; column < RING_SIDE; column++) {
    const u = (column - 1) / TILES_PER_PIXEL;
    const smallColumn = Math.floor(u) + 1;
    for (let row = 0; row < 6; row++) {
      // Southernmost first.
      const at = smallColumn + (5 - row) * 6;
      smallLine[row] = cubic(small[at]!, small[at + 1]!, small[at + 2]!, small[at + 3]!, u - Math.floor(u));
    }
    const fine = u * FINE;
    const largeColumn = Math.floor(fine) + FINE;
    for (let row = 0; row < 5 * FINE; row++) {
      const at = largeColumn + row * 5 * FINE;
      largeLine[row] = cubic(
        large[at]!,
        large[at + 1]!,
        large[at + 2]!,
        large[at + 3]!,
        fine - Math.floor(fine),
      );
    }
    for (let row = 0; row < RING_SIDE; row++) {
      const v = (row - 1) / TILES_PER_PIXEL;
      const cell = Math.floor(v);
      const base = at4(smallLine, cell + 1, v - cell);
      const fineV = v * FINE;
      const fineCell = Math.floor(fineV);
      const noise = at4(largeLine, fineCell + FINE, fineV - fineCell);
      heights[column * RING_SIDE + row] = elevationOf(base, noise);
    }
  }
}

function at4(line: Float32Array, first: number, share: number): number {
  return cubic(line[first]!, line[first + 1]!, line[first + 2]!, line[first + 3]!, share);
}
