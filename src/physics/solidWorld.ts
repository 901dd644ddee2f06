/** All solid geometry of a scene: buckets of triangles that can be added and removed, and the ground. */

import type { PositionHolder } from '../core/floatingOrigin';
import { lengthOf } from '../core/maths/scalar';
import type { Vec3 } from '../core/units';
import type { RayHit, SceneCollider, SphereOverlap } from './collider';
import { type BucketGrid, type ColliderBox, colliderBuckets, type EmptyBucketGrid } from './colliderBuckets';
import type { HeightField } from './heightField';
import { TriangleGrid } from './triangleGrid';
import { faceNormal, nearestOnTriangle, TriangleList } from './triangles';

/** Metres added around a moving object, so that its next small movement does not change the grid of buckets. */
const MARGIN_M = 0.75;
/** The grid is rebuilt when more buckets than this are outside of it: a town is added house by house. */
const MAX_LATE_BUCKETS = 64;

/** Positions are in the collider's own frame, which stays fixed when the origin moves. */
class Bucket implements ColliderBox {
  readonly rayOnly = false;
  x0 = Infinity;
  x1 = -Infinity;
  z0 = Infinity;
  z1 = -Infinity;
  x = 0;
  y = 0;
  z = 0;
  /** Meshes added since the last query. */
  pending: Float32Array[] = [];
  grid: TriangleGrid | null = null;
  stamp = 0;
  /** Added, or grown, after the grid of buckets was built. */
  late = false;

  constructor(readonly key: string) {}

  get empty(): boolean {
    return this.grid === null && this.pending.length === 0;
  }

  /** Builds the triangle grid. Done on demand, as most buckets are complete before the first query. */
  ready(): TriangleGrid | null {
    if (this.pending.length > 0) {
      if (this.grid) this.pending.unshift(this.grid.triangles);
      const all = new Float32Array(this.pending.reduce((sum, part) => sum + part.length, 0));
      let at = 0;
      for (const part of this.pending) {
        all.set(part, at);
        at += part.length;
      }
      this.pending = [];
      this.grid = new TriangleGrid(all);
    }
    return this.grid;
  }
}

export class SolidWorld implements SceneCollider, PositionHolder {
  readonly #buckets = new Map<string, Bucket>();
  readonly #fields = new Map<string, HeightField>();
  /** `#fields` as an array, for the many queries of a frame. */
  #grounds: readonly HeightField[] = [];
  #grid: BucketGrid<Bucket> | EmptyBucketGrid | null = null;
  /** Buckets that the grid does not contain. */
  #late: Bucket[] = [];
  readonly #near = new TriangleList();
  #stamp = 0;
  /** Shift of the current origin against the collider's own frame. */
  #sx = 0;
  #sz = 0;
  // Result of the last ray.
  #hitBucket: Bucket | null = null;
  #hitField: HeightField | null = null;
  #hitTriangle = 0;
  #hitBack = false;

  offsetOrigin(dx: number, dz: number): void {
    this.#sx += dx;
    this.#sz += dz;
  }

  addMesh(
    key: string,
    positions: ArrayLike<number>,
    indices: ArrayLike<number>,
    matrix: ArrayLike<number>,
    translation: Vec3 = [0, 0, 0],
  ): void {
    let bucket = this.#buckets.get(key);
    if (!bucket) {
      bucket = new Bucket(key);
      this.#buckets.set(key, bucket);
    }
    if (bucket.empty) {
      bucket.x = translation[0] + matrix[12]! - this.#sx;
      bucket.y = translation[1] + matrix[13]!;
      bucket.z = translation[2] + matrix[14]! - this.#sz;
    }
    const tx = translation[0] + matrix[12]! - this.#sx - bucket.x;
    const ty = translation[1] + matrix[13]! - bucket.y;
    const tz = translation[2] + matrix[14]! - this.#sz - bucket.z;
    const placed = new Float32Array(indices.length * 3);
    let x0 = Infinity;
    let x1 = -Infinity;
    let z0 = Infinity;
    let z1 = -Infinity;
    for (let i = 0; i < indices.length; i++) {
      const at = indices[i]! * 3;
      const px = positions[at]!;
      const py = positions[at + 1]!;
      const pz = positions[at + 2]!;
      const x = matrix[0]! * px + matrix[4]! * py + matrix[8]! * pz + tx;
      const z = matrix[2]! * px + matrix[6]! * py + matrix[10]! * pz + tz;
      placed[i * 3] = x;
      placed[i * 3 + 1] = matrix[1]! * px + matrix[5]! * py + matrix[9]! * pz + ty;
      placed[i * 3 + 2] = z;
      if (x < x0) x0 = x;
      if (x > x1) x1 = x;
      if (z < z0) z0 = z;
      if (z > z1) z1 = z;
    }
    if (placed.length === 0) return;
    bucket.pending.push(placed);
    this.#makeRoom(bucket, x0 + bucket.x, x1 + bucket.x, z0 + bucket.z, z1 + bucket.z);
  }

