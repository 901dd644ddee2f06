/** Meshes a smooth union: one vertex in every grid cell that the surface passes through (surface nets). */

import type { Vec3 } from '../../../../src/core/units';
import { DEPTH, FOUND } from '../../art/solids/distance';
import type { Blend } from '../../art/solids/solid';
import { SurfaceQuery } from '../../art/solids/surfaceQuery';
import { addCorner, addTriangle, emptyHull, type Hull, type Patch } from './hull';

/** Columns of the grid that share a selection of solids. */
const BLOCK = 8;
/**
 * Fraction of the measured distance that certainly contains no surface. Distances to flattened solids are approximate.
 */
const SURE = 0.6;
/** Corners of a cell, one bit per axis. */
const CELL = [0, 1, 2, 3, 4, 5, 6, 7];

interface Grid {
  /**
   * Position of the first grid point. The value of a point is at (row * columns + column) * layers
   * + layer, so the layers of one column lie next to each other.
   */
  readonly from: Vec3;
  readonly step: number;
  readonly size: readonly [number, number, number];
  /** Signed distances. Far from the surface only the sign is exact. */
  readonly values: Float32Array;
}

/**
 * The vertices have to be placed before the triangles, which look them up by cell.
 */
export function meshUnion(part: Blend, step: number, patch: Patch): Hull {
  const question = new SurfaceQuery([part]);
  const grid = measureGrid(question, part, step);
  const hull = emptyHull();
  const places = putCorners(grid, hull, question);
  spanTriangles(grid, hull, places, patch);
  return hull;
}

function measureGrid({ field }: SurfaceQuery, { parts, softness }: Blend, step: number): Grid {
  const ends = parts.flatMap(({ reach }) => [reach.from, reach.to].map((at) => [at, reach.radius] as const));
  // Furthest extent of the solids in one direction, with a margin for the softness and one more
  // cell. For side -1 it is the negated minimum, which is why `from` negates it again.
  const edge = (axis: 0 | 1 | 2, side: 1 | -1) =>
    Math.max(...ends.map(([at, radius]) => at[axis] * side + radius)) + softness * 0.3 + step;
  const from: Vec3 = [-edge(0, -1), -edge(1, -1), -edge(2, -1)];
  // A span of 10.5 steps needs 11 cells and therefore 12 points.
  const count = (axis: 0 | 1 | 2) => Math.ceil((edge(axis, 1) - from[axis]) / step) + 1;
  const size = [count(0), count(1), count(2)] as const;
  // Points that are skipped below keep 1 and so count as outside.
  const values = new Float32Array(size[0] * size[1] * size[2]).fill(1);
  // Input and output of the field share this buffer: the depth is written, `measureDistance` runs,
  // and the distance is read from it. The block, column and ray have to be set first, in that
  // order.
  const { query: asked } = field;
  const reach = step * 5;
  for (let blockY = 0; blockY < size[1]; blockY += BLOCK) {
    for (let blockX = 0; blockX < size[0]; blockX += BLOCK) {
      // Half the diagonal of a square block is about 1.41 times half its side, so a radius of 1.5
      // times covers its corners.
      const half = (BLOCK / 2) * step;
      if (
        !field.selectBlock(from[0] + blockX * step + half, from[1] + blockY * step + half, half * 1.5 + reach)
      )
        continue;
      for (let row = blockY; row < Math.min(size[1], blockY + BLOCK); row++) {
        for (let column = blockX; column < Math.min(size[0], blockX + BLOCK); column++) {
          const x = from[0] + column * step;
          const y = from[1] + row * step;
          if (!field.selectNear(x, y, reach)) continue;
          field.setRay(x, y);
          const first = (row * size[0] + column) * size[2];
          for (let layer = 0; layer < size[2]; ) {
            asked[DEPTH] = from[2] + layer * step;
            field.measureDistance();
            const free = asked[FOUND]!;
            // Jumps over layers that cannot contain the surface. With a step of 0.01, a distance
            // of 0.04 gives 0.024 / 0.01 and thus 2 layers. The limit of `reach` keeps a jump to
            // three layers at most, and at least one layer is always taken so that the loop ends.
            const next = Math.min(
              size[2],
              layer + Math.max(1, Math.floor((Math.min(Math.abs(free), reach) * SURE) / step)),
            );
            // The layers jumped over get the value measured at the first one, which has the right
            // sign but not their own distance.
            values.fill(free, first + layer, first + next);
            layer = next;
          }
        }
      }
    }
  }
  return { from, step, size, values };
}

