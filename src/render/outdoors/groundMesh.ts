/**
 * One index buffer for the ground of every map pixel. It holds five meshes over the same points, each with half the
 * points a side of the one before, and a skirt that hides the cracks between neighbours of different detail.
 */

import { heightIndex } from '../../core/groundGrid';
import { HEIGHTS_PER_PIXEL, TILES_PER_PIXEL } from '../../core/units';

export interface DetailLevel {
  /** Tiles from a point to the next. */
  readonly step: number;
  /** Metres from the eye to the map pixel's nearest edge up to which it is used. */
  readonly upTo: number;
  firstIndex: number;
  count: number;
  /** Triangles of the surface alone, without the skirt. */
  surfaceCount: number;
}

const LEVELS = [
  { step: 1, upTo: 250 },
  { step: 2, upTo: 500 },
  { step: 4, upTo: 1100 },
  { step: 8, upTo: 2300 },
  { step: 16, upTo: Infinity },
] as const;

/** Columns drawn side by side, so that the points of one are still at hand for the next. */
const BAND = 4;

export function buildGroundIndices(): { indices: Uint16Array; levels: DetailLevel[] } {
  const indices: number[] = [];
  const levels = LEVELS.map(({ step, upTo }): DetailLevel => {
    const firstIndex = indices.length;
    addSurface(indices, step);
    const surfaceCount = indices.length - firstIndex;
    addSkirt(indices, step);
    return { step, upTo, firstIndex, count: indices.length - firstIndex, surfaceCount };
  });
  return { indices: Uint16Array.from(indices), levels };
}

function addSurface(indices: number[], step: number): void {
  const band = BAND * step;
  for (let first = 0; first < TILES_PER_PIXEL; first += band) {
    for (let row = 0; row < TILES_PER_PIXEL; row += step) {
      for (let column = first; column < Math.min(first + band, TILES_PER_PIXEL); column += step) {
        const southWest = heightIndex(column, row);
        const southEast = heightIndex(column + step, row);
        const northWest = heightIndex(column, row + step);
        const northEast = heightIndex(column + step, row + step);
        indices.push(southWest, southEast, northEast, southWest, northEast, northWest);
      }
    }
  }
}

/** Hangs from the edges, its face outwards: from outside it closes the crack, from inside it is never seen. */
function addSkirt(indices: number[], step: number): void {
  const points = HEIGHTS_PER_PIXEL * HEIGHTS_PER_PIXEL;
  for (let edge = 0; edge < 4; edge++) {
    const far = edge & 1 ? TILES_PER_PIXEL : 0;
    const outwards = edge === 0 || edge === 3;
    for (let at = 0; at < TILES_PER_PIXEL; at += step) {
      const top = edge < 2 ? heightIndex(at, far) : heightIndex(far, at);
      const nextTop = edge < 2 ? heightIndex(at + step, far) : heightIndex(far, at + step);
      const foot = points + edge * HEIGHTS_PER_PIXEL + at;
      const nextFoot = foot + step;
      if (outwards) indices.push(foot, nextFoot, nextTop, foot, nextTop, top);
      else indices.push(nextFoot, foot, top, nextFoot, top, nextTop);
    }
  }
}
