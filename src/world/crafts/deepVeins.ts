/** Veins in the walls of dungeons, where there is a flat piece of wall beside a room that somebody lives in. */

import { DUNGEON } from '../../core/codes/places';
import { WORK_NODES_ARCHIVE } from '../../core/codes/textures';
import { lwRng } from '../../core/maths/seed';
import { inSlices } from '../../core/steps';
import type { MutableVec3, Vec3 } from '../../core/units';
import type { Standing } from '../../render/types';
import { type NodeSite, veinsUnder } from '../../rules/crafts/nodes';
import type { InnerScene } from '../../scenes/innerScene';
import type { WorldRuntime } from '../worldRuntime';
import type { NodeBook } from './nodeBook';

/** Metres above the floor at which one looks for a wall, how near and how far it may be, and how far the vein stands out. */
const WAIST = 1;
const [NEAREST, FARTHEST] = [1.6, 7];
const STANDS_OUT = 0.35;
/** Half of the flat piece of wall that a vein takes up, how flat it has to be, and how level the floor before it. */
const WIDE = 0.9;
const FLAT = 0.25;
const LEVEL = 0.3;
/** Metres between two veins. */
const APART = 5;
const DIRECTIONS = 8;

interface Vein {
  readonly site: NodeSite;
  readonly at: Vec3;
}

export class DeepVeins {
  #veins: readonly Vein[] = [];
  #standing: Standing | null = null;
  readonly #takeDown: (() => void)[] = [];
  readonly #undo: (() => void)[];

  constructor(
    private readonly world: WorldRuntime,
    private readonly book: NodeBook,
  ) {
    const { controller, departing } = world;
    this.#undo = [
      controller.entered.on(() => this.#enter()),
      controller.left.on(() => this.#leave()),
      departing.on(() => this.#leave()),
      book.changed.on(() => void this.#show()),
    ];
  }

  #enter(): void {
    this.#leave();
    const { inner, mode } = this.world.controller;
    if (!inner || mode !== 'dungeon') return;
    const { mapId, dungeonType } = inner.location.mapTableData;
    const places = wallsOf(inner, mapId);
    this.#veins = veinsUnder(mapId, dungeonType === DUNGEON.Mine).flatMap((site): Vein[] => {
      const { value: at } = places.next();
      return at ? [{ site, at }] : [];
    });
    void this.#show();
  }

  async #show(): Promise<void> {
    const veins = this.#veins;
    const { controller, renderer, streamer } = this.world;
    const { inner } = controller;
    if (!inner || veins.length === 0) return;
    const { art, things } = inner.stage;
    const plants = this.world.plantsAt(streamer.current);
    await art.showArchives([WORK_NODES_ARCHIVE, plants]);
    const flats = veins.flatMap(({ site, at }) => this.book.pictureOf(site, at, plants));
    const standing = await inSlices(renderer.createFlats(flats, () => inner.toScene([0, 0, 0])));
    if (this.#veins !== veins) {
      renderer.release(standing);
      return;
    }
    this.#clear();
    this.#standing = standing;
    for (const { site, at } of veins)
      if (!this.book.isSpent(site))
        this.#takeDown.push(things.add(this.book.thingFor(site, [...inner.toScene(at)] as MutableVec3)));
  }

  #clear(): void {
    for (const take of this.#takeDown.splice(0)) take();
    if (this.#standing) this.world.renderer.release(this.#standing);
    this.#standing = null;
  }

  #leave(): void {
    this.#veins = [];
    this.#clear();
  }

  end(): void {
    this.#leave();
    for (const undo of this.#undo) undo();
  }
}

/** Points at the foot of free walls, in the rooms' own frame: the same for everybody who comes here. */
function* wallsOf(inner: InnerScene, mapId: number): Generator<Vec3> {
  const { collider } = inner.stage;
  const random = lwRng('walls', mapId);
  const rooms = [...inner.markers()].filter(({ what }) => what.kind === 'foe');
  const taken: Vec3[] = [];
  while (rooms.length > 0) {
    const [room] = rooms.splice(Math.floor(random() * rooms.length), 1);
    const first = Math.floor(random() * DIRECTIONS);
    for (let turn = 0; room && turn < DIRECTIONS; turn++) {
      const foot = footOfWall(collider, room.position, ((first + turn) / DIRECTIONS) * Math.PI * 2);
      if (!foot || taken.some((other) => Math.hypot(other[0] - foot[0], other[2] - foot[2]) < APART))
        continue;
      taken.push(foot);
      yield inner.fromScene(foot);
      break;
    }
  }
}

function footOfWall(collider: InnerScene['stage']['collider'], [x, y, z]: Vec3, yaw: number): Vec3 | null {
  const [east, north] = [Math.sin(yaw), Math.cos(yaw)];
  const wallFrom = (aside: number) =>
    collider.raycast([x + north * aside, y + WAIST, z - east * aside], [east, 0, north], FARTHEST);
  const away = wallFrom(0);
  if (!(away >= NEAREST) || away > FARTHEST) return null;
  // No door, no corner, no way through.
  if ([-WIDE, WIDE].some((aside) => !(Math.abs(wallFrom(aside) - away) < FLAT))) return null;
  const out = away - STANDS_OUT;
  const [px, pz] = [x + east * out, z + north * out];
  const fall = collider.raycast([px, y + WAIST, pz], [0, -1, 0], WAIST * 2);
  return Math.abs(fall - WAIST) < LEVEL ? [px, y + WAIST - fall, pz] : null;
}
