/** Roofs. Courses run along u, and each overlaps the next one below. */

import { smoothstep } from '../../../../src/core/maths/scalar';
import { hash, noise } from '../noise';
import { RAMP } from '../palette';
import { woodGrain } from '../patterns';
import type { Grain } from '../relief';
import { put, type SurfacePicture } from './surface';

/**
 * Paints roof surfaces one sample at a time: a recipe takes u and v and writes ramp, shade and
 * height into the grain it is given. Slate and shingles get their tile from `shingled`, which
 * decides which of two overlapping rows is visible, while the other recipes work out their own
 * rows or panels. Where a recipe calls `put` twice, the later call replaces the earlier one.
 */
interface Tile {
  readonly id: number;
  /** Position across the tile, -0.5 to 0.5. */
  readonly across: number;
  /** 0 at the upper end below the previous row, 1 at the free lower edge. */
  readonly down: number;
}

/** Overlapping tiles. `rim` is the shape of the lower edge: 0 in the middle of the tile, larger towards its corners. */
function shingled(
  u: number,
  v: number,
  columns: number,
  rows: number,
  seed: number,
  rim: (x: number) => number,
): Tile {
  // The upper row is tried first because it lies on top. With a rim of 0 and an `id` of 0.5 a tile
  // is 1.45 rows long: at v * rows = 5.3, row 4 gives 1.3 / 1.45 = 0.90 and covers the spot. At
  // 5.6 it gives 1.10, so row 5 shows with 0.6 / 1.45 = 0.41.
  for (let lower = 0; lower < 2; lower++) {
    // The row above covers this one down to its rim.
    const row = Math.floor(v * rows) - 1 + lower;
    // Near v = 0 the upper row is -1 and must become the last row, so that the pattern meets
    // itself at the edge. The half-tile shift of odd rows needs an even `rows` for the same
    // reason.
    const wrapped = ((row % rows) + rows) % rows;
    const x = u * columns + (wrapped & 1) * 0.5;
    const column = Math.floor(x);
    const id = hash(((column % columns) + columns) % columns, wrapped, seed);
    const across = x - column - 0.5;
    const length = 1.45 - rim(Math.abs(across) * 2) + (id - 0.5) * 0.08;
    const down = (v * rows - row) / length;
    if (down < 1 || lower === 1) return { id, across, down };
  }
  throw new Error('[surfaces] a roof has a hole');
}

function thatch(u: number, v: number, grain: Grain): void {
  const rows = 5;
  const ragged = noise(u, v, 30, 5, 201) * 0.07 + noise(u, v, 64, 5, 202) * 0.07;
  const y = v * rows + ragged;
  // `down` is 0 where a course begins, which is also where the shade is darkened. Height grows
  // with it, so the surface drops at the start of the next course.
  const down = y - Math.floor(y);
  const bend = noise(u, v, 6, 6, 203) * 0.02;
  const stalks = noise(u + bend, v, 62, 7, 204) * 1.1 + noise(u + bend, v, 36, 9, 205) * 0.8;
  const ramp = noise(u, v, 20, 12, 206) > 0.35 ? RAMP.tan : RAMP.straw;
  put(
    grain,
    ramp,
    7.4 + stalks * 1.5 + down * 1.6 - smoothstep(0.14, 0, down) * 3.4,
    down * 3.4 + stalks * 0.9,
  );
}

function slate(u: number, v: number, grain: Grain): void {
  const { id, across, down } = shingled(u, v, 9, 14, 211, (x) => (x > 0.8 ? 0.12 : 0));
  const joint = 0.5 - Math.abs(across) < 0.05;
  const layer = noise(u, v, 30, 40, 212);
  put(grain, RAMP.steel, 4.6 + id * 2.4 + layer * 0.7, down * 2.6 + id * 0.5);
  if (joint) put(grain, RAMP.steel, 2.5, 0.4);
}

function redTiles(u: number, v: number, grain: Grain): void {
  // Curved clay tiles: ridges and troughs run down the roof.
  const row = v * 8;
  const down = row - Math.floor(row);
  const column = u * 12;
  const id = hash(Math.floor(column), Math.floor(row), 221);
  const ridge = Math.sin((column - Math.floor(column)) * Math.PI);
  put(
    grain,
    RAMP.brick,
    6.3 + id * 2 + noise(u, v, 40, 40, 222) * 0.6 - smoothstep(0.14, 0, down) * 2.4,
    ridge * 4.4 + down * 1.8,
  );
}

function shingles(u: number, v: number, grain: Grain): void {
  const { id, across, down } = shingled(u, v, 12, 10, 231, (x) => x ** 4 * 0.22);
  // Adding `id` to u takes the fibres from a different place for each shingle, so they do not run
  // on across the gaps.
  const fibre = woodGrain(u + id, v, 232);
  const gap = 0.5 - Math.abs(across) < 0.06;
  put(grain, RAMP.wood, (gap ? 3 : 6.8 + id * 2.6) + fibre * 1.2, gap ? 0 : down * 2.8 + id * 0.7);
}

function copperRoof(u: number, v: number, grain: Grain): void {
  const x = u * 6;
  const from = x - Math.floor(x);
  const seam = Math.abs(from - 0.5) > 0.45;
  // Odd panels have their laps shifted by half a step. The even number of panels keeps this
  // alternation intact where the texture repeats.
  const lap = (v * 3 + (Math.floor(x) & 1) * 0.5) % 1;
  const stain = noise(u, v, 18, 4, 241) + noise(u, v, 30, 12, 242) * 0.4;
  const bare = stain > 0.62;
  put(grain, bare ? RAMP.brick : RAMP.teal, (bare ? 6 : 9) + stain * 1.3, seam ? 2.4 : lap < 0.04 ? 0.9 : 0);
}

export const ROOFS = {
  thatch: { recipe: thatch, relief: 0.75, even: 0.6 },
  slate: { recipe: slate },
  redTiles: { recipe: redTiles, relief: 0.8 },
  shingles: { recipe: shingles },
  copperRoof: { recipe: copperRoof },
} satisfies Record<string, SurfacePicture>;
