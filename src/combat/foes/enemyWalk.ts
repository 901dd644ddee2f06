/** Movement of a foe: towards a target, away from it or around it, avoiding obstacles. */

import { copyPoint, shiftPoint } from '../../core/maths/points';
import { clamp } from '../../core/maths/scalar';
import type { MutableVec3, Vec3 } from '../../core/units';
import type { Entity } from '../../rules/entity';
import type { Battlefield, Fighter } from '../battlefield';
import { FoeBody } from './enemyBody';
import { enemyMoveSpeed, hasGround, MOVE_YAW_GATE_DEG, turnTowards, withinYaw } from './enemySteering';
import { FoeWay } from './enemyWay';

/** Speed factors for stepping back and for circling. */
const PACE = { back: 0.55, around: 0.4 } as const;
/** Distance in metres to a target while waiting for a turn to attack. */
export const WAITING_RING = 3.1;
/** Metres above the target's feet. Flying foes aim at the chest; swimming ones come up to attack. */
const RISE = { flying: 0.5, swimming: 0.4, breaching: 1.6 } as const;
/** Greatest height in metres at which a flying foe follows a way along the floor. */
const MAX_FLIGHT_M = 6;
const DOWN: Vec3 = [0, -1, 0];
/** A flying foe rises over what it meets at its feet: metres ahead of the body, and how quickly. */
const OVER = { ahead: 0.4, rise: 1.2 } as const;

export class FoeWalker extends FoeBody {
  /** Position for rendering, interpolated between two steps. */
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

  /** Moves it with the lift or deck that it stands on. */
  carry(dx: number, dy: number, dz: number): void {
    for (const point of [this.feet, this.shown, this.before, this.home]) shiftPoint(point, dx, dy, dz);
  }

  /** Moves it to a new position, which becomes its home. */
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

  /** Goes towards a place; `share` is a factor on its speed. */
  protected goTo(seconds: number, place: Vec3, share: number, field: Battlefield): void {
    const next = this.#way.next(place, seconds, field);
    const yaw = this.#way.yawTo(next, seconds, field);
    this.#run(seconds, yaw, share, this.#riseTo(this.swims ? place : next, yaw, field), field);
  }

  /** Turns first: on the way round, it would run off the edge that it turns away from. */
  #run(seconds: number, yaw: number, share: number, rise: number, field: Battlefield): void {
    this.yaw = turnTowards(this.yaw, yaw, seconds);
    if (withinYaw(this.yaw, yaw, MOVE_YAW_GATE_DEG)) {
      this.drive(seconds, this.yaw, enemyMoveSpeed(this.entity) * share, rise, field);
    } else this.stop(seconds);
  }

  #riseTo(place: Vec3, yaw: number, { collider }: Battlefield): number {
    if (!this.flies && !this.swims) return 0;
    const [x, y, z] = this.feet;
    // A staircase can have a lower ceiling than the place to which it leads.
    const floor = this.#way.isOnWays ? collider.raycast([x, y + 0.1, z], DOWN, MAX_FLIGHT_M) : Infinity;
    const above = Number.isFinite(floor) ? -floor : place[1] - y;
    if (this.swims) return above + (this.breaches ? RISE.breaching : RISE.swimming);
    const ahead = [Math.sin(yaw), 0, Math.cos(yaw)] as const;
    const isBarred = () =>
      Number.isFinite(collider.raycast([x, y + 0.1, z], ahead, this.radius + OVER.ahead));
    return this.collidedSides && isBarred() ? OVER.rise : above + RISE.flying;
  }

  /** Steps back while facing the target. */
  protected backOff(seconds: number, { feet }: Fighter, field: Battlefield): void {
    this.turnTo(feet, seconds);
    const free = this.#way.freeYaw(this.yawTo(feet) + Math.PI, seconds, field);
    this.drive(seconds, free, enemyMoveSpeed(this.entity) * PACE.back, 0, field);
  }

  /** Circles around the target while waiting for its turn. */
  protected circle(seconds: number, target: Fighter, field: Battlefield): void {
    const near = clamp((this.distanceTo(target.feet) - WAITING_RING) / 1.2, -1, 1);
    this.stepAside(seconds, target, field, 1 - near * 0.8);
  }

  /** Strafes around the target, and closes in if `share` is below 1. False if this side is blocked. */
  protected stepAside(seconds: number, { feet }: Fighter, field: Battlefield, share = 1): boolean {
    const yaw = this.yawTo(feet) + this.#aside * (Math.PI / 2) * share;
    this.turnTo(feet, seconds);
    const free = hasGround(this, yaw, 0, field);
    const turns = !free || this.collidedSides;
    if (turns) this.#aside = -this.#aside;
    if (free) this.drive(seconds, yaw, enemyMoveSpeed(this.entity) * PACE.around, 0, field);
    else this.stop(seconds, field);
    return !turns;
  }

  protected runFrom(seconds: number, { feet }: Fighter, field: Battlefield): void {
    const away = this.#way.freeYaw(this.yawTo(feet) + Math.PI, seconds, field);
    this.#run(seconds, away, 1, 0, field);
  }
}
