/**
 * Collision for large objects that are only temporarily at a place, such as a merchant's wagon: they are
 * solid only while the player is near.
 */

import type { Vec3 } from '../../core/units';
import type { SolidWorld } from '../../physics/solidWorld';

export interface GuardMesh {
  readonly positions: ArrayLike<number>;
  readonly indices: ArrayLike<number>;
}

export interface SiteGuard {
  /**
   * Whether the player is close enough. With `isIn` the distance can be larger, so that it does not switch
   * back and forth.
   */
  readonly site: (at: Vec3, player: Vec3, isIn: boolean) => boolean;
  readonly at: Vec3;
  /** Number of its current parking position; null while it moves or is gone. */
  colAt: number | null;
  /** The parking position at which it is solid now. */
  guard: number | null;
  readonly guardBucket: string;
  readonly matrix: ArrayLike<number>;
}

/**
 * Adds or removes the collision mesh. If `player` is null, it stays as it is, unless the object has started to
 * move.
 */
export function updateSiteGuardCollider(
  guard: SiteGuard,
  player: Vec3 | null,
  collider: Pick<SolidWorld, 'addMesh' | 'removeBucket'> | null,
  mesh: GuardMesh,
): void {
  if (!collider) return;
  const isIn = guard.guard !== null;
  const isWanted = guard.colAt !== null && (player ? guard.site(guard.at, player, isIn) : isIn);
  if (isWanted === isIn && (!isWanted || guard.guard === guard.colAt)) return;
  if (isIn) collider.removeBucket(guard.guardBucket);
  if (isWanted) collider.addMesh(guard.guardBucket, mesh.positions, mesh.indices, guard.matrix);
  guard.guard = isWanted ? guard.colAt : null;
}
