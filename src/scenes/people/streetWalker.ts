/** A person walking in the streets: follows a path and avoids others. */

import { copyPoint } from '../../core/maths/points';
import { clamp, lengthOf, yawBetween } from '../../core/maths/scalar';
import type { Vec3 } from '../../core/units';
import { type PathPlace, pointAlongPath, type WalkingPath } from '../../life/towns/walkingPath';
import type { CrowdBody } from '../exterior/crowdBodies';
import type { Thing } from '../things';
import type { Creature } from './creatures';
import type { StreetGrid } from './streetGrid';

const TURN_RATE = 6;
/** Metres to the right of the path, so that people can pass each other. */
const RIGHT = 0.32;
/** Maximum distance from the path in metres. */
const MAX_ASIDE_M = 0.95;
/** Metres ahead and to each side in which others are avoided. */
const [AVOID_AHEAD_M, AVOID_ASIDE_M] = [1.9, 0.6];
/** Seconds between checks for others in the way. */
const CHECK_INTERVAL_S = 0.12;
const SIDE_RATE = 1.4;
const PLAYER_RADIUS = 0.1;
/** Distance in metres at which people stop for the player, and for how many seconds. */
const [STOP_DISTANCE_M, STOP_SECONDS] = [1.8, 5];

export class StreetWalker {
  /** Metres from the map pixel's corner. */
  x: number;
  z: number;
  pause = 0;
  #path: WalkingPath | null = null;
  #walked = 0;
  #aside = 0;
  /** Random at first, so that not all check in the same frame. */
  #untilCheck = Math.random() * CHECK_INTERVAL_S;
  /** Target distance to the right of the path. */
  #wanted = RIGHT;
  #polite = 0;
  #flees = false;
  /** Yaw while standing; null keeps the current one. */
  standingYaw: number | null = null;
  /** Position on the path for `#walked`. */
  readonly #place: PathPlace = { x: 0, z: 0, yaw: 0 };

  constructor(
    readonly creature: Creature,
    readonly thing: Thing,
    at: { readonly x: number; readonly z: number },
    private pace: number,
  ) {
    this.x = at.x;
    this.z = at.z;
  }

  get walks(): boolean {
    return this.#path !== null;
  }

  follow(path: WalkingPath): void {
    this.#path = path;
    this.#walked = 0;
    this.#aside = 0;
    this.standingYaw = null;
    pointAlongPath(path, 0, this.#place);
  }

  /** Drops the current path and no longer stops for anybody. */
  flee(pace: number): void {
    this.#path = null;
    this.#flees = true;
    this.pace = pace;
  }

  fall(): void {
    this.#path = null;
    this.creature.dead = true;
    if (this.creature.figure) this.creature.figure.pose = 'dead';
  }

  /** Returns true on arrival. `player` and `crowd` are in scene coordinates. */
  step(seconds: number, grid: StreetGrid, crowd: readonly CrowdBody[], player: Vec3): boolean {
    const { creature } = this;
    const toX = player[0] - creature.feet[0];
    const toZ = player[2] - creature.feet[2];
    const away = lengthOf(toX, toZ);
    if (away < STOP_DISTANCE_M) this.#polite += seconds;
    else if (this.#polite > 0) this.#polite = Math.max(0, this.#polite - seconds * 0.5);
    const looksUp = !this.#flees && away < STOP_DISTANCE_M && this.#polite < STOP_SECONDS;
    let arrived = false;
    let yaw = looksUp ? Math.atan2(toX, toZ) : (this.standingYaw ?? creature.yaw);
    let moves = false;
    if (this.#path && !looksUp) {
      moves = true;
      const place = this.#place;
      this.#untilCheck -= seconds;
      if (this.#untilCheck <= 0) {
        this.#untilCheck = CHECK_INTERVAL_S;
        this.#wanted = this.#wayAround(place, crowd, player);
      }
      this.#aside += clamp(this.#wanted - this.#aside, -SIDE_RATE * seconds, SIDE_RATE * seconds);
      this.#walked += this.pace * seconds;
      arrived = this.#walked >= this.#path.len;
      pointAlongPath(this.#path, this.#walked, place);
      yaw = place.yaw;
      // The start and end of a path are exact, for example a doorstep.
      const free = Math.min(1, (this.#path.len - this.#walked) / 2, this.#walked / 2);
      const x = place.x + Math.cos(place.yaw) * this.#aside * Math.max(0, free);
      const z = place.z - Math.sin(place.yaw) * this.#aside * Math.max(0, free);
      const room = grid.isOpen(x, z);
      this.x = room ? x : place.x;
      this.z = room ? z : place.z;
      if (arrived) this.#path = null;
    }
    const turn = yawBetween(creature.yaw, yaw);
    if (Math.abs(turn) > 0.001) creature.yaw += turn * Math.min(1, TURN_RATE * seconds);
    if (creature.figure) creature.figure.pose = moves ? 'walk' : 'stand';
    return arrived;
  }

  /** Distance to the right of the path that avoids the nearest person ahead. */
  #wayAround({ yaw }: PathPlace, crowd: readonly CrowdBody[], player: Vec3): number {
    const [x, , z] = this.creature.feet;
    const sin = Math.sin(yaw);
    const cos = Math.cos(yaw);
    let nearest = AVOID_AHEAD_M;
    let wanted = RIGHT;
    // Index -1 is the player.
    for (let at = -1; at < crowd.length; at++) {
      const body = at < 0 ? null : crowd[at]!;
      if (body?.id === this.creature) continue;
      // Each branch calculates its own difference: selecting a coordinate first would allocate memory.
      const dx = body ? body.x - x : player[0] - x;
      const dz = body ? body.z - z : player[2] - z;
      const ahead = dx * sin + dz * cos;
      if (ahead < 0.05 || ahead > nearest) continue;
      const right = dx * cos - dz * sin;
      const room = AVOID_ASIDE_M + (body ? body.radius : PLAYER_RADIUS);
      if (Math.abs(right) > room) continue;
      nearest = ahead;
      wanted = this.#aside + (right > 0 ? -1 : 1) * (room + 0.15 - Math.abs(right));
    }
    return clamp(wanted, -MAX_ASIDE_M, MAX_ASIDE_M);
  }

  /** Updates the scene positions; `corner` is the scene position of the map pixel's corner. */
  place(corner: Vec3): void {
    const { feet } = this.creature;
    feet[0] = corner[0] + this.x;
    feet[1] = corner[1];
    feet[2] = corner[2] + this.z;
    copyPoint(this.thing.position, feet);
  }
}
