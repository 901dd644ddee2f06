/** Where a piece of furniture can be placed: on the right surface, and away from people. */

import type { Vec3 } from '../../core/units';
import type { Stand } from './furnishings';

/** Minimum vertical part of the normal for a floor or ceiling; otherwise the surface is a wall. */
const LEVEL = 0.7;

export type Surface = 'up' | 'wall' | 'down';
export const surfaceOf = ([, y]: Vec3): Surface => (y > LEVEL ? 'up' : y < -LEVEL ? 'down' : 'wall');

/**
 * Whether a piece can be placed on a surface. A standing piece can be aimed at a wall and is placed in front
 * of it.
 */
export function goesOn(stands: Stand, surface: Surface, onFurniture: boolean): boolean {
  if (stands === 'wall') return surface === 'wall';
  if (stands === 'ceiling') return surface === 'down';
  return surface !== 'down' && !(stands === 'floor' && onFurniture);
}

/** Metres that must be free around people, and around places where quests may put them. */
const ELBOW_ROOM = 0.8;
const STOREY = 2;

/** Whether a position is too close to a person or a reserved place on the same storey. */
export const isInTheWay = ([x, y, z]: Vec3, kept: Iterable<Vec3>): boolean =>
  [...kept].some(([kx, ky, kz]) => Math.abs(ky - y) < STOREY && Math.hypot(kx - x, kz - z) < ELBOW_ROOM);
