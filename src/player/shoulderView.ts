/** Places the camera behind the player's shoulder, as far away as walls allow. */

import { clamp } from '../core/maths/scalar';
import type { MutableVec3, Vec3 } from '../core/units';
import type { ColliderQueries } from '../physics/collider';

export interface ShoulderWishes {
  /** Metres behind the player, to the side and up. */
  readonly distance: number;
  readonly aside: number;
  readonly up: number;
  /** Rate per second at which it approaches its position; 0 for immediately. */
  readonly speed: number;
  /** Minimum distance as a fraction of `distance`. A wall may be nearer. */
  readonly nearest: number;
  /** Whether it changes shoulders if there is no room, and after how many seconds it returns (0 for never). */
  readonly switches: boolean;
  readonly comesBack: number;
}

/** Distance from walls in metres, and the least where the player has too little room behind. */
const WALL_GAP_M = 0.25;
const LEAST_GAP_M = 0.1;
/** It changes shoulders if less than this fraction of its sideways offset is free. */
const MIN_FREE_FRACTION = 0.5;

export class ShoulderView {
  /** 1 for the right shoulder. */
  side: 1 | -1 = 1;
  #back = 0;
  #aside = 0;
  /** Seconds for which the player's own shoulder has had room again. */
  #since = 0;
  #home: 1 | -1 = 1;
  readonly #way: MutableVec3 = [0, 0, 0];

  /** The player changes shoulders manually. */
  mirror(): void {
    this.side = this.side === 1 ? -1 : 1;
    this.#home = this.side;
  }

  /** Starts at the eye. */
  begin(): void {
    this.#back = 0;
    this.#aside = 0;
  }

  /** Moves the camera from the player's eye to its position. */
  place(
    at: MutableVec3,
    yaw: number,
    pitch: number,
    seconds: number,
    wishes: ShoulderWishes,
    collider: Pick<ColliderQueries, 'raycast'>,
  ): void {
    const right: Vec3 = [Math.cos(yaw), 0, -Math.sin(yaw)];
    const level = Math.cos(pitch);
    const behind: Vec3 = [-Math.sin(yaw) * level, -Math.sin(pitch), -Math.cos(yaw) * level];
    const free = (way: Vec3, most: number) =>
      Math.min(most, collider.raycast(at, way, most + WALL_GAP_M) - WALL_GAP_M);
    this.#choose(free, right, seconds, wishes);
    const share = wishes.speed === 0 ? 1 : 1 - Math.exp(-seconds * wishes.speed);
    const aside = this.#aside + (wishes.aside * this.side - this.#aside) * share;
    // While it changes shoulders, it may still be on the other side.
    const side = aside < 0 ? -1 : 1;
    this.#aside = Math.max(0, free(this.#sided(right, side), Math.abs(aside))) * side;
    for (const axis of [0, 1, 2] as const) at[axis] += right[axis] * this.#aside;
    at[1] += Math.max(0, free([0, 1, 0], wishes.up));
    const wall = collider.raycast(at, behind, wishes.distance + WALL_GAP_M);
    const nearest = Math.min(wishes.distance * wishes.nearest, wall - LEAST_GAP_M);
    const back = clamp(Math.max(nearest, wall - WALL_GAP_M), 0, wishes.distance);
    // Never stays inside a wall.
    this.#back = Math.min(back, this.#back + (back - this.#back) * share);
    for (const axis of [0, 1, 2] as const) at[axis] += behind[axis] * this.#back;
    this.#leaveWalls(at, right, collider);
  }

  /** Moves the camera away from the ceiling and from walls beside it, which the near plane would cut open. */
  #leaveWalls(at: MutableVec3, right: Vec3, collider: Pick<ColliderQueries, 'raycast'>): void {
    const reach = WALL_GAP_M * 2;
    const free = (way: Vec3) => Math.min(reach, collider.raycast(at, way, reach));
    at[1] -= Math.max(0, WALL_GAP_M - free([0, 1, 0]));
    const [toRight, toLeft] = [free(this.#sided(right, 1)), free(this.#sided(right, -1))];
    // At most to the middle between two walls.
    const away = clamp(WALL_GAP_M - Math.min(toRight, toLeft), 0, Math.abs(toRight - toLeft) / 2);
    for (const axis of [0, 2] as const) at[axis] += right[axis] * away * Math.sign(toRight - toLeft);
  }

  #sided(right: Vec3, side = this.side): Vec3 {
    this.#way[0] = right[0] * side;
    this.#way[2] = right[2] * side;
    return this.#way;
  }

  #choose(
    free: (way: Vec3, most: number) => number,
    right: Vec3,
    seconds: number,
    { switches, comesBack, aside }: ShoulderWishes,
  ): void {
    if (!switches || aside === 0) return;
    const hasRoom = (side: 1 | -1) => free(this.#sided(right, side), aside) >= aside * MIN_FREE_FRACTION;
    const other = this.side === 1 ? -1 : 1;
    if (!hasRoom(this.side)) {
      // Between two near walls it stays, and does not change with every step.
      if (hasRoom(other)) this.side = other;
      this.#since = 0;
    } else if (this.side === this.#home || !hasRoom(this.#home)) this.#since = 0;
    else {
      this.#since += seconds;
      if (comesBack > 0 && this.#since > comesBack) this.side = this.#home;
    }
  }
}
