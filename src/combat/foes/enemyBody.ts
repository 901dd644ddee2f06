/** A foe's body: size, movement, collisions with others, knockback and crouching. */

import { clamp } from '../../core/maths/scalar';
import type { MutableVec3, Vec3 } from '../../core/units';
import type { FoeAction } from '../../rules/combat/tells';
import type { Entity } from '../../rules/entity';
import { foeRow } from '../../rules/foes/foeTable';
import type { Battlefield, Fighter } from '../battlefield';
import { enemyBasics } from './enemyBasics';
import type { MovedBody } from './enemyMotor';
import { CLASSIC_UPDATE_INTERVAL } from './enemySenses';
import { withinYaw, yawOf } from './enemySteering';

/**
 * Share of the knockback speed left after one CLASSIC_UPDATE_INTERVAL: 4 becomes 2.2, then 1.21.
 */
export const KNOCKBACK_DECAY_PER_CLASSIC = 0.55;
/** Metres per second above which a knocked back foe can do nothing else. */
export const KNOCKBACK_HURT_THRESHOLD = 0.9;
export const KNOCKBACK_MOTION_CAP = 7;
/**
 * Higher than the motion cap, so a push stored at 9 moves the foe at a steady 7 until decay brings
 * it below that.
 */
export const KNOCKBACK_STORE_CAP = 9;

/** Foes taller than this crouch when they run into a low door. */
const CROUCHING_FROM_HEIGHT = 1.65;
export const DOOR_CROUCHING_HEIGHT = 1.55;
export const HEIGHT_CHANGE_SECONDS = 1.2;

/** Minimum distance between two foes in metres, and the speed that pushes them apart. */
const MIN_GAP_M = 0.3;
const PUSH_SPEED = 9;
/** Reused for every result. */
const pushResult: [x: number, z: number] = [0, 0];
const STILL = [0, 0] as const;

/**
 * Keeps velocity and collider height but never changes feet itself. Subclasses pick reels, stop or
 * drive for a step, and each of these writes the velocity fields.
 */
export class FoeBody implements Fighter, MovedBody {
  readonly feet: MutableVec3;
  yaw: number;
  velX = 0;
  velY = 0;
  velZ = 0;
  moving = false;
  isGrounded = false;
  groundKey: string | null = null;
  readonly flies: boolean;
  readonly swims: boolean;
  readonly opensDoors: boolean;
  readonly height: number;
  readonly radius: number;
  /**
   * Drops while the foe crouches; height keeps the full value to return to.
   */
  controllerHeight: number;
  collidedSides = false;
  breaches = false;
  _resetHeight = false;
  _heightChangeTimer = 0;
  /** Height of the body's centre, where blows hit. */
  readonly centreOffset: number;
  /** The current attack, or the last one if it was not interrupted. */
  action: FoeAction | null = null;
  knockbackSpeed = 0;
  readonly knockbackDir: MutableVec3 = [0, 0, 0];

  constructor(
    readonly entity: Entity,
    feet: Vec3,
    yaw: number,
  ) {
    const row = foeRow(entity.careerIndex);
    const { radius, canFly, canSwim, canOpenDoors } = enemyBasics[row.id]!;
    // Copied, so that moving the foe does not change the caller's array.
    this.feet = [...feet];
    this.yaw = yaw;
    // Stature scales the height only; the radius still comes from the table row.
    this.height = row.height * (entity.stature ?? 1);
    this.controllerHeight = this.height;
    this.centreOffset = this.height * 0.55;
    this.radius = radius;
    this.flies = canFly;
    this.swims = canSwim;
    this.opensDoors = canOpenDoors;
  }

  /**
   * Collisions during a crouch do not restart the timer. Full height returns in the first call
   * that finds the timer used up, and a foe still colliding crouches again in the call after that.
   */
  _heightAdjust(seconds: number): void {
    if (!this._resetHeight && this.collidedSides && this.height > CROUCHING_FROM_HEIGHT) {
      this.controllerHeight = DOOR_CROUCHING_HEIGHT;
      this._resetHeight = true;
      this._heightChangeTimer = HEIGHT_CHANGE_SECONDS;
    } else if (this._resetHeight && this._heightChangeTimer <= 0) {
      this.controllerHeight = this.height;
      this._resetHeight = false;
    }
    if (this._resetHeight && this._heightChangeTimer > 0) this._heightChangeTimer -= seconds;
  }

