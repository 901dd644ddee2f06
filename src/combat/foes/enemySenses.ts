/** Sight and hearing of foes. Metres and degrees. */

import type { Vec3 } from '../../core/units';
import type { ColliderQueries } from '../../physics/collider';
import { isAffected } from '../../rules/character/attributes';
import type { Fighter } from '../battlefield';

/** Seconds. Some values are counted in updates of this length. */
export const CLASSIC_UPDATE_INTERVAL = 1 / 16;
/** Such updates between two checks of the surroundings. */
export const SENSES_INTERVAL_UNITS = 3;

export const SIGHT_RADIUS = 26;
export const HEARING_RADIUS = 11;
/** Wider than a human's, because movement is noticed from the side. */
export const FIELD_OF_VIEW = 190;
/** Eye height as a fraction of the foe's height. */
export const EYE_FRAC = 0.88;
/** Giants are taller than many rooms: their eyes must not be above the ceiling. */
const MAX_EYE_M = 1.75;
/** Checks for which a foe still knows the position of a target that is out of sight. */
export const LAST_HAD_LOS_TICKS = 8;
/** Checks without sight of the target after which a foe stops searching. */
export const GIVE_UP_TICKS = 70;
/** At this distance in metres, stealth has no effect. */
export const STEALTH_MAX_DISTANCE = 1.6;

/** Factor on the hearing distance through walls. */
const THROUGH_WALLS = 0.5;

export const eyeHeight = ({ feet, height, controllerHeight = height }: Fighter): number =>
  feet[1] + Math.min(MAX_EYE_M, controllerHeight * EYE_FRAC);

/** Foes do not search for invisible targets. */
export const blockedByIllusionEffect = (target: Fighter): boolean =>
  isAffected(target.entity, 'invisibility');

/** Whether somebody faces away from a point. */
export function isBackFacing(yaw: number, feet: Vec3, from: Vec3): boolean {
  return Math.sin(yaw) * (from[0] - feet[0]) + Math.cos(yaw) * (from[2] - feet[2]) < 0;
}

const eye: [number, number, number] = [0, 0, 0];
const way: [number, number, number] = [0, 0, 0];

/** Whether one fighter can see the head or the chest of another. */
export function hasLineOfSight(
  collider: Pick<ColliderQueries, 'raycast'>,
  from: Fighter,
  to: Fighter,
): boolean {
  eye[0] = from.feet[0];
  eye[1] = eyeHeight(from);
  eye[2] = from.feet[2];
  way[0] = to.feet[0] - eye[0];
  way[2] = to.feet[2] - eye[2];
  for (const share of [EYE_FRAC, 0.5]) {
    way[1] = to.feet[1] + to.height * share - eye[1];
    const distance = Math.hypot(way[0], way[1], way[2]);
    if (distance < 0.01 || !(collider.raycast(eye, way, distance) < distance - 0.05)) return true;
  }
  return false;
}

/** `radius` is the distance at which the foe can see this target now. */
export function canSeeTarget(
  collider: Pick<ColliderQueries, 'raycast'>,
  foe: Fighter & { readonly yaw: number },
  target: Fighter,
  radius: number,
): boolean {
  const dx = target.feet[0] - foe.feet[0];
  const dz = target.feet[2] - foe.feet[2];
  const distance = Math.hypot(dx, target.feet[1] - foe.feet[1], dz);
  if (blockedByIllusionEffect(target)) return false;
  if (distance > Math.max(radius, STEALTH_MAX_DISTANCE)) return false;
  const ahead = dx * Math.sin(foe.yaw) + dz * Math.cos(foe.yaw);
  const flat = Math.hypot(dx, dz);
  const inView = ahead >= flat * Math.cos((FIELD_OF_VIEW * Math.PI) / 360);
  return (inView || distance <= STEALTH_MAX_DISTANCE) && hasLineOfSight(collider, foe, target);
}

/** `noise` is a factor on the distance at which the target can be heard. */
export function canHearTarget(
  collider: Pick<ColliderQueries, 'raycast'>,
  foe: Fighter,
  target: Fighter,
  noise: number,
): boolean {
  const { feet } = target;
  const distance = Math.hypot(feet[0] - foe.feet[0], (feet[1] - foe.feet[1]) * 2, feet[2] - foe.feet[2]);
  const reach = HEARING_RADIUS * noise;
  if (distance > reach) return false;
  return distance <= reach * THROUGH_WALLS || hasLineOfSight(collider, foe, target);
}