  /** A door that swings within its previous box does not change the grid of buckets. */
  #makeRoom(bucket: Bucket, x0: number, x1: number, z0: number, z1: number): void {
    if (x0 >= bucket.x0 && x1 <= bucket.x1 && z0 >= bucket.z0 && z1 <= bucket.z1) return;
    bucket.x0 = Math.min(bucket.x0, x0 - MARGIN_M);
    bucket.x1 = Math.max(bucket.x1, x1 + MARGIN_M);
    bucket.z0 = Math.min(bucket.z0, z0 - MARGIN_M);
    bucket.z1 = Math.max(bucket.z1, z1 + MARGIN_M);
    if (bucket.late) return;
    bucket.late = true;
    this.#late.push(bucket);
  }

  /**
   * Builds a bucket's triangle grid now, so that it does not slow down the first query. Returns false if that was done
   * before.
   */
  prepare(key: string): boolean {
    const bucket = this.#buckets.get(key);
    if (!bucket || bucket.pending.length === 0) return false;
    bucket.ready();
    return true;
  }

  /**
   * The bucket's box stays in the grid until the next rebuild: most buckets are added again at once, slightly moved.
   */
  removeBucket(key: string): void {
    const bucket = this.#buckets.get(key);
    if (!bucket) return;
    bucket.grid = null;
    bucket.pending = [];
  }

  /** Moves a bucket vertically: floating things follow every wave. */
  liftBucket(key: string, by: number): void {
    const bucket = this.#buckets.get(key);
    if (bucket) bucket.y += by;
  }

  /** Adds a field of ground. Its position is given in the current frame. */
  addGround(key: string, field: HeightField): void {
    field.x -= this.#sx;
    field.z -= this.#sz;
    this.#fields.set(key, field);
    this.#grounds = [...this.#fields.values()];
  }

  removeGround(key: string): void {
    this.#fields.delete(key);
    this.#grounds = [...this.#fields.values()];
  }

  /** Height of the ground without objects, or NaN where there is none. */
  groundHeight(x: number, z: number): number {
    const fx = x - this.#sx;
    const fz = z - this.#sz;
    for (const field of this.#grounds) {
      if (field.covers(fx, fz)) return field.heightAt(fx, fz);
    }
    return Number.NaN;
  }

  #bucketGrid(): BucketGrid<Bucket> | EmptyBucketGrid {
    if (this.#grid && this.#late.length <= MAX_LATE_BUCKETS) return this.#grid;
    for (const [key, bucket] of this.#buckets) if (bucket.empty) this.#buckets.delete(key);
    for (const bucket of this.#late) bucket.late = false;
    this.#late = [];
    this.#grid = colliderBuckets([...this.#buckets.values()]);
    return this.#grid;
  }

  raycast(origin: Vec3, direction: Vec3, maxDistance: number): number {
    const length = lengthOf(lengthOf(direction[0], direction[1]), direction[2]);
    if (!(length > 0)) return Infinity;
    const dx = direction[0] / length;
    const dy = direction[1] / length;
    const dz = direction[2] / length;
    const ox = origin[0] - this.#sx;
    const oy = origin[1];
    const oz = origin[2] - this.#sz;
    this.#hitBucket = null;
    this.#hitField = null;
    let nearest = this.#rayThroughBuckets(ox, oy, oz, dx, dy, dz, maxDistance);
    // A cheap box test skips buckets beside a short ray. An endless ray skips none.
    const toX = ox + dx * nearest;
    const toZ = oz + dz * nearest;
    const west = Math.min(ox, toX);
    const east = Math.max(ox, toX);
    const south = Math.min(oz, toZ);
    const north = Math.max(oz, toZ);
    for (const bucket of this.#late) {
      if (bucket.stamp === this.#stamp || bucket.x0 > east || bucket.x1 < west) continue;
      if (bucket.z0 > north || bucket.z1 < south) continue;
      if (isOnWay(bucket, ox, oz, dx, dz, nearest)) {
        nearest = this.#meet(bucket, ox, oy, oz, dx, dy, dz, nearest);
      }
    }
    for (const field of this.#grounds) {
      if (field.x > east || field.x + field.extent < west) continue;
      if (field.z > north || field.z + field.extent < south) continue;
      const distance = field.raycast(ox, oy, oz, dx, dy, dz, nearest);
      if (distance >= nearest) continue;
      nearest = distance;
      this.#hitField = field;
      this.#hitBucket = null;
    }
    return this.#hitBucket || this.#hitField ? nearest : Infinity;
  }

  /** Tests the buckets along the ray, nearest first. */
  #rayThroughBuckets(
    ox: number,
    oy: number,
    oz: number,
    dx: number,
    dy: number,
    dz: number,
    limit: number,
  ): number {
    const grid = this.#bucketGrid();
    const stamp = ++this.#stamp;
    if (!grid.buckets) return limit;
    const { x0, z0, b, bx, bz } = grid;
    let enter = 0;
    let leave = limit;
    if (dx !== 0) {
      const a = (x0 - ox) / dx;
      const c = (x0 + bx * b - ox) / dx;
      enter = Math.max(enter, Math.min(a, c));
      leave = Math.min(leave, Math.max(a, c));
    } else if (ox < x0 || ox > x0 + bx * b) return limit;
    if (dz !== 0) {
      const a = (z0 - oz) / dz;
      const c = (z0 + bz * b - oz) / dz;
      enter = Math.max(enter, Math.min(a, c));
      leave = Math.min(leave, Math.max(a, c));
    } else if (oz < z0 || oz > z0 + bz * b) return limit;
    if (enter > leave) return limit;

    let column = Math.min(bx - 1, Math.max(0, Math.floor((ox + dx * enter - x0) / b)));
    let row = Math.min(bz - 1, Math.max(0, Math.floor((oz + dz * enter - z0) / b)));
    let tx = dx === 0 ? Infinity : (x0 + (column + (dx > 0 ? 1 : 0)) * b - ox) / dx;
    let tz = dz === 0 ? Infinity : (z0 + (row + (dz > 0 ? 1 : 0)) * b - oz) / dz;
    const deltaX = Math.abs(b / dx);
    const deltaZ = Math.abs(b / dz);
    let nearest = limit;
    for (;;) {
      const bucketsHere = grid.buckets[row * bx + column];
      if (bucketsHere) {
        for (const bucket of bucketsHere) {
          if (bucket.stamp !== stamp) nearest = this.#meet(bucket, ox, oy, oz, dx, dy, dz, nearest);
        }
      }
      if (Math.min(tx, tz) > nearest) return nearest;
      if (tx < tz) {
        column += dx > 0 ? 1 : -1;
        if (column < 0 || column >= bx) return nearest;
        tx += deltaX;
      } else {
        row += dz > 0 ? 1 : -1;
        if (row < 0 || row >= bz) return nearest;
        tz += deltaZ;
      }
    }
  }

  /** Tests one bucket; returns the distance to the hit, or `limit`. */
  #meet(
    bucket: Bucket,
    ox: number,
    oy: number,
    oz: number,
    dx: number,
    dy: number,
    dz: number,
    limit: number,
  ): number {
    bucket.stamp = this.#stamp;
    const triangles = bucket.ready();
    if (!triangles) return limit;
    const distance = triangles.raycast(ox - bucket.x, oy - bucket.y, oz - bucket.z, dx, dy, dz, limit);
    if (distance >= limit) return limit;
    this.#hitBucket = bucket;
    this.#hitTriangle = triangles.hitTriangle;
    this.#hitBack = triangles.hitBack;
    return distance;
  }

  raycastHit(origin: Vec3, direction: Vec3, maxDistance: number): RayHit {
    const dist = this.raycast(origin, direction, maxDistance);
    const bucket = this.#hitBucket;
    if (bucket) {
      const normal = faceNormal(bucket.ready()!.triangles, this.#hitTriangle * 9);
      return { dist, normal, key: bucket.key, back: this.#hitBack };
    }
    const field = this.#hitField;
    if (field) {
      const normal: Vec3 = [field.hitNormalX, field.hitNormalY, field.hitNormalZ];
      const back = direction[0] * normal[0] + direction[1] * normal[1] + direction[2] * normal[2] > 0;
      return { dist, normal, key: null, back };
    }
    return { dist, normal: [0, 0, 0], key: null, back: false };
  }

  sphereOverlaps([x, y, z]: Vec3, radius: number): readonly SphereOverlap[] {
    const near = this.#near;
    near.begin(x - radius, y - radius, z - radius, x + radius, y + radius, z + radius);
    this.gather(near);
    const found: SphereOverlap[] = [];
    for (let i = 0; i < near.count; i++) {
      const point = nearestOnTriangle(x, y, z, near.corners, i * 9);
      const dx = x - point[0];
      const dy = y - point[1];
      const dz = z - point[2];
      const distance = Math.hypot(dx, dy, dz);
      if (distance >= radius) continue;
      const normal: Vec3 =
        distance > 1e-6 ? [dx / distance, dy / distance, dz / distance] : faceNormal(near.corners, i * 9);
      found.push({ normal, depth: radius - distance, key: near.keys[i]! });
    }
    return found;
  }

  /** Collects the triangles that touch the list's box, for the collision of a body. Returns their number. */
  gather(into: TriangleList): number {
    const { box } = into;
    const grid = this.#bucketGrid();
    const stamp = ++this.#stamp;
    const west = box[0]! - this.#sx;
    const east = box[3]! - this.#sx;
    const south = box[2]! - this.#sz;
    const north = box[5]! - this.#sz;
    if (grid.buckets) {
      const column0 = Math.max(0, Math.floor((west - grid.x0) / grid.b));
      const column1 = Math.min(grid.bx - 1, Math.floor((east - grid.x0) / grid.b));
      const row0 = Math.max(0, Math.floor((south - grid.z0) / grid.b));
      const row1 = Math.min(grid.bz - 1, Math.floor((north - grid.z0) / grid.b));
      for (let row = row0; row <= row1; row++) {
        for (let column = column0; column <= column1; column++) {
          const here = grid.buckets[row * grid.bx + column];
          if (!here) continue;
          for (const bucket of here) {
            if (bucket.stamp === stamp || bucket.x0 > east || bucket.x1 < west) continue;
            if (bucket.z0 > north || bucket.z1 < south) continue;
            this.#gatherFrom(bucket, into);
          }
        }
      }
    }
    for (const bucket of this.#late) {
      if (bucket.stamp === stamp || bucket.x0 > east || bucket.x1 < west) continue;
      if (bucket.z0 > north || bucket.z1 < south) continue;
      this.#gatherFrom(bucket, into);
    }
    const { shift } = into;
    shift[0] = this.#sx;
    shift[1] = 0;
    shift[2] = this.#sz;
    for (const field of this.#grounds) {
      if (east < field.x || west > field.x + field.extent) continue;
      if (north < field.z || south > field.z + field.extent) continue;
      field.gather(into);
    }
    return into.count;
  }

  #gatherFrom(bucket: Bucket, into: TriangleList): void {
    bucket.stamp = this.#stamp;
    const { shift } = into;
    shift[0] = bucket.x + this.#sx;
    shift[1] = bucket.y;
    shift[2] = bucket.z + this.#sz;
    bucket.ready()?.gather(bucket.key, into);
  }
}

/** Whether a ray crosses a box within a distance, seen from above. */
function isOnWay(box: ColliderBox, ox: number, oz: number, dx: number, dz: number, limit: number): boolean {
  let enter = 0;
  let leave = limit;
  if (dx !== 0) {
    const a = (box.x0 - ox) / dx;
    const b = (box.x1 - ox) / dx;
    enter = Math.max(enter, Math.min(a, b));
    leave = Math.min(leave, Math.max(a, b));
  } else if (ox < box.x0 || ox > box.x1) return false;
  if (dz !== 0) {
    const a = (box.z0 - oz) / dz;
    const b = (box.z1 - oz) / dz;
    enter = Math.max(enter, Math.min(a, b));
    leave = Math.min(leave, Math.max(a, b));
  } else if (oz < box.z0 || oz > box.z1) return false;
  return enter <= leave;
}
