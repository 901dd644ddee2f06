/** Converts solid geometry to columns of cells, and finds the free spaces above them in which a person can stand. */

import type { Vec3 } from '../../core/units';
import { clipTriangleToBox } from '../clipTriangleToBox';

/** The person for whom a mesh is built; lengths in metres. */
export interface NavAgent {
  /** Side of a cell. */
  readonly cs: number;
  /** Steepest walkable slope, in radians. */
  readonly maxSlope: number;
  readonly radius: number;
  readonly height: number;
  /** Highest step. */
  readonly climb: number;
  /** Maximum distance of a simplified edge from the real one. */
  readonly maxError: number;
  /** Maximum number of vertices of a polygon. */
  readonly nvp: number;
}

export const WALKING_AGENT: NavAgent = {
  // A door of 1.2 m must have three free cells wherever the grid begins: the margin takes one on each side.
  cs: 0.25,
  maxSlope: 0.9,
  radius: 0.3,
  height: 1.6,
  climb: 0.45,
  maxError: 0.36,
  nvp: 6,
};

/** For buildings: in larger cells their narrow doors would count as blocked. Too slow for dungeons. */
export const INDOOR_AGENT: NavAgent = { ...WALKING_AGENT, cs: 0.15, maxError: 0.18 };

export interface ColumnBox {
  readonly column: number;
  readonly row: number;
  readonly y0: number;
  readonly y1: number;
  readonly walkable: boolean;
}

export interface CellGrid {
  readonly cs: number;
  readonly xmin: number;
  readonly zmin: number;
  readonly nx: number;
  readonly nz: number;
}

export interface Columns extends CellGrid {
  readonly boxes: readonly ColumnBox[];
}

/** A floor with free space above it. */
export interface Span {
  readonly column: number;
  readonly row: number;
  readonly y: number;
  readonly ceiling: number;
  walkable: boolean;
  /** Region, or 0. */
  reg: number;
}

export interface SpanField extends CellGrid {
  /** By row × nx + column; undefined for cells without free space. */
  readonly spans: (Span[] | undefined)[];
}

export function columnBoxes(
  vertices: ArrayLike<number>,
  indices: ArrayLike<number>,
  agent: NavAgent,
): Columns {
  const { cs } = agent;
  const corner = (at: number): Vec3 => {
    const vertex = indices[at]! * 3;
    return [vertices[vertex]!, vertices[vertex + 1]!, vertices[vertex + 2]!];
  };
  let [xmin, zmin, xmax, zmax] = [Infinity, Infinity, -Infinity, -Infinity];
  for (let at = 0; at < indices.length; at++) {
    const [x, , z] = corner(at);
    xmin = Math.min(xmin, x);
    xmax = Math.max(xmax, x);
    zmin = Math.min(zmin, z);
    zmax = Math.max(zmax, z);
  }
  if (indices.length < 3) return { cs, xmin: 0, zmin: 0, nx: 0, nz: 0, boxes: [] };
  const nx = Math.floor((xmax - xmin) / cs) + 1;
  const nz = Math.floor((zmax - zmin) / cs) + 1;
  const leastUp = Math.cos(agent.maxSlope);
  const boxes: ColumnBox[] = [];
  for (let at = 0; at + 2 < indices.length; at += 3) {
    const [a, b, c] = [corner(at), corner(at + 1), corner(at + 2)];
    const walkable = upwards(a, b, c) >= leastUp;
    const cell = (value: number, low: number) => Math.floor((value - low) / cs);
    const lastColumn = cell(Math.max(a[0], b[0], c[0]), xmin);
    const lastRow = cell(Math.max(a[2], b[2], c[2]), zmin);
    for (let row = cell(Math.min(a[2], b[2], c[2]), zmin); row <= lastRow; row++) {
      for (let column = cell(Math.min(a[0], b[0], c[0]), xmin); column <= lastColumn; column++) {
        const x = xmin + column * cs;
        const z = zmin + row * cs;
        const heights = clipTriangleToBox(a, b, c, x, x + cs, z, z + cs);
        if (heights) boxes.push({ column, row, y0: heights[0], y1: heights[1], walkable });
      }
    }
  }
  return { cs, xmin, zmin, nx, nz, boxes };
}

/** Upward component of a face's normal. */
function upwards(a: Vec3, b: Vec3, c: Vec3): number {
  const [ux, uy, uz] = [b[0] - a[0], b[1] - a[1], b[2] - a[2]];
  const [vx, vy, vz] = [c[0] - a[0], c[1] - a[1], c[2] - a[2]];
  const x = vy * uz - vz * uy;
  const y = vz * ux - vx * uz;
  const z = vx * uy - vy * ux;
  return y / (Math.hypot(x, y, z) || 1);
}

interface Solid {
  y0: number;
  y1: number;
  walkable: boolean;
}

