/** Collision of a walking body (an upright capsule) and of its foot (a ball) with the triangles around it. */

import { faceNormal, nearestOnTriangle, TriangleList } from './triangles';

export interface NearbyTriangles {
  gather(into: TriangleList): number;
}

/** An obstacle that a push met. The normal points out of the obstacle, towards the body. */
export interface Contact {
  x: number;
  y: number;
  z: number;
  key: string | null;
}

export interface Footing {
  /** Height of the lowest point of the foot. */
  y: number;
  /** Upward component of the surface normal: 1 is level ground. */
  level: number;
  /** Downhill direction of a slope; both 0 on level ground. */
  normalX: number;
  normalZ: number;
  key: string | null;
}

const MAX_PUSHES = 8;
/** Smaller overlaps are ignored, or bodies would tremble at walls. */
const MIN_OVERLAP_M = 0.0005;
/** Overlap up to which a body still fits. */
const FIT_TOLERANCE_M = 0.02;
/** Overlap in metres from which a body is in a gap that is too narrow for it. */
const SQUEEZED_M = 0.005;

export class BodySpace {
  readonly contacts: Contact[] = [];
  contactCount = 0;
  readonly footing: Footing = { y: 0, level: 1, normalX: 0, normalZ: 0, key: null };
  readonly #near = new TriangleList();
  // The closest pair of points found by `#approach`.
  #sx = 0;
  #sy = 0;
  #sz = 0;
  #px = 0;
  #py = 0;
  #pz = 0;

