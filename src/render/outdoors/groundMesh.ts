/**
 * One index buffer for the ground of all map pixels. Near the eye a map pixel is drawn in squares: only those in
 * view, each with a detail for its distance. Farther away it is one mesh. Skirts hang from all edges, and hide cracks
 * between neighbours of different detail.
 */

import { heightIndex } from '../../core/groundGrid';
import { HEIGHTS_PER_PIXEL, TILES_PER_PIXEL } from '../../core/units';
import { GROUND_SQUARES } from '../../land/ground/ground';

const SQUARE_TILES = TILES_PER_PIXEL / GROUND_SQUARES;

export interface IndexRange {
  readonly first: number;
  readonly count: number;
}

/** Index range of a mesh with its skirt. `surface` is the count without the skirt, as the sea uses it. */
export interface GroundShape extends IndexRange {
  readonly surface: number;
}

export interface DetailLevel {
  /** Tiles between two vertices. */
  readonly step: number;
  /** Metres from the eye up to which it is used. */
  readonly upTo: number;
  /** The south-western square. The others use the same indices with an offset. */
  readonly square: GroundShape;
  /** The whole map pixel. */
  readonly whole: GroundShape;
}

const LEVELS = [
  { step: 1, upTo: 140 },
  { step: 2, upTo: 300 },
  { step: 4, upTo: 700 },
  { step: 8, upTo: 1700 },
  { step: 16, upTo: Infinity },
] as const;

/** Number of shapes: one square and one whole map pixel for each level. */
export const SHAPES = LEVELS.length * 2;
/**
 * Low bits of an index, which hold the vertex. The bits above hold the shape, so that a draw needs no uniform for it.
 */
export const POINT_BITS = 16;

/** Columns drawn together, so that the GPU's vertex cache still has the last one. */
const BAND = 4;

/** The first vertex of a square with this number: column * GROUND_SQUARES + row. */
export function firstPointOf(square: number): number {
  return heightIndex(
    Math.floor(square / GROUND_SQUARES) * SQUARE_TILES,
    (square % GROUND_SQUARES) * SQUARE_TILES,
  );
}

export function buildGroundIndices(): { indices: Uint32Array; levels: DetailLevel[] } {
  const indices: number[] = [];
  const shape = (place: number, step: number, side: number): GroundShape => {
    const points: number[] = [];
    addSurface(points, step, side);
    const surface = points.length;
    addSkirt(points, step, side);
    const first = indices.length;
    for (const point of points) indices.push((place << POINT_BITS) + point);
    return { first, surface, count: points.length };
  };
  const levels = LEVELS.map(
    ({ step, upTo }, level): DetailLevel => ({
      step,
      upTo,
      square: shape(level * 2, step, SQUARE_TILES),
      whole: shape(level * 2 + 1, step, TILES_PER_PIXEL),
    }),
  );
  return { indices: Uint32Array.from(indices), levels };
}

function addSurface(indices: number[], step: number, side: number): void {
  const band = BAND * step;
  for (let first = 0; first < side; first += band) {
    for (let row = 0; row < side; row += step) {
      for (let column = first; column < Math.min(first + band, side); column += step) {
        const southWest = heightIndex(column, row);
        const southEast = heightIndex(column + step, row);
        const northWest = heightIndex(column, row + step);
        const northEast = heightIndex(column + step, row + step);
        indices.push(southWest, southEast, northEast, southWest, northEast, northWest);
      }
    }
  }
}

/**
 * The skirt faces outwards: it closes the crack from outside, and is invisible from inside. Its lower vertices are
 * numbered after the grid.
 */
function addSkirt(indices: number[], step: number, side: number): void {
  const hanging = HEIGHTS_PER_PIXEL * HEIGHTS_PER_PIXEL;
  for (let edge = 0; edge < 4; edge++) {
    const upright = edge > 1;
    const line = edge & 1 ? side : 0;
    const outwards = edge === 0 || edge === 3;
    for (let at = 0; at < side; at += step) {
      const top = upright ? heightIndex(line, at) : heightIndex(at, line);
      const nextTop = upright ? heightIndex(line, at + step) : heightIndex(at + step, line);
      const foot = hanging + top;
      const nextFoot = hanging + nextTop;
      if (outwards) indices.push(foot, nextFoot, nextTop, foot, nextTop, top);
      else indices.push(nextFoot, foot, top, nextFoot, top, nextTop);
    }
  }
}