  /** Knocks the foe back. The stronger of two pushes counts. */
  push(speed: number, x: number, z: number): void {
    // Capped before the comparison: with 9 stored, a push of 12 counts as 9 and is ignored, so the
    // first direction stays.
    const pushed = Math.min(KNOCKBACK_STORE_CAP, speed);
    if (pushed <= this.knockbackSpeed) return;
    this.knockbackSpeed = pushed;
    // The fallback of 1 avoids dividing by zero when the push has no horizontal direction.
    const length = Math.hypot(x, z) || 1;
    this.knockbackDir[0] = x / length;
    this.knockbackDir[2] = z / length;
  }

  /**
   * Turns the stored knockback into velocity and returns true while it is too fast for the foe to
   * act. Between 0.05 and the threshold it still sets the velocity but returns false.
   */
  protected reels(seconds: number): boolean {
    if (this.knockbackSpeed <= 0.05) {
      this.knockbackSpeed = 0;
      return false;
    }
    const speed = Math.min(KNOCKBACK_MOTION_CAP, this.knockbackSpeed);
    this.velX = this.knockbackDir[0] * speed;
    this.velZ = this.knockbackDir[2] * speed;
    const thrown = speed > KNOCKBACK_HURT_THRESHOLD;
    // The exponent makes the decay independent of step length: two half steps leave as much as one
    // whole step.
    this.knockbackSpeed *= KNOCKBACK_DECAY_PER_CLASSIC ** (seconds / CLASSIC_UPDATE_INTERVAL);
    return thrown;
  }

  protected distanceTo(place: Vec3): number {
    return Math.hypot(place[0] - this.feet[0], place[2] - this.feet[2]);
  }

  protected yawTo(place: Vec3): number {
    return yawOf(place[0] - this.feet[0], place[2] - this.feet[2]);
  }

  protected faces(place: Vec3, degrees: number): boolean {
    return withinYaw(this.yaw, this.yawTo(place), degrees);
  }

  /**
   * Brakes exponentially, or eases towards the push velocity if a field is given and others are
   * too close.
   */
  protected stop(seconds: number, field?: Battlefield): void {
    const left = Math.exp(-14 * seconds);
    const push = field ? this.pushFrom(field) : STILL;
    if (push[0] !== 0 || push[1] !== 0) {
      this.velX += (push[0] - this.velX) * (1 - left);
      this.velZ += (push[1] - this.velZ) * (1 - left);
    } else {
      // Exponential braking never reaches zero, so small remainders are cut off.
      this.velX = Math.abs(this.velX) < 0.02 ? 0 : this.velX * left;
      this.velZ = Math.abs(this.velZ) < 0.02 ? 0 : this.velZ * left;
    }
    if (this.flies || this.swims) this.velY = Math.abs(this.velY) < 0.02 ? 0 : this.velY * left;
  }

  /** The velocity that moves overlapping foes apart. */
  protected pushFrom(field: Battlefield): readonly [x: number, z: number] {
    // The array is shared by all foes, so a result must be read before the next call.
    pushResult[0] = 0;
    pushResult[1] = 0;
    for (const other of field.fighters) {
      if (other === this) continue;
      const dx = this.feet[0] - other.feet[0];
      const dz = this.feet[2] - other.feet[2];
      const room = this.radius + other.radius + MIN_GAP_M;
      const near = dx * dx + dz * dz;
      // Foes on the same spot give no direction to divide out, and more than 2 metres of height
      // difference counts as apart.
      if (near >= room * room || near < 1e-6 || Math.abs(other.feet[1] - this.feet[1]) > 2) continue;
      const distance = Math.sqrt(near);
      // Grows with the overlap: with room 1 and distance 0.6 the speed is 3.6.
      const speed = ((room - distance) / room) * PUSH_SPEED;
      pushResult[0] += (dx / distance) * speed;
      pushResult[1] += (dz / distance) * speed;
    }
    return pushResult;
  }

  protected drive(seconds: number, yaw: number, speed: number, rise: number, field: Battlefield): void {
    const push = this.pushFrom(field);
    const wishX = Math.sin(yaw) * speed + push[0];
    const wishZ = Math.cos(yaw) * speed + push[1];
    // Share of the gap to the wished velocity closed in this step, about 0.36 for 0.05 seconds. It
    // stays below 1, so long steps cannot overshoot.
    const share = 1 - Math.exp(-9 * seconds);
    this.velX += (wishX - this.velX) * share;
    this.velZ += (wishZ - this.velZ) * share;
    if (this.flies || this.swims) {
      // Climbing speed reaches its limit of 2.5 at a rise of 1.25. Walkers keep their velY here.
      this.velY += (clamp(rise * 2, -2.5, 2.5) - this.velY) * share;
    }
    this.moving = true;
  }
}
