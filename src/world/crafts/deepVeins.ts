/** Ore veins in dungeon walls, on flat pieces of wall near places where foes stand. */

import { DUNGEON } from '../../core/codes/places';
import { WORK_NODES_ARCHIVE } from '../../core/codes/textures';
import { Lifetime } from '../../core/lifetime';
import { lwRng } from '../../core/maths/seed';
import { runInSlices } from '../../core/steps';
import type { MutableVec3, Vec3 } from '../../core/units';
import type { Standing } from '../../render/types';
import { type NodeSite, veinsUnder } from '../../rules/crafts/nodes';
import { freeWalls } from '../../scenes/dungeon/freeWalls';
import type { Uses } from '../uses';
import type { NodeBook } from './nodeBook';

/** Minimum distance in metres from chests and other objects. */
const MIN_GAP_M = 1.8;

interface Vein {
  readonly site: NodeSite;
  readonly at: Vec3;
}

/**
 * Rebuilds the veins on each entry to a dungeon and draws them again whenever the book reports a
 * change. `#veins` keeps every chosen place, including veins used up today, so a redraw needs no
 * new search of the walls.
 */
export class DeepVeins {
  #veins: readonly Vein[] = [];
  #standing: Standing | null = null;
  /** Ends the latest `#show` while it is loading. */
  #coming = new Lifetime();
  readonly #takeDown: (() => void)[] = [];
  readonly #undo: (() => void)[];

  constructor(
    private readonly world: Uses<'controller' | 'departing' | 'plantsAt' | 'renderer' | 'streamer'>,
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
    const rooms = [...inner.markers()].filter(({ what }) => what.kind === 'foe');
    const things = [...inner.flats()].map(({ position }) => position);
    const walls = freeWalls(
      inner.stage.collider,
      rooms.map(({ position }) => position),
      lwRng('walls', mapId),
    );
    const sites = veinsUnder(mapId, dungeonType === DUNGEON.Mine);
    const veins: Vein[] = [];
    for (const at of walls) {
      // The index counts accepted veins, not walls tried. If the first wall is refused, the second
      // still gets `sites[0]`, so a bad wall costs no site.
      const site = sites[veins.length];
      if (!site) break;
      // Height is ignored: a chest 1 m away along both x and z is about 1.41 m off, which is under
      // 1.8, so the wall is skipped.
      const isTaken = things.some(([x, , z]) => Math.hypot(x - at[0], z - at[2]) < MIN_GAP_M);
      // Without water, -Infinity keeps every height dry.
      const isFlooded = (inner.waterAt() ?? -Infinity) > at[1];
      if (!isTaken && !isFlooded) veins.push({ site, at: inner.fromScene(at) });
    }
    this.#veins = veins;
    void this.#show();
  }

  async #show(): Promise<void> {
    const veins = this.#veins;
    const { controller, renderer, streamer } = this.world;
    const { inner } = controller;
    if (!inner || veins.length === 0) return;
    this.#coming.end();
    const coming = new Lifetime();
    this.#coming = coming;
    const { art, things } = inner.stage;
    // Read before the wait, so the archive loaded and the fallback sprites chosen below belong to
    // the same `plants` value.
    const plants = this.world.plantsAt(streamer.current);
    await art.showArchives([WORK_NODES_ARCHIVE, plants]);
    const flats = veins.flatMap(({ site, at }) => this.book.spritesOf(site, at, plants));
    const standing = await runInSlices(renderer.createFlats(flats, () => inner.toScene([0, 0, 0])));
    // During the waits a newer `#show` or `#leave` may have ended this one. Its sprites were never
    // stored in `#standing`, so they must be released here.
    if (coming.over) {
      standing.release();
      return;
    }
    // The old veins stay up until the new ones are ready, so a redraw leaves no gap while loading.
    this.#clear();
    this.#standing = standing;
    for (const { site, at } of veins)
      if (!this.book.isSpent(site))
        this.#takeDown.push(things.add(this.book.thingFor(site, [...inner.toScene(at)] as MutableVec3)));
  }

  #clear(): void {
    // `splice(0)` empties the list as it hands over the callbacks, so a second `#clear` can't run
    // them again.
    for (const take of this.#takeDown.splice(0)) take();
    this.#standing?.release();
    this.#standing = null;
  }

  #leave(): void {
    this.#coming.end();
    this.#veins = [];
    this.#clear();
  }

  end(): void {
    this.#leave();
    for (const undo of this.#undo) undo();
  }
}
