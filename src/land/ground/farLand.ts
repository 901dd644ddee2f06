/**
 * Terrain from the loaded map pixels to the horizon, coarser with distance. Its vertices have fixed world positions, so
 * that it does not shift while the player moves.
 */

import { clamp } from '../../core/maths/scalar';
import { MAP_PIXEL_METRES, TILES_PER_PIXEL, WORLD_HEIGHT } from '../../core/units';
import { vertexLayout } from '../../core/vertexLayout';
import { type PressedRock, rockHeight } from '../wilderness/press';
import { elevationOf, LEVEL_NOISE_BYTE } from './elevation';
import { cubic, type HeightReader } from './heightSampler';
import { ruggednessOf, swellAt, WIDE_SWELL } from './heights';
import { noiseAt } from './noise';

/** Each belt reaches twice as far as the previous one, with vertices twice as far apart. */
const BELTS = 3;
const BELT_PIXELS = 8;
const STEPS_PER_PIXEL = 4;
const HALF = BELT_PIXELS * STEPS_PER_PIXEL;
const SIDE = HALF * 2 + 1;
/** Map pixels from the middle to the outer edge. */
export const FAR_LAND_REACH = BELT_PIXELS * 2 ** (BELTS - 1);
/** Triangles are sorted by direction, so that those behind the camera need not be drawn. */
export const FAR_LAND_SECTORS = 8;
export const FAR_LAND_VERTICES = vertexLayout({
  // height, metres east and north of the middle map pixel's corner, and height below the detailed land
  point: 'float32x4',
  slope: 'snorm8x2', // of the normal
  climate: 'uint8x1',
});
/** Distance to the detailed land above, in metres and as a fraction of the height. */
const MARGIN_M = 40;
const MARGIN_SHARE = 0.12;
const { slope: SLOPE, climate: CLIMATE } = FAR_LAND_VERTICES.at;

/**
 * The middle map pixel, and the climates of the square around it: FAR_LAND_REACH map pixels to each side and one more,
 * rows northwards.
 */
export interface FarLandRequest {
  readonly px: number;
  readonly py: number;
  readonly climates: Uint8Array;
}
export const FAR_CLIMATES_SIDE = FAR_LAND_REACH * 2 + 2;

export interface FarLand {
  readonly px: number;
  readonly py: number;
  readonly vertices: ArrayBuffer;
  readonly indices: Uint32Array;
  /** First index of each sector, then the end of the last one. */
  readonly sectors: readonly number[];
}

/** Smooth heights from the map's bytes only, with its larger hills. */
class CoarseHeights {
  readonly #west: number;
  readonly #north: number;
  readonly #bytes: Uint8Array;
  readonly #count: number;

  constructor(reader: HeightReader, px: number, py: number) {
    this.#count = FAR_LAND_REACH * 2 + 6;
    this.#west = px - FAR_LAND_REACH - 3;
    this.#north = py - FAR_LAND_REACH - 3;
    this.#bytes = reader.getHeightMapValuesRange1Dim(this.#west, this.#north, this.#count);
  }