  gather(
    solids: NearbyTriangles,
    x0: number,
    y0: number,
    z0: number,
    x1: number,
    y1: number,
    z1: number,
  ): void {
    this.#near.begin(x0, y0, z0, x1, y1, z1);
    solids.gather(this.#near);
  }

  /** Drops the cached triangles of some objects, so that a body passes through them. */
  leaveOut(isLeftOut: (key: string | null) => boolean): void {
    this.#near.leaveOut(isLeftOut);
  }

  /**
   * Pushes the capsule between two heights above `at` out of all gathered triangles. With `sideways` it moves only
   * horizontally, so that no wall lifts a standing body and no lintel presses it into the floor.
   * Returns false if there is no room for it, or less than at `before`: it might not come back out of a gap into which it
   * has squeezed.
   */
  pushOut(
    at: [number, number, number],
    bottom: number,
    top: number,
    radius: number,
    sideways: boolean,
    before: readonly [number, number, number] | null = null,
  ): boolean {
    this.contactCount = 0;
    const near = this.#near;
    for (let push = 0; push < MAX_PUSHES; push++) {
      let deepest = MIN_OVERLAP_M;
      let found = -1;
      let nx = 0;
      let ny = 0;
      let nz = 0;
      for (let i = 0; i < near.count; i++) {
        const distance = this.#approach(
          i * 9,
          at[0],
          at[1] + bottom + radius,
          at[1] + top - radius,
          at[2],
          radius,
        );
        const depth = radius - distance;
        if (depth <= deepest) continue;
        deepest = depth;
        found = i;
        if (distance > 1e-6) {
          nx = (this.#sx - this.#px) / distance;
          ny = (this.#sy - this.#py) / distance;
          nz = (this.#sz - this.#pz) / distance;
        } else {
          const normal = faceNormal(this.#near.corners, i * 9);
          nx = normal[0];
          ny = normal[1];
          nz = normal[2];
        }
      }
      if (found < 0) return true;
      if (sideways) {
        const flat = Math.hypot(nx, nz);
        if (flat < 0.35) return false;
        nx /= flat;
        nz /= flat;
        ny = 0;
        deepest /= flat;
      }
      at[0] += nx * deepest;
      at[1] += ny * deepest;
      at[2] += nz * deepest;
      this.#touch(nx, ny, nz, near.keys[found]!);
    }
    const left = this.#overlap(at, bottom, top, radius);
    if (before && left > SQUEEZED_M && left > this.#overlap(before, bottom, top, radius)) return false;
    return left < radius * 0.15;
  }

  #touch(x: number, y: number, z: number, key: string | null): void {
    for (let i = 0; i < this.contactCount; i++) {
      const known = this.contacts[i]!;
      if (known.x * x + known.y * y + known.z * z > 0.999) return;
    }
    const contact = this.contacts[this.contactCount] ?? { x: 0, y: 0, z: 0, key: null };
    this.contacts[this.contactCount++] = contact;
    contact.x = x;
    contact.y = y;
    contact.z = z;
    contact.key = key;
  }

  /** How deep the capsule overlaps the gathered triangles, or only those with the given key. */
  #overlap(
    at: readonly [number, number, number],
    bottom: number,
    top: number,
    radius: number,
    key?: string,
  ): number {
    let deepest = 0;
    for (let i = 0; i < this.#near.count; i++) {
      if (key !== undefined && this.#near.keys[i] !== key) continue;
      const distance = this.#approach(
        i * 9,
        at[0],
        at[1] + bottom + radius,
        at[1] + top - radius,
        at[2],
        radius,
      );
      deepest = Math.max(deepest, radius - distance);
    }
    return deepest;
  }

  /** Whether a body can get as tall as this here. Overlaps with the ceiling would hold it fast. */
  mayRise(at: readonly [number, number, number], bottom: number, top: number, radius: number): boolean {
    return this.fits(at, bottom, top + FIT_TOLERANCE_M - MIN_OVERLAP_M, radius);
  }

  /** Whether a body of this size has room here. With `key`, only the triangles with that key count. */
  fits(
    at: readonly [number, number, number],
    bottom: number,
    top: number,
    radius: number,
    key?: string,
  ): boolean {
    return this.#overlap(at, bottom, top, radius, key) < FIT_TOLERANCE_M;
  }

  /** Distance between a triangle and a vertical line. For `limit` or more it may return just `limit`. */
  #approach(at: number, x: number, y0: number, y1: number, z: number, limit: number): number {
    const t = this.#near.corners;
    const ax = t[at]!;
    const ay = t[at + 1]!;
    const az = t[at + 2]!;
    const bx = t[at + 3]!;
    const by = t[at + 4]!;
    const bz = t[at + 5]!;
    const cx = t[at + 6]!;
    const cy = t[at + 7]!;
    const cz = t[at + 8]!;
    if (Math.min(ax, bx, cx) > x + limit || Math.max(ax, bx, cx) < x - limit) return limit;
    if (Math.min(az, bz, cz) > z + limit || Math.max(az, bz, cz) < z - limit) return limit;
    if (Math.min(ay, by, cy) > y1 + limit || Math.max(ay, by, cy) < y0 - limit) return limit;

    // The line crosses the face.
    const area = (bx - ax) * (cz - az) - (cx - ax) * (bz - az);
    if (Math.abs(area) > 1e-9) {
      const u = ((x - ax) * (cz - az) - (cx - ax) * (z - az)) / area;
      const v = ((bx - ax) * (z - az) - (x - ax) * (bz - az)) / area;
      if (u >= 0 && v >= 0 && u + v <= 1) {
        const y = ay + (by - ay) * u + (cy - ay) * v;
        if (y >= y0 && y <= y1) {
          this.#keep(x, y, z, x, y, z);
          return 0;
        }
      }
    }
    let best = limit * limit;
    // Both ends against the whole triangle, then the line against each edge.
    for (let end = 0; end < 2; end++) {
      const y = end === 0 ? y0 : y1;
      const p = nearestOnTriangle(x, y, z, t, at);
      const squared = (x - p[0]) ** 2 + (y - p[1]) ** 2 + (z - p[2]) ** 2;
      if (squared < best) {
        best = squared;
        this.#keep(x, y, z, p[0], p[1], p[2]);
      }
    }
    best = this.#approachEdge(ax, ay, az, bx, by, bz, x, y0, y1, z, best);
    best = this.#approachEdge(bx, by, bz, cx, cy, cz, x, y0, y1, z, best);
    best = this.#approachEdge(cx, cy, cz, ax, ay, az, x, y0, y1, z, best);
    return Math.sqrt(best);
  }

  #approachEdge(
    ax: number,
    ay: number,
    az: number,
    bx: number,
    by: number,
    bz: number,
    x: number,
    y0: number,
    y1: number,
    z: number,
    best: number,
  ): number {
    const ex = bx - ax;
    const ez = bz - az;
    const flat = ex * ex + ez * ez;
    const share = flat > 1e-12 ? Math.min(1, Math.max(0, ((x - ax) * ex + (z - az) * ez) / flat)) : 0;
    let y = ay + (by - ay) * share;
    if (flat <= 1e-12) {
      // A vertical edge: any height that both have in common.
      const low = Math.max(y0, Math.min(ay, by));
      const high = Math.min(y1, Math.max(ay, by));
      if (low > high) return best;
      y = (low + high) / 2;
    }
    if (y < y0 || y > y1) return best;
    const px = ax + ex * share;
    const pz = az + ez * share;
    const squared = (x - px) ** 2 + (z - pz) ** 2;
    if (squared >= best) return best;
    this.#keep(x, y, z, px, y, pz);
    return squared;
  }

  #keep(sx: number, sy: number, sz: number, px: number, py: number, pz: number): void {
    this.#sx = sx;
    this.#sy = sy;
    this.#sz = sz;
    this.#px = px;
    this.#py = py;
    this.#pz = pz;
  }