/** Merges the boxes of each cell into solid pieces, lowest first. */
export function rasterise({ boxes, nx, nz }: Columns, agent: NavAgent): (Solid[] | undefined)[] {
  const cells: (Solid[] | undefined)[] = new Array(nx * nz);
  for (const { column, row, ...box } of boxes) {
    const at = row * nx + column;
    const solids = cells[at];
    if (solids) solids.push(box);
    else cells[at] = [box];
  }
  for (const solids of cells) {
    if (!solids || solids.length === 1) continue;
    solids.sort((a, b) => a.y0 - b.y0);
    let last = solids[0]!;
    let kept = 1;
    for (const next of solids.slice(1)) {
      // Nobody fits between two pieces this close, so they are merged.
      if (next.y0 > last.y1 + agent.climb / 2) {
        solids[kept++] = next;
        last = next;
        continue;
      }
      // At equal height one walkable surface is enough: the edge of a riser must not make its step unwalkable.
      const level = Math.abs(next.y1 - last.y1) < agent.climb / 2;
      last.walkable = level
        ? last.walkable || next.walkable
        : next.y1 > last.y1
          ? next.walkable
          : last.walkable;
      last.y1 = Math.max(last.y1, next.y1);
    }
    solids.length = kept;
  }
  return cells;
}

/** Keeps the floors that have room for a person above them. */
export function compact(
  grid: CellGrid,
  solids: readonly (Solid[] | undefined)[],
  agent: NavAgent,
  floor: number,
): SpanField {
  const spans = solids.map((cell, index) => {
    const open = cell?.flatMap(({ y1, walkable }, i): Span[] => {
      const ceiling = cell[i + 1]?.y0 ?? Infinity;
      if (ceiling - y1 < agent.height) return [];
      const column = index % grid.nx;
      const row = Math.floor(index / grid.nx);
      return [{ column, row, y: y1, ceiling, walkable: walkable && y1 >= floor, reg: 0 }];
    });
    return open && open.length > 0 ? open : undefined;
  });
  const { cs, xmin, zmin, nx, nz } = grid;
  return { cs, xmin, zmin, nx, nz, spans };
}

/** West, north, east, south. */
export const SIDES: readonly (readonly [dx: number, dz: number])[] = [
  [-1, 0],
  [0, 1],
  [1, 0],
  [0, -1],
];

/** The span that is reached by a step to this side, or null. */
export function neighbour(field: SpanField, span: Span, side: number, agent: NavAgent): Span | null {
  const [dx, dz] = SIDES[side & 3]!;
  const column = span.column + dx;
  const row = span.row + dz;
  if (column < 0 || row < 0 || column >= field.nx || row >= field.nz) return null;
  for (const other of field.spans[row * field.nx + column] ?? []) {
    const room = Math.min(span.ceiling, other.ceiling) - Math.max(span.y, other.y);
    if (Math.abs(other.y - span.y) <= agent.climb && room >= agent.height) return other;
  }
  return null;
}

/** Removes walkable cells that are nearer to a wall or an edge than the agent's radius. */
export function erode(field: SpanField, agent: NavAgent): void {
  for (let ring = 0; ring < Math.floor(agent.radius / agent.cs + 0.01); ring++) {
    const edge: Span[] = [];
    for (const cell of field.spans) {
      for (const span of cell ?? []) {
        if (span.walkable && SIDES.some((_, side) => !neighbour(field, span, side, agent)?.walkable))
          edge.push(span);
      }
    }
    for (const span of edge) span.walkable = false;
  }
}

/** The walkable span below a point, in its cell or in one within two cells. */
export function spanUnder(field: SpanField, [x, y, z]: Vec3, agent: NavAgent): Span | null {
  const column = Math.floor((x - field.xmin) / field.cs);
  const row = Math.floor((z - field.zmin) / field.cs);
  let best: Span | null = null;
  let bestAway = Infinity;
  for (let dz = -2; dz <= 2; dz++) {
    for (let dx = -2; dx <= 2; dx++) {
      if (column + dx < 0 || column + dx >= field.nx || row + dz < 0 || row + dz >= field.nz) continue;
      for (const span of field.spans[(row + dz) * field.nx + column + dx] ?? []) {
        if (!span.walkable || span.y > y + agent.climb) continue;
        const away = y - span.y + Math.hypot(dx, dz) * 0.5;
        if (away >= bestAway) continue;
        best = span;
        bestAway = away;
      }
    }
  }
  return best;
}

/** Marks everything as unwalkable that cannot be reached from the seeds. */
export function grow(field: SpanField, seeds: readonly Span[], agent: NavAgent): void {
  const reached = new Set<Span>(seeds);
  const open = [...reached];
  for (let span = open.pop(); span; span = open.pop()) {
    for (let side = 0; side < 4; side++) {
      const next = neighbour(field, span, side, agent);
      if (!next?.walkable || reached.has(next)) continue;
      reached.add(next);
      open.push(next);
    }
  }
  for (const cell of field.spans) for (const span of cell ?? []) span.walkable &&= reached.has(span);
}
