/**
 * Cave meshes. Floor and ceiling are two surfaces that meet at the walls, so that a cave is closed. At the edges of its
 * area it stays open: a built passage must close it there.
 */

import { clamp, mix } from '../../../../src/core/maths/scalar';
import type { Vec3 } from '../../../../src/core/units';
import type { Surface } from '../../catalogue';
import { faceNormal, type MeshBuilder, SURFACE_METRES, type Uv } from './mesh';
import { rough } from './rock';

/** A section of a tunnel. If both ends are the same point, it is a chamber. */
export interface Bore {
  readonly from: readonly [x: number, z: number];
  readonly to: readonly [x: number, z: number];
  readonly radius: readonly [number, number];
  readonly floor: readonly [number, number];
  readonly height: number;
}

export interface CaveShape {
  readonly bores: readonly Bore[];
  readonly wall: Surface;
  readonly ground: Surface;
  readonly roof: Surface;
  /** First and last grid line, for both x and z. */
  readonly field: readonly [number, number];
  readonly seed: number;
}

const CELL = 1.25;
/** Distance from the wall at which the ceiling reaches its full height. */
const RISE = 1.7;

type Point = readonly [x: number, z: number];

interface Corner {
  readonly at: Point;
  /** Whether it lies on the wall. */
  readonly edge: boolean;
}

const CELL_CORNERS = [
  [0, 0],
  [1, 0],
  [1, 1],
  [0, 1],
] as const;

interface Place {
  /** Metres to the wall; negative inside the rock. */
  readonly room: number;
  readonly floor: number;
  readonly height: number;
  /** 0 at the edge of the area, 1 from a few metres further in. */
  readonly inside: number;
}

/** Smooth noise from -1 to 1, with a wavelength of `size` metres. */
function wobble(x: number, z: number, size: number, seed: number): number {
  const [u, v] = [x / size, z / size];
  const [i, j] = [Math.floor(u), Math.floor(v)];
  const ease = (t: number): number => t * t * (3 - 2 * t);
  const [a, b] = [ease(u - i), ease(v - j)];
  return mix(
    mix(rough(i, j, seed), rough(i + 1, j, seed), a),
    mix(rough(i, j + 1, seed), rough(i + 1, j + 1, seed), a),
    b,
  );
}

export class Cave {
  /**
   * Cached by x, then z: neighbouring cells share their corners, and the ceiling needs the same points as the floor.
   */
  readonly #known = new Map<number, Map<number, Place>>();

  constructor(readonly shape: CaveShape) {}

