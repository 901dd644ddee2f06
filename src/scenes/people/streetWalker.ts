/** Somebody on their feet in the streets: along a way, around others, and to a stand where they are going. */

import { yawBetween } from '../../core/maths/scalar';
import type { MutableVec3, Vec3 } from '../../core/units';
import { type PathPlace, pointAlongPath, type WalkingPath } from '../../life/towns/walkingPath';
import type { CrowdBody } from '../exterior/crowdBodies';
import type { Thing } from '../things';
import type { Creature } from './creatures';
import type { StreetGrid } from './streetGrid';

const TURN_RATE = 6;
/** One keeps to the right, and so passes whoever comes the other way. */
const RIGHT = 0.32;
/** As far as one steps aside for somebody. */
const ASIDE = 0.95;
/** Looks so far ahead for others, and so far to both sides. */
const [AHEAD, SHOULDERS] = [1.9, 0.6];
const SIDE_RATE = 1.4;
/** Whoever has the player this near stops and looks, for so many seconds. */
const [POLITE, PATIENCE] = [1.8, 5];

export class StreetWalker {
  /** Metres from the map pixel's corner. */
  x: number;
  z: number;
  pause = 0;
  #path: WalkingPath | null = null;
  #walked = 0;
  #aside = 0;
  #polite = 0;
  #flees = false;
  /** Where to look while standing; null stays as it is. */
  standingYaw: number | null = null;
  /** Where the way leads at the metres walked. */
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

  /** Drops whatever one was about, and stops for nobody any more. */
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

  /** True in the moment of arriving. The player and the crowd are where the scene has them. */
  step(seconds: number, grid: StreetGrid, crowd: readonly CrowdBody[], player: Vec3): boolean {
    const { creature } = this;
    const [toX, toZ] = [player[0] - creature.feet[0], player[2] - creature.feet[2]];
    const away = Math.hypot(toX, toZ);
    if (away < POLITE) this.#polite += seconds;
    else if (this.#polite > 0) this.#polite = Math.max(0, this.#polite - seconds * 0.5);
    const looksUp = !this.#flees && away < POLITE && this.#polite < PATIENCE;
    let arrived = false;
    let yaw = looksUp ? Math.atan2(toX, toZ) : (this.standingYaw ?? creature.yaw);
    let moves = false;
    if (this.#path && !looksUp) {
      moves = true;
      const place = this.#place;
      const wanted = this.#wayAround(place, crowd, player);
      const side = Math.max(-SIDE_RATE * seconds, Math.min(SIDE_RATE * seconds, wanted - this.#aside));
      this.#aside += side;
      this.#walked += this.pace * seconds;
      arrived = this.#walked >= this.#path.len;
      pointAlongPath(this.#path, this.#walked, place);
      yaw = place.yaw;
      // Ends of a way are exact: a doorstep, a place at a stall.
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

  /** How far to the right one should walk now. */
  #wayAround({ yaw }: PathPlace, crowd: readonly CrowdBody[], player: Vec3): number {
    const sin = Math.sin(yaw);
    const cos = Math.cos(yaw);
    let nearest = AHEAD;
    let wanted = RIGHT;
    const consider = (x: number, z: number, radius: number) => {
      const dx = x - this.creature.feet[0];
      const dz = z - this.creature.feet[2];
      const ahead = dx * sin + dz * cos;
      if (ahead < 0.05 || ahead > nearest) return;
      const right = dx * cos - dz * sin;
      if (Math.abs(right) > SHOULDERS + radius) return;
      nearest = ahead;
      wanted = this.#aside + (right > 0 ? -1 : 1) * (SHOULDERS + radius + 0.15 - Math.abs(right));
    };
    for (const body of crowd) if (body.id !== this.creature) consider(body.x, body.z, body.radius);
    consider(player[0], player[2], 0.1);
    return Math.max(-ASIDE, Math.min(ASIDE, wanted));
  }

  /** Stands body and thing where the walker is; `corner` is the scene position of the map pixel's corner. */
  place(corner: Vec3): void {
    const { feet } = this.creature;
    set(feet, corner[0] + this.x, corner[1], corner[2] + this.z);
    set(this.thing.position, feet[0], feet[1], feet[2]);
  }
}

function set(to: MutableVec3, x: number, y: number, z: number): void {
  to[0] = x;
  to[1] = y;
  to[2] = z;
}
