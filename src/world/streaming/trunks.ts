/** Tree trunks near the player, as obstacles. */

import { FIRST_TREE } from '../../core/codes/trees';
import type { MutableVec3, Vec3 } from '../../core/units';
import { PLANT_NUMBERS } from '../../land/ground/plants';
import type { SoftBody } from '../../player/playerMotor';

const TRUNK_RADIUS = 0.22;
const TRUNK_HEIGHT = 4;
/** Metres that the player may move before all plants of the map pixel are searched again. */
const SEARCH_MARGIN = 6;

interface Trunk extends SoftBody {
  readonly feet: MutableVec3;
  radius: number;
}

export class Trunks {
  /** Reused by each call. */
  readonly #trunks: Trunk[] = [];
  /** Indices of the trees found by the last search, and the position of that search. */
  readonly #near: number[] = [];
  #plants: Float32Array | null = null;
  readonly #lookedFrom = new Float32Array(2);

  /**
   * Adds the trunks within `distance` of a point to `to`. Positions in `plants` are relative to `corner`, the
   * corner of their map pixel.
   */
  addNear(plants: Float32Array, corner: Vec3, [x, , z]: Vec3, distance: number, to: SoftBody[]): void {
    const [east, north] = [x - corner[0], z - corner[2]];
    const from = this.#lookedFrom;
    const isStale = Math.abs(east - from[0]!) > SEARCH_MARGIN || Math.abs(north - from[1]!) > SEARCH_MARGIN;
    if (plants !== this.#plants || isStale) this.#look(plants, east, north, distance + SEARCH_MARGIN);
    for (let count = 0; count < this.#near.length; count++) {
      const at = this.#near[count]!;
      if (Math.abs(plants[at]! - east) > distance || Math.abs(plants[at + 2]! - north) > distance) continue;
      const trunk = this.#trunks[count] ?? { feet: [0, 0, 0], radius: 0, height: TRUNK_HEIGHT, dead: false };
      this.#trunks[count] = trunk;
      trunk.feet[0] = plants[at]! + corner[0];
      trunk.feet[1] = plants[at + 1]! + corner[1];
      trunk.feet[2] = plants[at + 2]! + corner[2];
      trunk.radius = TRUNK_RADIUS * plants[at + 4]!;
      to.push(trunk);
    }
  }

  #look(plants: Float32Array, east: number, north: number, distance: number): void {
    this.#plants = plants;
    this.#lookedFrom[0] = east;
    this.#lookedFrom[1] = north;
    this.#near.length = 0;
    for (let at = 0; at < plants.length; at += PLANT_NUMBERS) {
      const isNear =
        Math.abs(plants[at]! - east) <= distance && Math.abs(plants[at + 2]! - north) <= distance;
      if (isNear && plants[at + 3]! >= FIRST_TREE) this.#near.push(at);
    }
  }
}
