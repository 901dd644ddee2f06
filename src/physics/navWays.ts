/** Pathfinding on a navigation mesh: A* over its polygons, then the shortest line through them. */

import { clamp } from '../core/maths/scalar';
import type { Vec3 } from '../core/units';
import type { PolyMesh } from './navmesh/polygons';
import type { NavmeshExport } from './navmeshBuild';

interface Door {
  readonly to: number;
  /** Vertices of the shared edge, as seen when going through it. */
  readonly left: number;
  readonly right: number;
}

/** Metres above or below a polygon at which a point still belongs to it. */
const SAME_FLOOR_M = 1.2;
/** Cost for each metre of height in a polygon. It only decides between stairs and a level floor below them. */
const LEVEL_PREFERENCE = 0.001;
const MAX_VISITED_POLYGONS = 4000;

/** One bit for each cell that can be walked on. */
type Cells = Pick<NavmeshExport, 'walk' | 'cs' | 'xmin' | 'zmin' | 'nx' | 'nz'>;

export class NavWays {
  readonly #doors: readonly (readonly Door[])[];
  /** The lowest and the highest point of each polygon. Stairs reach from floor to floor. */
  readonly #heights: readonly (readonly [low: number, high: number])[];

  private constructor(
    readonly mesh: PolyMesh,
    private readonly cells: Cells,
  ) {
    this.#heights = mesh.polys.map(({ verts }) => {
      const heights = verts.map((vertex) => mesh.verts[vertex]!.y);
      return [Math.min(...heights), Math.max(...heights)];
    });
    this.#doors = this.#findDoors();
  }

  /** Reads the form that the worker sends. */
  static read({ v, stride, p, reg, nvp, ...cells }: NavmeshExport): NavWays {
    const verts = Array.from({ length: v.length / stride }, (_, vertex) => {
      const at = vertex * stride;
      return { x: v[at]!, y: v[at + 2]!, z: v[at + 1]! };
    });
    const polys = p.map((corners, i) => ({ verts: corners, reg: reg[i]! }));
    return new NavWays({ verts, polys, nvp }, cells);
  }

  /** Whether there is a walkable floor above or below a point, connected to the others. */
  isWalkable(x: number, z: number): boolean {
    const { walk, cs, xmin, zmin, nx, nz } = this.cells;
    const [column, row] = [Math.floor((x - xmin) / cs), Math.floor((z - zmin) / cs)];
    if (column < 0 || row < 0 || column >= nx || row >= nz) return false;
    const cell = row * nx + column;
    const byte = Number.parseInt(walk.slice((cell >> 3) * 2, (cell >> 3) * 2 + 2), 16);
    return ((byte >> (cell & 7)) & 1) === 1;
  }

  /** Neighbours share an edge, or a part of one if the longer one continues past a vertex. */
  #findDoors(): Door[][] {
    const { polys } = this.mesh;
    const doors: Door[][] = polys.map(() => []);
    const owners = new Map<string, number>();
    for (const [poly, { verts }] of polys.entries()) {
      for (const [i, from] of verts.entries()) {
        const to = verts[(i + 1) % verts.length]!;
        const other = owners.get(`${to},${from}`);
        owners.set(`${from},${to}`, poly);
        if (other === undefined) continue;
        doors[poly]!.push({ to: other, left: from, right: to });
        doors[other]!.push({ to: poly, left: to, right: from });
      }
    }
    return doors;
  }

  /** Index of the polygon at a point, or of the nearest one; -1 if it is far from all. */
  #polyAt([x, y, z]: Vec3): number {
    const { polys, verts } = this.mesh;
    let best = -1;
    let bestAway = 3;
    for (const [index, poly] of polys.entries()) {
      const [low, high] = this.#heights[index]!;
      const apart = Math.max(low - y, y - high, 0);
      if (apart > SAME_FLOOR_M * 3) continue;
      let away = 0;
      for (const [i, vertex] of poly.verts.entries()) {
        const a = verts[vertex]!;
        const b = verts[poly.verts[(i + 1) % poly.verts.length]!]!;
        const length = Math.hypot(b.x - a.x, b.z - a.z) || 1;
        // Positive outside: vertices are clockwise seen from above.
        away = Math.max(away, ((b.x - a.x) * (z - a.z) - (b.z - a.z) * (x - a.x)) / length);
      }
      const total = away + Math.max(0, apart - SAME_FLOOR_M) + (high - low) * LEVEL_PREFERENCE;
      if (total >= bestAway) continue;
      best = index;
      bestAway = total;
    }
    return best;
  }

  /**
   * Writes the corners of the path into `corners`, three numbers each, with the destination last. Returns their number,
   * 0 if there is no path.
   */
  findWay(from: Vec3, to: Vec3, corners: Float32Array): number {
    const start = this.#polyAt(from);
    const goal = this.#polyAt(to);
    if (start < 0 || goal < 0) return 0;
    const doors = this.#search(start, goal, from, to);
    // A point near an edge may already be in the next polygon: the path must not lead back to the edge's ends.
    while (doors?.[0] && this.#isPast(doors[0], from)) doors.shift();
    return doors ? this.#pull(doors, from, to, corners) : 0;
  }

  /** Whether a point is behind a shared edge, as seen when going through it. */
  #isPast({ left, right }: Door, [x, , z]: Vec3): boolean {
    const a = this.mesh.verts[left]!;
    const b = this.mesh.verts[right]!;
    const [dx, dz] = [b.x - a.x, b.z - a.z];
    const along = (x - a.x) * dx + (z - a.z) * dz;
    return along > 0 && along < dx * dx + dz * dz && dz * (x - a.x) - dx * (z - a.z) <= 0;
  }

  #search(start: number, goal: number, from: Vec3, to: Vec3): Door[] | null {
    const spent = new Map([[start, 0]]);
    const through = new Map<number, { readonly from: number; readonly door: Door }>();
    /** Where the path enters each polygon. Large ones are crossed only in part. */
    const entries = new Map([[start, from]]);
    const open = new Map([[start, distance(from, to)]]);
    for (let looked = 0; looked < MAX_VISITED_POLYGONS && open.size > 0; looked++) {
      let poly = -1;
      let least = Infinity;
      for (const [candidate, total] of open) {
        if (total >= least) continue;
        poly = candidate;
        least = total;
      }
      open.delete(poly);
      if (poly === goal) {
        const doors: Door[] = [];
        for (let step = through.get(goal); step; step = through.get(step.from)) doors.unshift(step.door);
        return doors;
      }
      const here = entries.get(poly)!;
      for (const door of this.#doors[poly]!) {
        const entry = this.#nearestIn(door, here);
        const cost = spent.get(poly)! + distance(here, entry);
        if (cost >= (spent.get(door.to) ?? Infinity)) continue;
        spent.set(door.to, cost);
        entries.set(door.to, entry);
        through.set(door.to, { from: poly, door });
        open.set(door.to, cost + distance(entry, to));
      }
    }
    return null;
  }

  /** The point of a shared edge that is nearest to another point, seen from above. */
  #nearestIn({ left, right }: Door, [x, , z]: Vec3): Vec3 {
    const a = this.mesh.verts[left]!;
    const b = this.mesh.verts[right]!;
    const [dx, dy, dz] = [b.x - a.x, b.y - a.y, b.z - a.z];
    const share = clamp(((x - a.x) * dx + (z - a.z) * dz) / (dx * dx + dz * dz || 1), 0, 1);
    return [a.x + dx * share, a.y + dy * share, a.z + dz * share];
  }

  /** Pulls the path tight through the shared edges (funnel algorithm), so that it bends only at corners. */
  #pull(doors: readonly Door[], from: Vec3, to: Vec3, corners: Float32Array): number {
    const { verts } = this.mesh;
    const most = Math.floor(corners.length / 3);
    const point = (vertex: number): Vec3 => {
      const { x, y, z } = verts[vertex]!;
      return [x, y, z];
    };
    const gates = doors.map(({ left, right }) => ({ left: point(left), right: point(right) }));
    gates.push({ left: to, right: to });
    let count = 0;
    const put = (corner: Vec3) => {
      if (count >= most) return;
      corners.set(corner, count * 3);
      count++;
    };
    let apex = from;
    let left = from;
    let right = from;
    let leftAt = -1;
    let rightAt = -1;
    for (let i = 0; i < gates.length && count < most; i++) {
      const gate = gates[i]!;
      // Along a wall, both ends of an opening lie in one line: the far one must not count as passed.
      if (turn(apex, right, gate.right) <= 0) {
        if (same(apex, right) || (!same(apex, left) && turn(apex, left, gate.right) >= 0)) {
          right = gate.right;
          rightAt = i;
        } else {
          put(left);
          apex = left;
          i = leftAt;
          right = left;
          rightAt = leftAt;
          continue;
        }
      }
      if (turn(apex, left, gate.left) >= 0) {
        if (same(apex, left) || (!same(apex, right) && turn(apex, right, gate.left) <= 0)) {
          left = gate.left;
          leftAt = i;
        } else {
          put(right);
          apex = right;
          i = rightAt;
          left = right;
          leftAt = rightAt;
        }
      }
    }
    if (count === 0 || !same([corners[count * 3 - 3]!, corners[count * 3 - 2]!, corners[count * 3 - 1]!], to))
      put(to);
    return count;
  }
}

/** Positive if c is to the right of the line from a to b, seen from above. */
function turn(a: Vec3, b: Vec3, c: Vec3): number {
  return (b[2] - a[2]) * (c[0] - a[0]) - (b[0] - a[0]) * (c[2] - a[2]);
}

function same(a: Vec3, b: Vec3): boolean {
  return Math.abs(a[0] - b[0]) < 1e-4 && Math.abs(a[2] - b[2]) < 1e-4;
}

function distance(a: Vec3, b: Vec3): number {
  return Math.hypot(a[0] - b[0], a[1] - b[1], a[2] - b[2]);
}
