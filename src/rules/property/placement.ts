/** Where a piece may stand: the kind of surface that it wants, and room for those who walk by. */

import type { Vec3 } from '../../core/units';
import type { Stand } from './furnishings';

/** Steepness from which a surface is a wall, and no longer a floor or a ceiling. */
const LEVEL = 0.7;

export type Surface = 'up' | 'wall' | 'down';
export const surfaceOf = ([, y]: Vec3): Surface => (y > LEVEL ? 'up' : y < -LEVEL ? 'down' : 'wall');

/** Whether a piece goes on a surface; one that stands may be pointed at a wall, and stands before it. */
export function goesOn(stands: Stand, surface: Surface, onFurniture: boolean): boolean {
  if (stands === 'wall') return surface === 'wall';
  if (stands === 'ceiling') return surface === 'down';
  return surface !== 'down' && !(stands === 'floor' && onFurniture);
}

/** Metres that are left free around people, and around places where a quest may want somebody. */
const ELBOW_ROOM = 0.8;
const STOREY = 2;

/** True for a place where somebody stands or will have to; who is a storey away is not in the way. */
export const isInTheWay = ([x, y, z]: Vec3, kept: Iterable<Vec3>): boolean =>
  [...kept].some(([kx, ky, kz]) => Math.abs(ky - y) < STOREY && Math.hypot(kx - x, kz - z) < ELBOW_ROOM);