  #at(x: number, z: number): Place {
    let line = this.#known.get(x);
    if (!line) {
      line = new Map();
      this.#known.set(x, line);
    }
    let place = line.get(z);
    if (!place) {
      place = this.#dig(x, z);
      line.set(z, place);
    }
    return place;
  }

  #dig(x: number, z: number): Place {
    let room = Number.NEGATIVE_INFINITY;
    let weights = 0;
    let floor = 0;
    let height = 0;
    const bend = wobble(x, z, 5, this.shape.seed) * 0.16 + wobble(x, z, 2.2, this.shape.seed + 1) * 0.07;
    for (const bore of this.shape.bores) {
      const dx = bore.to[0] - bore.from[0];
      const dz = bore.to[1] - bore.from[1];
      const squared = dx * dx + dz * dz;
      const along =
        squared === 0 ? 0 : clamp(((x - bore.from[0]) * dx + (z - bore.from[1]) * dz) / squared, 0, 1);
      const radius = mix(bore.radius[0], bore.radius[1], along);
      const far = Math.hypot(x - bore.from[0] - dx * along, z - bore.from[1] - dz * along);
      room = Math.max(room, radius * (1 + bend) - far);
      const weight = Math.max(0.0001, 1.25 - far / radius) ** 3;
      weights += weight;
      floor += weight * mix(bore.floor[0], bore.floor[1], along);
      height += weight * bore.height;
    }
    // Level at the edge of the area, where a built passage begins.
    const [first, last] = this.shape.field;
    const inside = clamp(Math.min(x - first, z - first, last - x, last - z) / 2.5, 0, 1);
    return { room, floor: (floor / weights) * inside, height: height / weights, inside };
  }

  /** Metres to the nearest wall; negative inside the rock. */
  roomAt(x: number, z: number): number {
    return this.#at(x, z).room;
  }

  /** Height of the floor as drawn: its faces are flat, so they cut the bumps and steep parts of the formula. */
  floorAt(x: number, z: number): number {
    const [first] = this.shape.field;
    const { size } = this.#grid;
    const outline = this.#outline(Math.floor((x - first) / size), Math.floor((z - first) / size));
    const corners = outline.map((point) => this.#below(point));
    for (let i = 2; i < corners.length; i++) {
      const y = heightOn([corners[0]!, corners[i - 1]!, corners[i]!], x, z);
      if (y !== null) return y;
    }
    return this.#floorAt(x, z);
  }

  #floorAt(x: number, z: number): number {
    const { room, floor, inside } = this.#at(x, z);
    return floor + wobble(x, z, 3, this.shape.seed + 2) * 0.1 * clamp(room, 0, inside);
  }

  roofAt(x: number, z: number): number {
    const { room, floor, height } = this.#at(x, z);
    const share = 1 - (1 - clamp(room / RISE, 0, 1)) ** 2.4;
    return floor + share * height * (1 + wobble(x, z, 4, this.shape.seed + 3) * 0.14);
  }

  get #grid(): { readonly cells: number; readonly size: number } {
    const [first, last] = this.shape.field;
    const cells = Math.round((last - first) / CELL);
    return { cells, size: (last - first) / cells };
  }

  /** The open part of a grid cell: the whole cell, or what the wall leaves of it. */
  #outline(column: number, row: number): readonly Corner[] {
    const [first] = this.shape.field;
    const { size } = this.#grid;
    const corners = CELL_CORNERS.map(([dx, dz]) => {
      const at: Point = [first + (column + dx) * size, first + (row + dz) * size];
      return { at, room: this.#at(...at).room };
    });
    const outline: Corner[] = [];
    corners.forEach((corner, index) => {
      const next = corners[(index + 1) % 4]!;
      if (corner.room > 0) outline.push({ at: corner.at, edge: false });
      if (corner.room > 0 !== next.room > 0) outline.push({ at: crossing(corner, next), edge: true });
    });
    return outline;
  }

  #below({ at: [x, z], edge }: Corner): Vec3 {
    return [x, edge ? this.#at(x, z).floor : this.#floorAt(x, z), z];
  }

  draw(b: MeshBuilder): void {
    const { cells } = this.#grid;
    for (let row = 0; row < cells; row++) {
      for (let column = 0; column < cells; column++) {
        const outline = this.#outline(column, row);
        if (outline.length > 2) this.#skin(b, outline);
      }
    }
  }

  #skin(b: MeshBuilder, outline: readonly Corner[]): void {
    const { ground, wall, roof } = this.shape;
    const below = outline.map((point) => this.#below(point));
    const above = outline.map(
      ({ at: [x, z], edge }): Vec3 => [x, edge ? this.#at(x, z).floor : this.roofAt(x, z), z],
    );
    const slope = (height: (x: number, z: number) => number, [x, , z]: Vec3, up: 1 | -1): Vec3 => {
      const e = 0.4;
      const dx = (height(x + e, z) - height(x - e, z)) / (2 * e);
      const dz = (height(x, z + e) - height(x, z - e)) / (2 * e);
      const length = Math.hypot(dx, 1, dz) * up;
      return [-dx / length, 1 / length, -dz / length];
    };
    b.face(ground, below, { normals: below.map((point) => slope((x, z) => this.#floorAt(x, z), point, 1)) });
    // The ceiling is seen from below, so its triangles have the reverse order.
    const seen = [...above].reverse();
    const normals = seen.map((point) => slope((x, z) => this.roofAt(x, z), point, -1));
    for (let i = 2; i < seen.length; i++) {
      const corners = [seen[0]!, seen[i - 1]!, seen[i]!];
      const directions = [normals[0]!, normals[i - 1]!, normals[i]!];
      const mean = faceNormal(corners);
      const steep = Math.abs(mean[1]) < 0.72;
      b.face(steep ? wall : roof, corners, {
        normals: directions,
        uvs: corners.map(([x, y, z]): Uv => {
          if (!steep) return [x / SURFACE_METRES, z / SURFACE_METRES];
          return [(Math.abs(mean[0]) > Math.abs(mean[2]) ? z : x) / SURFACE_METRES, -y / SURFACE_METRES];
        }),
      });
    }
  }
}

/** Height of a triangle at a point; null beside it. */
function heightOn([a, b, c]: readonly [Vec3, Vec3, Vec3], x: number, z: number): number | null {
  const area = (b[0] - a[0]) * (c[2] - a[2]) - (c[0] - a[0]) * (b[2] - a[2]);
  const toB = ((x - a[0]) * (c[2] - a[2]) - (c[0] - a[0]) * (z - a[2])) / area;
  const toC = ((b[0] - a[0]) * (z - a[2]) - (x - a[0]) * (b[2] - a[2])) / area;
  const isInside = Math.min(toB, toC, 1 - toB - toC) >= -1e-6;
  return isInside ? a[1] + toB * (b[1] - a[1]) + toC * (c[1] - a[1]) : null;
}

/** Point at which the wall crosses a grid line. The result must not depend on the order of `a` and `b`. */
function crossing(a: { at: Point; room: number }, b: { at: Point; room: number }): Point {
  const [low, high] = a.at[0] + a.at[1] <= b.at[0] + b.at[1] ? [a, b] : [b, a];
  const share = clamp(low.room / (low.room - high.room), 0.02, 0.98);
  return [mix(low.at[0], high.at[0], share), mix(low.at[1], high.at[1], share)];
}
