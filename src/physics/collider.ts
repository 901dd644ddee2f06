/** What a scene's solid things answer to whoever walks, looks, shoots or falls. Metres throughout. */

import type { Vec3 } from '../core/units';

export interface RayHit {
  /** Not finite when nothing is hit within the distance. */
  readonly dist: number;
  readonly normal: Vec3;
  /** The bucket that the struck thing was added under. */
  readonly key: string | null;
  /** The ray struck the back of a face. */
  readonly back: boolean;
}

export interface SphereOverlap {
  /** Direction to push the sphere out, of length 1. */
  readonly normal: Vec3;
  readonly depth: number;
  readonly key: string | null;
}

export interface ColliderQueries {
  raycast(origin: Vec3, direction: Vec3, maxDistance: number): number;
  raycastHit(origin: Vec3, direction: Vec3, maxDistance: number): RayHit;
  surfaceHit(from: Vec3, direction: Vec3, distance: number): { readonly dist: number } | null;
  sphereOverlaps(centre: Vec3, radius: number): readonly SphereOverlap[];
}

export interface SceneCollider extends ColliderQueries {
  /** Adds triangles under a key, placed by a column-major 4 x 4 matrix and then moved. */
  addMesh(
    key: string,
    positions: ArrayLike<number>,
    indices: ArrayLike<number>,
    matrix: ArrayLike<number>,
    translation?: Vec3,
  ): void;
  removeBucket(key: string): void;
}
