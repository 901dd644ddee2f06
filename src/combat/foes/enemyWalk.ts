/** A foe on the move: towards somebody, away from them, around them, and never through what stands in the way. */

import { copyPoint, shiftPoint } from '../../core/maths/points';
import { clamp } from '../../core/maths/scalar';
import type { MutableVec3, Vec3 } from '../../core/units';
import type { Entity } from '../../rules/entity';
import type { Battlefield, Fighter } from '../battlefield';
import { FoeBody } from './enemyBody';
import { enemyMoveSpeed, MOVE_YAW_GATE_DEG, turnTowards, withinYaw } from './enemySteering';
import { FoeWay } from './enemyWay';

/** Shares of its full speed at which it draws back and sidles. */
const PACE = { back: 0.55, around: 0.4 } as const;
/** Metres from whoever it waits to strike. */
export const WAITING_RING = 3.1;
/** Whoever flies aims for the chest of those who walk; a swimmer comes up when it means to be seen. */
const RISE = { flying: 0.5, swimming: 0.4, breaching: 1.6 } as const;

export class FoeWalker extends FoeBody {
  /** Where its picture stands between two steps. */
  readonly shown: MutableVec3;
  protected readonly before: MutableVec3;
  protected readonly home: MutableVec3;
  readonly #way: FoeWay;
  #aside: number;

  constructor(entity: Entity, feet: Vec3, yaw: number, startsLeft: boolean) {
    super(entity, feet, yaw);
    this.shown = [...feet];
    this.before = [...feet];
    this.home = [...feet];
    this.#way = new FoeWay(this);
    this.#aside = startsLeft ? 1 : -1;
  }

  offsetOrigin(dx: number, dz: number): void {
    this.carry(dx, 0, dz);
    this.#way.offsetOrigin(dx, dz);
  }

  /** Takes it along with the lift or deck that it stands on. */
  carry(dx: number, dy: number, dz: number): void {
    for (const point of [this.feet, this.shown, this.before, this.home]) shiftPoint(point, dx, dy, dz);
  }

  /** It stands there now, and means to stay. */
  place(feet: Vec3): void {
    for (const point of [this.feet, this.shown, this.before, this.home]) copyPoint(point, feet);
    this.isGrounded = false;
    this.groundKey = null;
    this.velY = 0;
  }

  protected turnTo(place: Vec3, seconds: number, quick = 1): void {
    this.yaw = turnTowards(this.yaw, this.yawTo(place), seconds, quick);
  }

  protected faceOnly(seconds: number, place: Vec3, field: Battlefield): void {
    this.turnTo(place, seconds);
    this.stop(seconds, field);
  }

  /** Goes to a place by the way that it knows; `share` of its full speed. */
  protected goTo(seconds: number, place: Vec3, share: number, field: Battlefield): void {
    const next = this.#way.next(place, seconds, field);
    const yaw = this.#way.freeYaw(this.yawTo(next), seconds, field);
    this.yaw = turnTowards(this.yaw, yaw, seconds);
    if (withinYaw(this.yaw, yaw, MOVE_YAW_GATE_DEG)) {
      this.drive(seconds, this.yaw, enemyMoveSpeed(this.entity) * share, this.#riseTo(place), field);
    } else this.stop(seconds);
  }

  #riseTo(place: Vec3): number {
    const above = place[1] - this.feet[1];
    if (this.flies) return above + RISE.flying;
    return this.swims ? above + (this.breaches ? RISE.breaching : RISE.swimming) : 0;
  }

  /** Steps back with the eyes on the target. */
  protected backOff(seconds: number, { feet }: Fighter, field: Battlefield): void {
    this.turnTo(feet, seconds);
    const free = this.#way.freeYaw(this.yawTo(feet) + Math.PI, seconds, field);
    this.drive(seconds, free, enemyMoveSpeed(this.entity) * PACE.back, 0, field);
  }

  /** Waits for its turn, sidling around the target. */
  protected circle(seconds: number, { feet }: Fighter, field: Battlefield): void {
    const towards = this.yawTo(feet);
    this.turnTo(feet, seconds);
    if (this.collidedSides) this.#aside = -this.#aside;
    const near = clamp((this.distanceTo(feet) - WAITING_RING) / 1.2, -1, 1);
    const yaw = towards + this.#aside * (Math.PI / 2) * (1 - near * 0.8);
    this.drive(seconds, yaw, enemyMoveSpeed(this.entity) * PACE.around, 0, field);
  }

  protected runFrom(seconds: number, { feet }: Fighter, field: Battlefield): void {
    const away = this.#way.freeYaw(this.yawTo(feet) + Math.PI, seconds, field);
    this.yaw = turnTowards(this.yaw, away, seconds);
    this.drive(seconds, this.yaw, enemyMoveSpeed(this.entity), 0, field);
  }
}
