/** Turning, speed and obstacle avoidance of foes. */

import { clamp, yawBetween } from '../../core/maths/scalar';
import type { MutableVec3, Vec3 } from '../../core/units';
import { attributeOf } from '../../rules/character/attributes';
import type { Entity } from '../../rules/entity';
import { foeRow } from '../../rules/foes/foeTable';
import type { Battlefield } from '../battlefield';
import { MAX_STEP_HEIGHT } from './enemyMotor';
import { CLASSIC_UPDATE_INTERVAL } from './enemySenses';

/** Degrees per classic update. */
export const CLASSIC_TURN_DEG = 22;
/** Maximum angle to the direction of travel at which a foe starts walking. */
export const MOVE_YAW_GATE_DEG = 50;
/** Speed factor without a target. */
export const CORV_WALK_BASE = 0.42;
/** Distance in metres at which a place is reached. */
export const WALK_ARRIVE_M = 0.45;

/** How far ahead a foe checks for ground, and the maximum drop in metres. */
export const FALL_CHECK_AHEAD = 0.8;
export const FALL_CHECK_DROP = 2.4;
/** Metres after which the ground is taken for granted: farther than a foe runs until it looks again. */
const GROUND_M = 5;
/** Depth in metres from which people cannot stand. */
const DEEP_M = 1;

/**
 * Height below the body's centre and distance of the obstacle check; and the distance that must be free on a
 * detour.
 */
export const OBSTACLE_P1_BELOW_CENTRE = 0.35;
export const OBSTACLE_CHECK_DISTANCE = 1.1;
export const CLEAR_PATH_DEFAULT_DIST = 2.4;

/** Detours: duration in seconds, degrees between two attempts, and their number. */
export const DETOUR_TIMER = 0.9;
export const DETOUR_SWEEP_STEP_DEG = 35;
export const DETOUR_SWEEP_MAX_TRIES = 4;
/** Seconds on one side of an obstacle before the other one is tried. */
export const DETOUR_CLOCKWISE_TIMER = 5;

/** A body that something has held at less than this speed (m/s) for some seconds tries another way. */
const HELD = { speed: 0.4, seconds: 0.3 } as const;
/** Seconds after a detour in which the next one is still about the same obstacle. */
const SAME_OBSTACLE_S = 4;

const RADIANS = Math.PI / 180;

export function yawOf(dx: number, dz: number): number {
  return Math.atan2(dx, dz);
}

export function withinYaw(yaw: number, wanted: number, degrees: number): boolean {
  return Math.abs(yawBetween(yaw, wanted)) <= degrees * RADIANS;
}

/** The yaw after turning for some seconds. `quick` is a factor on the speed. */
export function turnTowards(yaw: number, wanted: number, seconds: number, quick = 1): number {
  const most = ((CLASSIC_TURN_DEG * RADIANS) / CLASSIC_UPDATE_INTERVAL) * seconds * quick;
  return yaw + clamp(yawBetween(yaw, wanted), -most, most);
}

/** Running speed in metres per second, with active effects. */
export function enemyMoveSpeed(entity: Entity): number {
  const born = entity.attributes.speed || 50;
  return foeRow(entity.careerIndex).speed * clamp(attributeOf(entity, 'speed') / born, 0.3, 1.6);
}

export interface Steered {
  readonly feet: Vec3;
  readonly radius: number;
  readonly height: number;
  readonly flies: boolean;
  readonly swims: boolean;
  readonly opensDoors: boolean;
  readonly velX: number;
  readonly velZ: number;
  readonly collidedSides: boolean;
}

const from: MutableVec3 = [0, 0, 0];
const way: MutableVec3 = [0, 0, 0];

/**
 * Metres between two points of a staircase at which its height is measured, metres after which the rest is taken for
 * granted, and the steepest that is climbed.
 */
const TREAD = 0.2;
const MEASURED_M = 2;
const STEEPEST = 1.2;
const step: MutableVec3 = [0, 0, 0];

/** Height of the floor at a distance along the way, between two heights; NaN for none. */
function floorAt(distance: number, bottom: number, top: number, { collider }: Battlefield): number {
  step[0] = from[0] + way[0] * distance;
  step[1] = top;
  step[2] = from[2] + way[2] * distance;
  const depth = collider.raycast(step, DOWN, top - bottom);
  return Number.isFinite(depth) ? top - depth : Number.NaN;
}

/** Whether what a ray has met at `met` metres is a staircase or a slope that a body with these feet can climb. */
function canClimb(met: number, distance: number, feet: number, field: Battlefield): boolean {
  const bottom = feet - MAX_STEP_HEIGHT;
  const end = Math.min(distance, met + MEASURED_M);
  let at = Math.max(0, met - TREAD);
  let floor = floorAt(at, bottom, from[1], field);
  while (at < end) {
    if (!(floor - feet <= at * STEEPEST + MAX_STEP_HEIGHT)) return false;
    step[1] = floor + MAX_STEP_HEIGHT;
    if (Number.isFinite(field.collider.raycast(step, way, TREAD))) return false;
    at += TREAD;
    floor = floorAt(at, bottom, floor + MAX_STEP_HEIGHT, field);
  }
  return true;
}

