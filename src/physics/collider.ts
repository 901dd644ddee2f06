/** Collision queries of a scene. All lengths are in metres. */

import type { Vec3 } from '../core/units';

export interface RayHit {
  /** Infinity if nothing is hit within the distance. */
  readonly dist: number;
  readonly normal: Vec3;
  /** Key of the bucket with the hit triangle. */
  readonly key: string | null;
  /** The ray hit the back of a face. */
  readonly back: boolean;
}

export interface SphereOverlap {
  /** Unit vector that leads the sphere out. */
  readonly normal: Vec3;
  readonly depth: number;
  readonly key: string | null;
}

export interface ColliderQueries {
  raycast(origin: Vec3, direction: Vec3, maxDistance: number): number;
  raycastHit(origin: Vec3, direction: Vec3, maxDistance: number): RayHit;
  sphereOverlaps(centre: Vec3, radius: number): readonly SphereOverlap[];
}

export interface SceneCollider extends ColliderQueries {
  /** Adds triangles to the bucket `key`, transformed by a column-major 4 x 4 matrix and then translated. */
  addMesh(
    key: string,
    positions: ArrayLike<number>,
    indices: ArrayLike<number>,
    matrix: ArrayLike<number>,
    translation?: Vec3,
  ): void;
  removeBucket(key: string): void;
}