  /**
   * Height at a point in map pixels, x eastwards from the map's edge and y southwards. A pixel's byte is the height of
   * its corner.
   */
  at(x: number, y: number, fine: boolean): number {
    const column = Math.floor(x - 1);
    const row = Math.floor(y - 1);
    const line = [0, 0, 0, 0];
    for (let j = 0; j < 4; j++) {
      const first = (row - 1 + j - this.#north) * this.#count + column - 1 - this.#west;
      const [a, b, c, d] = this.#bytes.subarray(first, first + 4);
      line[j] = cubic(a!, b!, c!, d!, x - 1 - column);
    }
    const [a, b, c, d] = line;
    const height = elevationOf(cubic(a!, b!, c!, d!, y - 1 - row), LEVEL_NOISE_BYTE);
    if (!fine || height < 20) return height;
    const cells = TILES_PER_PIXEL / WIDE_SWELL.cell;
    const noise = noiseAt(x * cells, (WORLD_HEIGHT - y) * cells, WIDE_SWELL.salt);
    return height + swellAt(WIDE_SWELL, noise, 1, ruggednessOf(height));
  }
}

/** `rocks` are the mountains, which are not in the height file. */
export function buildFarLand(
  reader: HeightReader,
  { px, py, climates }: FarLandRequest,
  rocks: readonly PressedRock[] = [],
): FarLand {
  const heights = new CoarseHeights(reader, px, py);
  const vertices = new ArrayBuffer(BELTS * SIDE * SIDE * FAR_LAND_VERTICES.bytes);
  const floats = new Float32Array(vertices);
  const bytes = new Int8Array(vertices);
  const sectors: number[][] = Array.from({ length: FAR_LAND_SECTORS }, () => []);
  const grid = new Float32Array(SIDE * SIDE);
  for (let belt = 0; belt < BELTS; belt++) {
    const step = 2 ** belt / STEPS_PER_PIXEL;
    for (let column = 0; column < SIDE; column++) {
      for (let row = 0; row < SIDE; row++) {
        grid[column * SIDE + row] = heights.at(
          px + 0.5 + (column - HALF) * step,
          py + 0.5 - (row - HALF) * step,
          belt === 0,
        );
      }
    }
    raise(grid, rocks, px, py, step);
    if (belt < BELTS - 1) meetNextBelt(grid);
    const metres = step * MAP_PIXEL_METRES;
    for (let column = 0; column < SIDE; column++) {
      for (let row = 0; row < SIDE; row++) {
        const first = (belt * SIDE * SIDE + column * SIDE + row) * FAR_LAND_VERTICES.bytes;
        const heightAt = (c: number, r: number) =>
          Math.max(0, grid[clamp(c, 0, SIDE - 1) * SIDE + clamp(r, 0, SIDE - 1)]!);
        const east = (heightAt(column + 1, row) - heightAt(column - 1, row)) / (2 * metres);
        const north = (heightAt(column, row + 1) - heightAt(column, row - 1)) / (2 * metres);
        const length = Math.hypot(1, east, north);
        floats[first / 4] = grid[column * SIDE + row]!;
        floats[first / 4 + 1] = ((column - HALF) * step + 0.5) * MAP_PIXEL_METRES;
        floats[first / 4 + 2] = ((row - HALF) * step + 0.5) * MAP_PIXEL_METRES;
        floats[first / 4 + 3] = heightBelow(grid, column, row);
        bytes[first + SLOPE] = Math.round((-east / length) * 127);
        bytes[first + SLOPE + 1] = Math.round((-north / length) * 127);
        const across = Math.floor((column - HALF) * step + 0.5) + FAR_LAND_REACH;
        const up = Math.floor((row - HALF) * step + 0.5) + FAR_LAND_REACH;
        bytes[first + CLIMATE] = climates[up * FAR_CLIMATES_SIDE + across] ?? 0;
        if (column < SIDE - 1 && row < SIDE - 1) addSquare(sectors, belt, column, row);
      }
    }
  }
  const starts = [0];
  for (const sector of sectors) starts.push(starts.at(-1)! + sector.length);
  return { px, py, vertices, indices: Uint32Array.from(sectors.flat()), sectors: starts };
}

/** Raises the land of a belt by the highest rock at each vertex. */
function raise(
  grid: Float32Array,
  rocks: readonly PressedRock[],
  px: number,
  py: number,
  step: number,
): void {
  const risen = new Float32Array(grid.length);
  const west = (px + 0.5 - HALF * step) * MAP_PIXEL_METRES;
  const south = (WORLD_HEIGHT - py - 0.5 - HALF * step) * MAP_PIXEL_METRES;
  const metres = step * MAP_PIXEL_METRES;
  const first = (from: number) => clamp(Math.ceil(from / metres), 0, SIDE);
  for (const rock of rocks) {
    for (let column = first(rock.worldX - rock.wide - west); column < SIDE; column++) {
      const x = west + column * metres;
      if (x > rock.worldX + rock.wide) break;
      for (let row = first(rock.worldZ - rock.deep - south); row < SIDE; row++) {
        const z = south + row * metres;
        if (z > rock.worldZ + rock.deep) break;
        const index = column * SIDE + row;
        risen[index] = Math.max(risen[index]!, rockHeight(rock, x, z));
      }
    }
  }
  for (let index = 0; index < grid.length; index++) grid[index]! += risen[index]!;
}

/** Moves every other vertex of a belt's edge to the middle of its neighbours, as the next belt has no vertex there. */
function meetNextBelt(grid: Float32Array): void {
  for (let at = 1; at < SIDE - 1; at += 2) {
    for (const edge of [0, SIDE - 1]) {
      const across = edge * SIDE + at;
      grid[across] = (grid[across - 1]! + grid[across + 1]!) / 2;
      const along = at * SIDE + edge;
      grid[along] = (grid[along - SIDE]! + grid[along + SIDE]!) / 2;
    }
  }
}

/** Height at which a vertex is hidden by the detailed land, even if that has a cliff between two vertices. */
function heightBelow(grid: Float32Array, column: number, row: number): number {
  let lowest = Infinity;
  for (let c = Math.max(0, column - 1); c <= Math.min(SIDE - 1, column + 1); c++) {
    for (let r = Math.max(0, row - 1); r <= Math.min(SIDE - 1, row + 1); r++)
      lowest = Math.min(lowest, grid[c * SIDE + r]!);
  }
  return Math.max(0, lowest) * (1 - MARGIN_SHARE) - MARGIN_M;
}

function addSquare(sectors: readonly number[][], belt: number, column: number, row: number): void {
  const east = column + 0.5 - HALF;
  const north = row + 0.5 - HALF;
  // The previous belt covers the middle.
  if (belt > 0 && Math.max(Math.abs(east), Math.abs(north)) < HALF / 2) return;
  const turn = Math.atan2(east, north) / (Math.PI * 2) + 1;
  const southWest = belt * SIDE * SIDE + column * SIDE + row;
  const northEast = southWest + SIDE + 1;
  sectors[Math.floor(turn * FAR_LAND_SECTORS) % FAR_LAND_SECTORS]!.push(
    southWest,
    southWest + SIDE,
    northEast,
    southWest,
    northEast,
    southWest + 1,
  );
}