/** Whether the way is free for the whole width of the body, and has ground. Doors that it can open do not count. */
export function isFree(body: Steered, yaw: number, distance: number, field: Battlefield): boolean {
  const { collider } = field;
  const sin = Math.sin(yaw);
  const cos = Math.cos(yaw);
  way[0] = sin;
  way[1] = 0;
  way[2] = cos;
  const { feet, radius } = body;
  from[1] = feet[1] + Math.max(0.55, body.height / 2 - OBSTACLE_P1_BELOW_CENTRE);
  const walks = !body.flies && !body.swims;
  let climbs = false;
  for (let side = -1; side <= 1; side += 2) {
    from[0] = feet[0] + cos * side * radius * 0.9;
    from[2] = feet[2] - sin * side * radius * 0.9;
    const { dist, key } = collider.raycastHit(from, way, distance + radius);
    if (!Number.isFinite(dist) || (body.opensDoors && key !== null && field.isOpenable(key))) continue;
    climbs = walks && canClimb(dist, distance + radius, feet[1], field);
    if (!climbs) return false;
  }
  if (climbs) return true;
  return hasGround(body, yaw, distance, field);
}

/** Whether feet at this position are in deep water, where only swimmers belong. */
export function isInDeepWater(field: Pick<Battlefield, 'waterAt'>, [x, y, z]: Vec3): boolean {
  const surface = field.waterAt(x, z);
  return surface !== null && surface - y > DEEP_M;
}

/** Whether a walking body meets no drop and no deep water for some metres. One that is in deep water may come out. */
export function hasGround(body: Steered, yaw: number, distance: number, field: Battlefield): boolean {
  if (body.flies || body.swims) return true;
  const { feet, radius } = body;
  way[0] = Math.sin(yaw);
  way[2] = Math.cos(yaw);
  from[0] = feet[0];
  from[2] = feet[2];
  const end = Math.min(distance, GROUND_M);
  let floor = feet[1];
  let next = radius + FALL_CHECK_AHEAD;
  for (let at = next; ; at += next) {
    floor = floorAt(at, floor - FALL_CHECK_DROP, floor + MAX_STEP_HEIGHT + next * STEEPEST, field);
    if (Number.isNaN(floor)) return false;
    step[1] = floor;
    if (isInDeepWater(field, step) && !isInDeepWater(field, feet)) return false;
    if (at >= end) return true;
    next = FALL_CHECK_AHEAD;
  }
}

const DOWN: Vec3 = [0, -1, 0];

/** Steps and sides of the directions to try: the nearest first, or all on the same side first. */
const TRIES = Array.from({ length: DETOUR_SWEEP_MAX_TRIES }, (_, index) => index + 1);
const NEAREST = TRIES.flatMap((tries) => [[tries, 1] as const, [tries, -1] as const]);
const ALONG = NEAREST.toSorted(([, a], [, b]) => b - a);

/** Avoids an obstacle by staying on one side of it for a while. */
export class Detour {
  #left = Number.NEGATIVE_INFINITY;
  #yaw = 0;
  #side = 1;
  #sideLeft = 0;
  /** Doubles with each change of side, so that a foe also gets around a long wall. */
  #sideTime = 0;
  #heldFor = 0;
  #wasHeld = false;
  #timesHeld = 0;

  /** The yaw to use; `wanted` if that way is free, or known to be. */
  choose(body: Steered, wanted: number, seconds: number, field: Battlefield, isKnown: boolean): number {
    this.#left -= seconds;
    this.#sideLeft -= seconds;
    const isDetour = this.#left > 0 && (this.#wasHeld || !isKnown);
    if (isDetour && hasGround(body, this.#yaw, 0, field)) return this.#yaw;
    // The rays of `isFree` pass under tables and rails, which stop the body.
    const isSlow = Math.hypot(body.velX, body.velZ) < HELD.speed;
    this.#heldFor = body.collidedSides && isSlow ? this.#heldFor + seconds : 0;
    const isHeld = this.#heldFor > HELD.seconds;
    if (!isHeld && (isKnown || isFree(body, wanted, OBSTACLE_CHECK_DISTANCE, field))) return wanted;
    const goesOn = this.#left > -SAME_OBSTACLE_S;
    this.#wasHeld = isHeld;
    this.#timesHeld = isHeld && goesOn ? this.#timesHeld + 1 : 1;
    if (!goesOn) this.#sideLeft = this.#sideTime = DETOUR_CLOCKWISE_TIMER;
    else if (this.#sideLeft <= 0) {
      this.#side = -this.#side;
      this.#sideLeft = this.#sideTime *= 2;
    }
    const step = DETOUR_SWEEP_STEP_DEG * RADIANS;
    for (const [tries, turn] of goesOn ? ALONG : NEAREST) {
      const yaw = wanted + tries * step * this.#side * turn;
      if ((isHeld && tries === 1) || !isFree(body, yaw, CLEAR_PATH_DEFAULT_DIST / 2, field)) continue;
      this.#side *= turn;
      this.#yaw = yaw;
      this.#left = DETOUR_TIMER * this.#timesHeld;
      return yaw;
    }
    return wanted;
  }
}
