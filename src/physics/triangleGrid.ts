/** Static triangles in a 3D grid, so that a ray tests only those near it. */

import type { TriangleList } from './triangles';

/** Metres. Not a divisor of the building grid, so that walls are not exactly between two cells. */
const CELL_M = 2.1;
const MAX_CELLS = 1 << 20;
/** Nearer hits are the surface from which the ray starts. */
const MIN_HIT_DISTANCE_M = 1e-6;

export class TriangleGrid {
  /** Nine numbers per triangle, relative to the bucket. */
  readonly triangles: Float32Array;
  readonly min: readonly [number, number, number];
  readonly max: readonly [number, number, number];
  /** The triangle that the last ray hit. */
  hitTriangle = 0;
  hitBack = false;

  readonly #cell: number;
  readonly #nx: number;
  readonly #ny: number;
  readonly #nz: number;
  /** Index of each cell's first item; has one more entry than there are cells. */
  readonly #starts: Uint32Array;
  readonly #items: Uint32Array;
  /** The last query that tested a triangle: it may be in several cells, but is tested once. */
  readonly #stamps: Uint32Array;
  #stamp = 0;

  constructor(triangles: Float32Array) {
    this.triangles = triangles;
    const min: [number, number, number] = [Infinity, Infinity, Infinity];
    const max: [number, number, number] = [-Infinity, -Infinity, -Infinity];
    for (let axis = 0 as 0 | 1 | 2; axis < 3; axis++) {
      let low = Infinity;
      let high = -Infinity;
      for (let i: number = axis; i < triangles.length; i += 3) {
        const value = triangles[i]!;
        if (value < low) low = value;
        if (value > high) high = value;
      }
      min[axis] = low;
      max[axis] = high;
    }
    this.min = min;
    this.max = max;

    const count = triangles.length / 9;
    const cells = (size: number, axis: 0 | 1 | 2) => Math.floor((max[axis] - min[axis]) / size) + 1;
    let size = CELL_M;
    while (count > 0 && cells(size, 0) * cells(size, 1) * cells(size, 2) > MAX_CELLS) size *= 1.5;
    this.#cell = size;
    this.#nx = count > 0 ? cells(size, 0) : 0;
    this.#ny = count > 0 ? cells(size, 1) : 0;
    this.#nz = count > 0 ? cells(size, 2) : 0;
    this.#stamps = new Uint32Array(count);

    // First and last cell of each triangle's bounding box, on each axis.
    const ranges = new Uint16Array(count * 6);
    const starts = new Uint32Array(this.#nx * this.#ny * this.#nz + 1);
    for (let triangle = 0; triangle < count; triangle++) {
      const at = triangle * 9;
      for (let axis = 0; axis < 3; axis++) {
        const a = triangles[at + axis]!;
        const b = triangles[at + 3 + axis]!;
        const c = triangles[at + 6 + axis]!;
        const low = min[axis as 0 | 1 | 2];
        ranges[triangle * 6 + axis] = (Math.min(a, b, c) - low) / size;
        ranges[triangle * 6 + 3 + axis] = (Math.max(a, b, c) - low) / size;
      }
    }
    this.#eachEntry(ranges, (cell) => {
      starts[cell + 1]!++;
    });
    for (let cell = 1; cell < starts.length; cell++) starts[cell]! += starts[cell - 1]!;
    const next = starts.slice();
    const items = new Uint32Array(starts[starts.length - 1]!);
    this.#eachEntry(ranges, (cell, triangle) => {
      items[next[cell]!++] = triangle;
    });
    this.#items = items;
    this.#starts = starts;
  }

  #eachEntry(ranges: Uint16Array, visit: (cell: number, triangle: number) => void): void {
    const nx = this.#nx;
    const ny = this.#ny;
    for (let at = 0, triangle = 0; at < ranges.length; at += 6, triangle++) {
      const x0 = ranges[at]!;
      const x1 = ranges[at + 3]!;
      const y1 = ranges[at + 4]!;
      const z1 = ranges[at + 5]!;
      for (let z = ranges[at + 2]!; z <= z1; z++) {
        for (let y = ranges[at + 1]!; y <= y1; y++) {
          const row = (z * ny + y) * nx;
          for (let x = x0; x <= x1; x++) visit(row + x, triangle);
        }
      }
    }
  }

  /** Distance to the first triangle along a unit vector; `limit` if there is none before it. */
  raycast(ox: number, oy: number, oz: number, dx: number, dy: number, dz: number, limit: number): number {
    const cell = this.#cell;
    const minX = this.min[0];
    const minY = this.min[1];
    const minZ = this.min[2];
    // Distances at which the ray enters and leaves the grid.
    let enter = 0;
    let leave = limit;
    const idx = 1 / dx;
    const idy = 1 / dy;
    const idz = 1 / dz;
    const maxX = this.max[0];
    const maxY = this.max[1];
    const maxZ = this.max[2];
    if (dx !== 0) {
      const a = (minX - ox) * idx;
      const b = (maxX - ox) * idx;
      enter = Math.max(enter, Math.min(a, b));
      leave = Math.min(leave, Math.max(a, b));
    } else if (ox < minX || ox > maxX) return limit;
    if (dy !== 0) {
      const a = (minY - oy) * idy;
      const b = (maxY - oy) * idy;
      enter = Math.max(enter, Math.min(a, b));
      leave = Math.min(leave, Math.max(a, b));
    } else if (oy < minY || oy > maxY) return limit;
    if (dz !== 0) {
      const a = (minZ - oz) * idz;
      const b = (maxZ - oz) * idz;
      enter = Math.max(enter, Math.min(a, b));
      leave = Math.min(leave, Math.max(a, b));
    } else if (oz < minZ || oz > maxZ) return limit;
    // The tolerance is needed for a flat floor, whose box has no height.
    if (enter > leave + 1e-4) return limit;

    const nx = this.#nx;
    const ny = this.#ny;
    const nz = this.#nz;
    let x = Math.min(nx - 1, Math.max(0, Math.floor((ox + dx * enter - minX) / cell)));
    let y = Math.min(ny - 1, Math.max(0, Math.floor((oy + dy * enter - minY) / cell)));
    let z = Math.min(nz - 1, Math.max(0, Math.floor((oz + dz * enter - minZ) / cell)));
    const stepX = dx > 0 ? 1 : -1;
    const stepY = dy > 0 ? 1 : -1;
    const stepZ = dz > 0 ? 1 : -1;
    // Distance at which the ray enters the next cell on each axis.
    let tx = dx === 0 ? Infinity : (minX + (x + (dx > 0 ? 1 : 0)) * cell - ox) * idx;
    let ty = dy === 0 ? Infinity : (minY + (y + (dy > 0 ? 1 : 0)) * cell - oy) * idy;
    let tz = dz === 0 ? Infinity : (minZ + (z + (dz > 0 ? 1 : 0)) * cell - oz) * idz;
    const deltaX = Math.abs(cell * idx);
    const deltaY = Math.abs(cell * idy);
    const deltaZ = Math.abs(cell * idz);

    const starts = this.#starts;
    const items = this.#items;
    const stamps = this.#stamps;
    const stamp = ++this.#stamp;
    let nearest = limit;
    for (;;) {
      const at = (z * ny + y) * nx + x;
      const end = starts[at + 1]!;
      for (let i = starts[at]!; i < end; i++) {
        const triangle = items[i]!;
        if (stamps[triangle] === stamp) continue;
        stamps[triangle] = stamp;
        nearest = this.#meet(triangle, ox, oy, oz, dx, dy, dz, nearest);
      }
      const next = Math.min(tx, ty, tz);
      if (next > nearest || next > leave + cell) return nearest;
      if (next === tx) {
        x += stepX;
        if (x < 0 || x >= nx) return nearest;
        tx += deltaX;
      } else if (next === ty) {
        y += stepY;
        if (y < 0 || y >= ny) return nearest;
        ty += deltaY;
      } else {
        z += stepZ;
        if (z < 0 || z >= nz) return nearest;
        tz += deltaZ;
      }
    }
  }

  /** Möller–Trumbore intersection test, for both sides. */
  #meet(
    triangle: number,
    ox: number,
    oy: number,
    oz: number,
    dx: number,
    dy: number,
    dz: number,
    nearest: number,
  ): number {
    const t = this.triangles;
    const at = triangle * 9;
    const ax = t[at]!;
    const ay = t[at + 1]!;
    const az = t[at + 2]!;
    const e1x = t[at + 3]! - ax;
    const e1y = t[at + 4]! - ay;
    const e1z = t[at + 5]! - az;
    const e2x = t[at + 6]! - ax;
    const e2y = t[at + 7]! - ay;
    const e2z = t[at + 8]! - az;
    const px = dy * e2z - dz * e2y;
    const py = dz * e2x - dx * e2z;
    const pz = dx * e2y - dy * e2x;
    const det = e1x * px + e1y * py + e1z * pz;
    if (det > -1e-12 && det < 1e-12) return nearest;
    const inv = 1 / det;
    const sx = ox - ax;
    const sy = oy - ay;
    const sz = oz - az;
    const u = (sx * px + sy * py + sz * pz) * inv;
    // The tolerance closes the gap between two triangles of one wall.
    if (u < -1e-5 || u > 1.00001) return nearest;
    const qx = sy * e1z - sz * e1y;
    const qy = sz * e1x - sx * e1z;
    const qz = sx * e1y - sy * e1x;
    const v = (dx * qx + dy * qy + dz * qz) * inv;
    if (v < -1e-5 || u + v > 1.00001) return nearest;
    const distance = (e2x * qx + e2y * qy + e2z * qz) * inv;
    if (distance < MIN_HIT_DISTANCE_M || distance >= nearest) return nearest;
    this.hitTriangle = triangle;
    // The world is left-handed: the cross product of a face with counter-clockwise vertices points to its back.
    this.hitBack = det > 0;
    return distance;
  }

  /** Adds the triangles in the list's box. */
  gather(key: string, into: TriangleList): void {
    const cell = this.#cell;
    const [minX, minY, minZ] = this.min;
    const { box, shift } = into;
    const cx0 = Math.max(0, Math.floor((box[0]! - shift[0]! - minX) / cell));
    const cy0 = Math.max(0, Math.floor((box[1]! - shift[1]! - minY) / cell));
    const cz0 = Math.max(0, Math.floor((box[2]! - shift[2]! - minZ) / cell));
    const cx1 = Math.min(this.#nx - 1, Math.floor((box[3]! - shift[0]! - minX) / cell));
    const cy1 = Math.min(this.#ny - 1, Math.floor((box[4]! - shift[1]! - minY) / cell));
    const cz1 = Math.min(this.#nz - 1, Math.floor((box[5]! - shift[2]! - minZ) / cell));
    const stamp = ++this.#stamp;
    for (let z = cz0; z <= cz1; z++) {
      for (let y = cy0; y <= cy1; y++) {
        for (let x = cx0; x <= cx1; x++) {
          const at = (z * this.#ny + y) * this.#nx + x;
          const end = this.#starts[at + 1]!;
          for (let i = this.#starts[at]!; i < end; i++) {
            const triangle = this.#items[i]!;
            if (this.#stamps[triangle] === stamp) continue;
            this.#stamps[triangle] = stamp;
            into.add(this.triangles, triangle * 9, key);
          }
        }
      }
    }
  }
}
