/** Trees and rocks near the player. They are sprites, so the scene's collider does not have them. */

import { FIRST_ROCK, FIRST_TREE } from '../../core/codes/trees';
import type { MutableVec3, Vec3 } from '../../core/units';
import { PLANT_NUMBERS } from '../../land/ground/plants';
import type { SoftBody } from '../../player/playerMotor';
import type { WorldStreamer } from './worldStreamer';

const TRUNK = { radius: 0.22, height: 4 } as const;
/** Height of the smallest rock, how much higher each next record is, and the radius as a fraction of the height. */
const ROCK = { smallest: 0.5, step: 0.3, radius: 0.35 } as const;
/** Metres that the player may move before all plants of the map pixel are searched again. */
const SEARCH_MARGIN = 6;

interface Trunk extends SoftBody {
  readonly feet: MutableVec3;
  radius: number;
  height: number;
}

export class Trunks {
  /** Reused by each call. */
  readonly #trunks: Trunk[] = [];
  /** Indices of the trees found by the last search, and the position of that search. */
  readonly #near: number[] = [];
  #plants: Float32Array | null = null;
  readonly #lookedFrom = new Float32Array(2);
  readonly #corner: MutableVec3 = [0, 0, 0];

  /** `first` is the first record that counts: only trees, or rocks as well. */
  constructor(
    private readonly streamer: WorldStreamer,
    private readonly first: typeof FIRST_TREE | typeof FIRST_ROCK = FIRST_TREE,
  ) {}

  /** Adds those within `distance` of a point on the player's map pixel to `to`. */
  addNear([x, , z]: Vec3, distance: number, to: SoftBody[]): void {
    const { streamer } = this;
    const plants = streamer.here?.ground?.plants;
    if (!plants) return;
    const corner = streamer.pixelTranslation(streamer.current.x, streamer.current.y, this.#corner);
    const [east, north] = [x - corner[0], z - corner[2]];
    const from = this.#lookedFrom;
    const isStale = Math.abs(east - from[0]!) > SEARCH_MARGIN || Math.abs(north - from[1]!) > SEARCH_MARGIN;
    if (plants !== this.#plants || isStale) this.#look(plants, east, north, distance + SEARCH_MARGIN);
    for (let count = 0; count < this.#near.length; count++) {
      const at = this.#near[count]!;
      if (Math.abs(plants[at]! - east) > distance || Math.abs(plants[at + 2]! - north) > distance) continue;
      const trunk = this.#trunks[count] ?? { feet: [0, 0, 0], radius: 0, height: 0, dead: false };
      this.#trunks[count] = trunk;
      trunk.feet[0] = plants[at]! + corner[0];
      trunk.feet[1] = plants[at + 1]! + corner[1];
      trunk.feet[2] = plants[at + 2]! + corner[2];
      const [record, scale] = [plants[at + 3]!, plants[at + 4]!];
      const rock = ROCK.smallest + ROCK.step * (record - FIRST_ROCK);
      trunk.height = record >= FIRST_TREE ? TRUNK.height : rock * scale;
      trunk.radius = (record >= FIRST_TREE ? TRUNK.radius : rock * ROCK.radius) * scale;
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
      if (isNear && plants[at + 3]! >= this.first) this.#near.push(at);
    }
  }
}
