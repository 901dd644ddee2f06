/** Finds paths through a town's streets for the bot. */

import type { Vec3 } from '../../core/units';
import type { PathPoint } from '../../life/towns/walkingPath';
import type { TownStage } from '../../scenes/exterior/townStage';
import { Streets } from '../travel/streets';
import type { WorldRuntime } from '../worldRuntime';

/** Metres within which a corner counts as reached, and two destinations as the same. */
const CORNER_REACHED_M = 1.3;
const SAME_GOAL_M = 2;
/** Metres from which the bot walks straight to a gate, if it is outside the town. */
const BEFORE_GATE_M = 40;

export class StreetWay {
  #town: TownStage | null = null;
  #streets: Streets | null = null;
  #goal: PathPoint = [Infinity, Infinity];
  #corners: PathPoint[] = [];

  constructor(private readonly world: WorldRuntime) {}

  /** The next corner on the way to a point. Null if no street leads there. */
  next(to: Vec3): Vec3 | null {
    const { world } = this;
    const town = world.townHere();
    if (!town?.corner) return null;
    if (town !== this.#town) {
      this.#town = town;
      this.#streets = new Streets(world.data, town.plan);
      this.reset();
    }
    // The floating origin may move during the walk, and the town's corner with it.
    const [west, level, south] = town.corner;
    const here: PathPoint = [world.body.pos[0] - west, world.body.pos[2] - south];
    const goal: PathPoint = [to[0] - west, to[2] - south];
    // The streets would lead to the other side of a closed gate.
    if (isWithin(BEFORE_GATE_M, here, goal) && !this.#streets?.covers(here)) return null;
    if (!isWithin(SAME_GOAL_M, goal, this.#goal)) {
      this.#goal = goal;
      this.#corners = [...(this.#streets?.way(here, goal) ?? [])];
    }
    while (this.#corners[0] && isWithin(CORNER_REACHED_M, here, this.#corners[0])) this.#corners.shift();
    const [corner] = this.#corners;
    return corner ? [west + corner[0], level, south + corner[1]] : null;
  }

  /** Forces a new search from the current position. */
  reset(): void {
    this.#goal = [Infinity, Infinity];
  }
}

const isWithin = (metres: number, a: PathPoint, b: PathPoint): boolean =>
  Math.hypot(a[0] - b[0], a[1] - b[1]) < metres;
