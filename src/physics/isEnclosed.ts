/** Tests whether a point is inside a solid object: then all faces around it show their back. */

import type { Vec3 } from '../core/units';
import type { ColliderQueries } from './collider';

/** Start the rays this many metres above the point, so that the surface below it does not count. */
const PROBE_LIFT_M = 0.5;
const PROBE_REACH_M = 4;
/** Enough for the top of a city wall, which is long and hollow. */
const UP_REACH_M = 10;
const UP: Vec3 = [0, 1, 0];
const RING: readonly Vec3[] = Array.from({ length: 6 }, (_, i) => {
  const angle = (i * Math.PI) / 3 + 0.3;
  return [Math.sin(angle), 0, Math.cos(angle)];
});

export function isEnclosed(
  collider: Partial<ColliderQueries> | null | undefined,
  point: Vec3 | null | undefined,
): boolean {
  if (!point || !collider?.raycastHit || !collider.sphereOverlaps) return false;
  const origin: Vec3 = [point[0], point[1] + PROBE_LIFT_M, point[2]];
  const meetsBack = (direction: Vec3) => {
    const reach = direction === UP ? UP_REACH_M : PROBE_REACH_M;
    const hit = collider.raycastHit?.(origin, direction, reach);
    return hit?.back === true && Number.isFinite(hit.dist);
  };
  const needed = meetsBack(UP) ? 2 : RING.length;
  return RING.filter(meetsBack).length >= needed;
}
