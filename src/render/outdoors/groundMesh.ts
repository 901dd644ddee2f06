/**
 * One index buffer for the ground of every map pixel. Near the eye a map pixel is drawn in squares, each with the
 * detail that its distance deserves and none behind the eye; further off it is one mesh. Skirts hang from the edges of
 * all of them and hide the cracks between neighbours of different detail.
 */

import { heightIndex } from '../../core/groundGrid';
import { HEIGHTS_PER_PIXEL, TILES_PER_PIXEL } from '../../core/units';
import { SKIRT_LINES } from '../../land/ground/ground';

/** Squares along a side of a map pixel. */
export const SQUARES = SKIRT_LINES - 1;
const SQUARE_TILES = TILES_PER_PIXEL / SQUARES;

export interface IndexRange {
  readonly first: number;
  readonly count: number;
}

export interface DetailLevel {
  /** Tiles from a point to the next. */
  readonly step: number;
  /** Metres from the eye up to which it is used. */
  readonly upTo: number;
  /** The whole map pixel with its skirt. */
  readonly whole: IndexRange;
  /** Its squares by column * SQUARES + row, with skirts of their own and without: each begins where the last ends. */
  readonly squares: readonly IndexRange[];
  readonly surfaces: readonly IndexRange[];
}

const LEVELS = [
  { step: 1, upTo: 140 },
  { step: 2, upTo: 300 },
  { step: 4, upTo: 700 },
  { step: 8, upTo: 1700 },
  { step: 16, upTo: Infinity },
] as const;

/** Columns drawn side by side, so that the points of one are still at hand for the next. */
const BAND = 4;

export function buildGroundIndices(): { indices: Uint16Array; levels: DetailLevel[] } {
  const indices: number[] = [];
  const range = (add: () => void): IndexRange => {
    const first = indices.length;
    add();
    return { first, count: indices.length - first };
  };
  const levels = LEVELS.map(({ step, upTo }): DetailLevel => {
    const inSquares = (add: (west: number, south: number) => void) =>
      Array.from({ length: SQUARES * SQUARES }, (_, square) =>
        range(() => add(Math.floor(square / SQUARES) * SQUARE_TILES, (square % SQUARES) * SQUARE_TILES)),
      );
    let surfaces: readonly IndexRange[] = [];
    const whole = range(() => {
      surfaces = inSquares((west, south) => addSurface(indices, step, west, south, SQUARE_TILES));
      addSkirt(indices, step, 0, 0, TILES_PER_PIXEL);
    });
    const squares = inSquares((west, south) => {
      addSurface(indices, step, west, south, SQUARE_TILES);
      addSkirt(indices, step, west, south, SQUARE_TILES);
    });
    return { step, upTo, whole, squares, surfaces };
  });
  return { indices: Uint16Array.from(indices), levels };
}

function addSurface(indices: number[], step: number, west: number, south: number, side: number): void {
  const band = BAND * step;
  for (let first = west; first < west + side; first += band) {
    for (let row = south; row < south + side; row += step) {
      for (let column = first; column < Math.min(first + band, west + side); column += step) {
        const southWest = heightIndex(column, row);
        const southEast = heightIndex(column + step, row);
        const northWest = heightIndex(column, row + step);
        const northEast = heightIndex(column + step, row + step);
        indices.push(southWest, southEast, northEast, southWest, northEast, northWest);
      }
    }
  }
}

/** Its face outwards: from outside it closes the crack, from inside it is never seen. */
function addSkirt(indices: number[], step: number, west: number, south: number, side: number): void {
  const points = HEIGHTS_PER_PIXEL * HEIGHTS_PER_PIXEL;
  for (let edge = 0; edge < 4; edge++) {
    const upright = edge > 1;
    const line = (upright ? west : south) + (edge & 1 ? side : 0);
    const begin = upright ? south : west;
    const outwards = edge === 0 || edge === 3;
    const lowered = points + ((upright ? SKIRT_LINES : 0) + line / SQUARE_TILES) * HEIGHTS_PER_PIXEL;
    for (let at = begin; at < begin + side; at += step) {
      const top = upright ? heightIndex(line, at) : heightIndex(at, line);
      const nextTop = upright ? heightIndex(line, at + step) : heightIndex(at + step, line);
      const foot = lowered + at;
      const nextFoot = foot + step;
      if (outwards) indices.push(foot, nextFoot, nextTop, foot, nextTop, top);
      else indices.push(nextFoot, foot, top, nextFoot, top, nextTop);
    }
  }
}
