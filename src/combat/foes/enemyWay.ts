/** Pathfinding of a foe: straight if the way is free, along the scene's ways, or by avoiding obstacles. */

import type { MutableVec3, Vec3 } from '../../core/units';
import type { Battlefield } from '../battlefield';
import { Detour, isFree, type Steered, yawOf } from './enemySteering';

/** Maximum number of stored waypoints. */
const MAX_WAYPOINTS = 24;
/** Seconds between two path searches. */
const SEARCH_INTERVAL_S = 0.7;
const REACHED_M = 0.55;
/** Up to this distance in metres the straight way is tried first. */
const MAX_STRAIGHT_M = 9;
/** Metres above the feet of two bodies at which nothing must be between them. */
const MIDDLE_M = 0.5;

export class FoeWay {
  readonly #corners = new Float32Array(MAX_WAYPOINTS * 3);
  #count = 0;
  #at = 0;
  #untilSearch = 0;
  #straight = false;
  readonly #next: MutableVec3 = [0, 0, 0];
  readonly #detour = new Detour();

  constructor(private readonly body: Steered) {}

  offsetOrigin(dx: number, dz: number): void {
    for (let i = 0; i < this.#count; i++) {
      this.#corners[i * 3]! += dx;
      this.#corners[i * 3 + 2]! += dz;
    }
  }

  /** Whether it follows the scene's ways, which lead along floors. */
  get isOnWays(): boolean {
    return this.#at < this.#count;
  }

  /** The next waypoint. */
  next(goal: Vec3, seconds: number, field: Battlefield): Vec3 {
    this.#untilSearch -= seconds;
    if (this.#untilSearch <= 0) {
      this.#untilSearch = SEARCH_INTERVAL_S * (0.8 + field.random() * 0.4);
      this.#search(goal, field);
    }
    const { feet } = this.body;
    while (this.#at < this.#count) {
      const x = this.#corners[this.#at * 3]!;
      const z = this.#corners[this.#at * 3 + 2]!;
      if (Math.hypot(x - feet[0], z - feet[2]) > REACHED_M) {
        this.#next[0] = x;
        this.#next[1] = this.#corners[this.#at * 3 + 1]!;
        this.#next[2] = z;
        return this.#next;
      }
      this.#at++;
    }
    return goal;
  }

  #search(goal: Vec3, field: Battlefield): void {
    const { feet } = this.body;
    const dx = goal[0] - feet[0];
    const dz = goal[2] - feet[2];
    const distance = Math.hypot(dx, dz);
    const rise = goal[1] - feet[1];
    const level =
      Math.abs(rise) < 1.2 || this.body.swims || (this.body.flies && this.#isOpen(dx, rise, dz, field));
    this.#count = 0;
    this.#at = 0;
    this.#straight =
      level &&
      distance < MAX_STRAIGHT_M &&
      isFree(this.body, yawOf(dx, dz), Math.max(0, distance - 0.8), field);
    if (this.#straight || !field.ways) return;
    this.#count = field.ways.findWay(feet, goal, this.#corners);
  }

  /** Whether no floor is between a flying body and a place above or below it. */
  #isOpen(dx: number, dy: number, dz: number, { collider }: Battlefield): boolean {
    const [x, y, z] = this.body.feet;
    return !Number.isFinite(collider.raycast([x, y + MIDDLE_M, z], [dx, dy, dz], Math.hypot(dx, dy, dz)));
  }

  /** The yaw to take towards the next waypoint. On a known way all is free, unless something holds the body. */
  yawTo(next: Vec3, seconds: number, field: Battlefield): number {
    const { feet } = this.body;
    const yaw = yawOf(next[0] - feet[0], next[2] - feet[2]);
    return this.#detour.choose(this.body, yaw, seconds, field, this.#straight || this.isOnWays);
  }

  /** The free yaw that is closest to `yaw`. */
  freeYaw(yaw: number, seconds: number, field: Battlefield): number {
    return this.#detour.choose(this.body, yaw, seconds, field, false);
  }
}