/** Returns the vertex of each cell, or -1. */
function putCorners({ from, step, size, values }: Grid, hull: Hull, question: SurfaceQuery): Int32Array {
  const [wide, tall, deep] = size;
  const places = new Int32Array(values.length).fill(-1);
  const strides = [deep, wide * deep, 1] as const;
  // Bit 0 steps one column, bit 1 one row and bit 2 one layer: corner 5 lies at `deep` + 1.
  const offsets = CELL.map(
    (bits) => (bits & 1) * strides[0] + ((bits >> 1) & 1) * strides[1] + (bits >> 2) * strides[2],
  );
  for (let row = 0; row < tall - 1; row++) {
    for (let column = 0; column < wide - 1; column++) {
      const first = (row * wide + column) * deep;
      let near = signs(values, first, strides);
      for (let layer = 0; layer < deep - 1; layer++) {
        const at = first + layer;
        const far = signs(values, at + 1, strides);
        // Most cells are completely inside or outside.
        const isWhole = near === far && (near === 0 || near === 4);
        // The far side of this cell is the near side of the next, so each layer is counted once.
        // This has to happen before the cell can be skipped.
        near = far;
        if (isWhole) continue;
        const spot = middleOfCrossings(values, at, offsets);
        const point: Vec3 = [
          from[0] + (column + spot[0]) * step,
          from[1] + (row + spot[1]) * step,
          from[2] + (layer + spot[2]) * step,
        ];
        // The averaged point is only close to the surface; `onSurface` supplies the position and
        // normal that are stored.
        places[at] = addCorner(hull, ...question.onSurface(point));
      }
    }
  }
  return places;
}

/** How many of a cell's four corners in one layer are inside. */
function signs(values: Float32Array, at: number, [column, row]: readonly number[]): number {
  return (
    Number(values[at]! < 0) +
    Number(values[at + column!]! < 0) +
    Number(values[at + row!]! < 0) +
    Number(values[at + column! + row!]! < 0)
  );
}

/**
 * Averages the crossings on the cell's edges, in fractions of a cell. A cell with corners on both
 * sides has at least one such edge, so `count` is not 0 for the cells that get here.
 */
function middleOfCrossings(values: Float32Array, at: number, offsets: readonly number[]): Vec3 {
  const sum = [0, 0, 0];
  let count = 0;
  for (const bits of CELL) {
    for (let axis = 0; axis < 3; axis++) {
      // Each edge is visited only from its lower end, so none of the twelve counts twice.
      if (bits & (1 << axis)) continue;
      const a = values[at + offsets[bits]!]!;
      const b = values[at + offsets[bits | (1 << axis)]!]!;
      if (a < 0 === b < 0) continue;
      for (let other = 0; other < 3; other++) sum[other]! += (bits >> other) & 1;
      // Linear interpolation to the zero: values of -0.002 and 0.006 cross at 0.25 of the edge.
      sum[axis]! += a / (a - b);
      count++;
    }
  }
  return [sum[0]! / count, sum[1]! / count, sum[2]! / count];
}

/** Where the surface crosses an edge of the grid, the four cells around that edge form two triangles. */
function spanTriangles({ size, values }: Grid, hull: Hull, places: Int32Array, patch: Patch): void {
  const [wide, tall, deep] = size;
  const strides = [deep, wide * deep, 1];
  // Starts at 1 because the cells one step back are needed, and stops early because the last
  // points have no cell of their own.
  for (let row = 1; row < tall - 1; row++) {
    for (let column = 1; column < wide - 1; column++) {
      for (let layer = 1; layer < deep - 1; layer++) {
        const at = (row * wide + column) * deep + layer;
        const isInside = values[at]! < 0;
        for (let axis = 0; axis < 3; axis++) {
          if (isInside === values[at + strides[axis]!]! < 0) continue;
          const one = strides[(axis + 1) % 3]!;
          const other = strides[(axis + 2) % 3]!;
          // The four cells are listed in order around the edge, so a-c and b-d are the diagonals.
          // Each of them contains the crossed edge and therefore has a vertex.
          const [a, b, c, d] = [
            places[at]!,
            places[at - one]!,
            places[at - one - other]!,
            places[at - other]!,
          ];
          // Splitting along the shorter diagonal avoids long, thin triangles.
          if (apart(hull, a, c) < apart(hull, b, d)) {
            addTriangle(hull, a, b, c, patch);
            addTriangle(hull, a, c, d, patch);
          } else {
            addTriangle(hull, a, b, d, patch);
            addTriangle(hull, b, c, d, patch);
          }
        }
      }
    }
  }
}

function apart({ points }: Hull, a: number, b: number): number {
  return Math.hypot(
    points[a * 3]! - points[b * 3]!,
    points[a * 3 + 1]! - points[b * 3 + 1]!,
    points[a * 3 + 2]! - points[b * 3 + 2]!,
  );
}
