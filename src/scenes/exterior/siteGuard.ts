/**
 * Something large that stands at a place only for a while, as a merchant's wagon does: it is solid for whoever comes near
 * it, and for nobody else.
 */

import type { Vec3 } from '../../core/units';
import type { SolidWorld } from '../../physics/solidWorld';

export interface GuardMesh {
  readonly positions: ArrayLike<number>;
  readonly indices: ArrayLike<number>;
}

export interface SiteGuard {
  /** Whether the player is so near to it that it has to be solid; it may ask for more of somebody who comes than of who leaves. */
  readonly site: (at: Vec3, player: Vec3, isIn: boolean) => boolean;
  readonly at: Vec3;
  /** Counts the spots where it came to stand; null while it moves, or is gone. */
  colAt: number | null;
  /** The spot at which it is solid now. */
  guard: number | null;
  readonly guardBucket: string;
  readonly matrix: ArrayLike<number>;
}

/** Without a player near whom it could stand it stays as it is. */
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