  /**
   * Lowers a ball from `from` (its lowest point) until it rests on something, no lower than `to`. The ball rolls over
   * the edges of stairs, where a ray would jump. Triangles that it overlaps at the start are ignored, and so are faces
   * whose normal has a smaller upward component than `steepest`.
   */
  sink(x: number, z: number, from: number, to: number, radius: number, steepest: number): boolean {
    const t = this.#near.corners;
    const start = from + radius;
    let best = to + radius;
    let found = false;
    for (let i = 0; i < this.#near.count; i++) {
      const at = i * 9;
      const ax = t[at]!;
      const az = t[at + 2]!;
      const bx = t[at + 3]!;
      const bz = t[at + 5]!;
      const cx = t[at + 6]!;
      const cz = t[at + 8]!;
      if (Math.min(ax, bx, cx) > x + radius || Math.max(ax, bx, cx) < x - radius) continue;
      if (Math.min(az, bz, cz) > z + radius || Math.max(az, bz, cz) < z - radius) continue;
      if (Math.max(t[at + 1]!, t[at + 4]!, t[at + 7]!) + radius < best - 0.01) continue;
      const [nx, ny, nz] = faceNormal(this.#near.corners, at);
      // Floors face up, but a plank may be a single face: both sides carry.
      const level = Math.abs(ny);
      if (level < steepest) continue;
      const rest = restingHeight(t, at, x, z, radius, ny < 0 ? -nx : nx, level, ny < 0 ? -nz : nz);
      if (rest > start || rest < best - 0.01) continue;
      // The edge of a stair belongs to its tread and its riser: use the tread.
      if (found && rest < best + 0.01 && level <= this.footing.level) continue;
      best = Math.max(best, rest);
      found = true;
      this.footing.y = best - radius;
      this.footing.level = level;
      this.footing.normalX = ny < 0 ? -nx : nx;
      this.footing.normalZ = ny < 0 ? -nz : nz;
      this.footing.key = this.#near.keys[i]!;
    }
    return found;
  }

  /** Whether a gathered triangle crosses the line between two points. */
  cuts(ox: number, oy: number, oz: number, tx: number, ty: number, tz: number): boolean {
    const dx = tx - ox;
    const dy = ty - oy;
    const dz = tz - oz;
    const t = this.#near.corners;
    for (let i = 0; i < this.#near.count; i++) {
      const at = i * 9;
      const e1x = t[at + 3]! - t[at]!;
      const e1y = t[at + 4]! - t[at + 1]!;
      const e1z = t[at + 5]! - t[at + 2]!;
      const e2x = t[at + 6]! - t[at]!;
      const e2y = t[at + 7]! - t[at + 1]!;
      const e2z = t[at + 8]! - t[at + 2]!;
      const px = dy * e2z - dz * e2y;
      const py = dz * e2x - dx * e2z;
      const pz = dx * e2y - dy * e2x;
      const det = e1x * px + e1y * py + e1z * pz;
      if (Math.abs(det) < 1e-14) continue;
      const sx = ox - t[at]!;
      const sy = oy - t[at + 1]!;
      const sz = oz - t[at + 2]!;
      const u = (sx * px + sy * py + sz * pz) / det;
      if (u < 0 || u > 1) continue;
      const qx = sy * e1z - sz * e1y;
      const qy = sz * e1x - sx * e1z;
      const qz = sx * e1y - sy * e1x;
      const v = (dx * qx + dy * qy + dz * qz) / det;
      if (v < 0 || u + v > 1) continue;
      const share = (e2x * qx + e2y * qy + e2z * qz) / det;
      if (share >= 0 && share <= 1) return true;
    }
    return false;
  }
}

/** Height of the ball's centre when it rests on the triangle after falling vertically; -Infinity if it misses. */
function restingHeight(
  t: Float64Array,
  at: number,
  x: number,
  z: number,
  radius: number,
  nx: number,
  ny: number,
  nz: number,
): number {
  const ax = t[at]!;
  const ay = t[at + 1]!;
  const az = t[at + 2]!;
  const bx = t[at + 3]!;
  const by = t[at + 4]!;
  const bz = t[at + 5]!;
  const cx = t[at + 6]!;
  const cy = t[at + 7]!;
  const cz = t[at + 8]!;
  const area = (bx - ax) * (cz - az) - (cx - ax) * (bz - az);
  if (ny > 1e-3 && Math.abs(area) > 1e-9) {
    const px = x - nx * radius;
    const pz = z - nz * radius;
    const u = ((px - ax) * (cz - az) - (cx - ax) * (pz - az)) / area;
    const v = ((bx - ax) * (pz - az) - (px - ax) * (bz - az)) / area;
    if (u >= 0 && v >= 0 && u + v <= 1) return ay + (by - ay) * u + (cy - ay) * v + ny * radius;
  }
  return Math.max(
    restOnEdge(ax, ay, az, bx, by, bz, x, z, radius),
    restOnEdge(bx, by, bz, cx, cy, cz, x, z, radius),
    restOnEdge(cx, cy, cz, ax, ay, az, x, z, radius),
  );
}

function restOnEdge(
  ax: number,
  ay: number,
  az: number,
  bx: number,
  by: number,
  bz: number,
  x: number,
  z: number,
  radius: number,
): number {
  const ex = bx - ax;
  const ey = by - ay;
  const ez = bz - az;
  const wx = x - ax;
  const wz = z - az;
  const squared = ex * ex + ey * ey + ez * ez;
  const flat = ex * ex + ez * ez;
  // The point of the edge that the ball touches: the one that lifts it highest.
  const along = (wx * ex + wz * ez) / (flat || 1);
  const aside = flat > 0 ? wx * wx + wz * wz - along * along * flat : wx * wx + wz * wz;
  let share = 0;
  if (flat > 1e-12) {
    if (aside > radius * radius) return -Infinity;
    share = along + (ey * Math.sqrt(radius * radius - aside)) / Math.sqrt(flat * squared);
  } else share = ey > 0 ? 1 : 0;
  share = Math.min(1, Math.max(0, share));
  const dx = wx - ex * share;
  const dz = wz - ez * share;
  const room = radius * radius - dx * dx - dz * dz;
  return room < 0 ? -Infinity : ay + ey * share + Math.sqrt(room);
}
