/** Trees and rocks near the player. They are sprites, so the scene's collider does not have them. */

import { BLOCK_NATURE_ARCHIVE } from '../../core/codes/textures';
import { FIRST_ROCK, FIRST_TREE } from '../../core/codes/trees';
import type { MutableVec3, Vec3 } from '../../core/units';
import { PLANT_NUMBERS } from '../../land/ground/plants';
import type { SoftBody } from '../../player/playerMotor';
import type { LoadedPixel } from './loadedPixel';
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

interface Plant {
  /** Metres from the map pixel's corner. */
  readonly position: Vec3;
  readonly record: number;
  readonly scale: number;
}

export class Trunks {
  /** Reused by each call. */
  readonly #trunks: Trunk[] = [];
  /** Found by the last search, and the position of that search. */
  readonly #near: Plant[] = [];
  #plants: Float32Array | null = null;
  readonly #lookedFrom = new Float32Array(2);
  readonly #corner: MutableVec3 = [0, 0, 0];

  /** `first` is the first record that counts: only trees, or rocks as well. */
  constructor(
    private readonly streamer: Pick<WorldStreamer, 'current' | 'here' | 'pixelTranslation'>,
    private readonly first: typeof FIRST_TREE | typeof FIRST_ROCK = FIRST_TREE,
  ) {}

  /** Adds those within `distance` of a point on the player's map pixel to `to`. */
  addNear([x, , z]: Vec3, distance: number, to: SoftBody[]): void {
    const { streamer } = this;
    const { current, here } = streamer;
    const plants = here?.ground?.plants;
    if (!plants) return;
    const corner = streamer.pixelTranslation(current.x, current.y, this.#corner);
    const [east, north] = [x - corner[0], z - corner[2]];
    const from = this.#lookedFrom;
    const isStale = Math.abs(east - from[0]!) > SEARCH_MARGIN || Math.abs(north - from[1]!) > SEARCH_MARGIN;
    if (plants !== this.#plants || isStale) this.#look(here, plants, east, north, distance + SEARCH_MARGIN);
    for (let count = 0; count < this.#near.length; count++) {
      const { position, record, scale } = this.#near[count]!;
      if (Math.abs(position[0] - east) > distance || Math.abs(position[2] - north) > distance) continue;
      const trunk = this.#trunks[count] ?? { feet: [0, 0, 0], radius: 0, height: 0, dead: false };
      this.#trunks[count] = trunk;
      for (const axis of [0, 1, 2] as const) trunk.feet[axis] = position[axis] + corner[axis];
      const rock = ROCK.smallest + ROCK.step * (record - FIRST_ROCK);
      trunk.height = record >= FIRST_TREE ? TRUNK.height : rock * scale;
      trunk.radius = (record >= FIRST_TREE ? TRUNK.radius : rock * ROCK.radius) * scale;
      to.push(trunk);
    }
  }

  /** Finds those of the land, the town and the wilderness site within `reach` metres. */
  #look(
    { plan, ground, wild }: Pick<LoadedPixel, 'ground' | 'plan' | 'wild'>,
    plants: Float32Array,
    east: number,
    north: number,
    reach: number,
  ): void {
    this.#plants = plants;
    this.#lookedFrom[0] = east;
    this.#lookedFrom[1] = north;
    this.#near.length = 0;
    const add = (x: number, y: number, z: number, record: number, scale: number) => {
      if (record >= this.first && Math.abs(x - east) <= reach && Math.abs(z - north) <= reach)
        this.#near.push({ position: [x, y, z], record, scale });
    };
    for (let at = 0; at < plants.length; at += PLANT_NUMBERS)
      add(plants[at]!, plants[at + 1]!, plants[at + 2]!, plants[at + 3]!, plants[at + 4]!);
    const level = ground?.placeLevel ?? 0;
    for (const { block, x, z } of plan?.blocks ?? []) {
      for (const { archive, record, position } of block.scenery.flats) {
        if (archive === BLOCK_NATURE_ARCHIVE)
          add(x + position[0], level + position[1], z + position[2], record, 1);
      }
    }
    const [x, y, z] = wild?.site.position ?? [0, 0, 0];
    for (const { record, position, scale = 1 } of wild?.plants ?? [])
      add(x + position[0], y + position[1], z + position[2], record, scale);
  }
}
