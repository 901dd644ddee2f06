/**
 * Trees, veins and herbs that can be gathered around the player. The nodes of a map pixel are computed from
 * the terrain and drawn together. A stump or rubble remains until the next day.
 */

import { WORK_NODES_ARCHIVE } from '../../core/codes/textures';
import { runInSlices } from '../../core/steps';
import { type MapPixel, type MutableVec3, pixelKey, type Vec3 } from '../../core/units';
import type { SoftBody } from '../../player/playerMotor';
import type { Standing } from '../../render/types';
import { placeNodes, type StandingNode } from '../../rules/crafts/nodePlaces';
import { isPrecious } from '../../rules/crafts/nodes';
import type { LoadedPixel } from '../streaming/loadedPixel';
import type { WorldRuntime } from '../worldRuntime';
import type { NodeBook } from './nodeBook';

/** Seconds between updates. */
const UPDATE_INTERVAL_S = 0.7;
/**
 * The nodes of one map pixel with what is currently shown of them. Node positions are relative to
 * the pixel's corner, so the corner is added whenever a scene position is needed.
 */
interface Grove {
  readonly pixel: MapPixel;
  /** The ground that they were placed on. If that is rebuilt, they are as well. */
  readonly ground: unknown;
  readonly nodes: readonly StandingNode[];
  standing: Standing | null;
  takeDown: (() => void)[];
  /** The sprites are out of date. */
  stale: boolean;
  /**
   * Set while #show waits, so that #update does not start a second run. A change in that time sets
   * `stale` again and is drawn by a later update.
   */
  busy: boolean;
}

export class WildNodes {
  readonly #groves = new Map<string, Grove>();
  #untilUpdate = 0;
  #day = 0;
  readonly #corner: MutableVec3 = [0, 0, 0];
  /**
   * A pool that is overwritten on each call of #addTrunks; it grows to the largest number needed
   * at once.
   */
  readonly #trunks: (SoftBody & { readonly feet: MutableVec3 })[] = [];
  readonly #undo: (() => void)[];

  constructor(
    private readonly world: WorldRuntime,
    private readonly book: NodeBook,
  ) {
    this.#undo = [
      world.played.on((seconds) => this.#update(seconds)),
      world.departing.on(() => this.#clear()),
      world.events.groundProven.on(() => this.#clear()),
      world.events.seeksObstacles.on((to) => this.#addTrunks(to)),
      book.changed.on((site) => {
        for (const grove of this.#groves.values())
          if (!site || grove.nodes.some((node) => node.site === site)) grove.stale = true;
        // Makes the next tick outdoors update at once, so a node that was just used up does not
        // wait out the interval.
        this.#untilUpdate = 0;
      }),
    ];
  }

  #update(seconds: number): void {
    this.#untilUpdate -= seconds;
    if (this.#untilUpdate > 0 || this.world.controller.mode !== 'exterior') return;
    this.#untilUpdate = UPDATE_INTERVAL_S;
    if (this.#day !== this.book.today) {
      this.#day = this.book.today;
      for (const grove of this.#groves.values()) grove.stale = true;
    }
    const { streamer } = this.world;
    const { x, y } = streamer.current;
    for (const [key, grove] of this.#groves) {
      // Keeps the three by three pixels around the player: at x 10, columns 9 to 11 stay and 12 is
      // released.
      if (Math.max(Math.abs(grove.pixel.x - x), Math.abs(grove.pixel.y - y)) > 1) this.#release(key);
    }
    for (let py = y - 1; py <= y + 1; py++) {
      for (let px = x - 1; px <= x + 1; px++) {
        const loaded = streamer.at(px, py);
        if (!loaded?.ground) continue;
        const key = pixelKey(px, py);
        // Compared by identity, so rebuilt ground counts as new even if its contents are equal.
        // For a pixel without a grove, #release does nothing.
        if (this.#groves.get(key)?.ground !== loaded.ground) this.#release(key);
        const grove = this.#groves.get(key) ?? this.#plant(loaded, { x: px, y: py });
        this.#groves.set(key, grove);
        if (grove.stale && !grove.busy) void this.#show(key, grove);
      }
    }
  }

  #plant({ ground, plan }: LoadedPixel, pixel: MapPixel): Grove {
    const climate = this.world.data.maps.getClimateIndex(pixel.x, pixel.y);
    const { heights, wild, picture } = ground!;
    // Precious nodes are left out until the pixel is proven. The groundProven event clears all
    // groves, so the next update plants them again with the new answer.
    const isProven = this.world.others.isProven(pixel);
    const nodes = placeNodes(pixel, climate, {
      heights,
      surfaces: picture.surfaces,
      wild,
      rect: plan?.rect ?? null,
      burnt: picture.burnt,
    }).filter(({ site }) => isProven || !isPrecious(site.kind));
    return { pixel, ground, nodes, standing: null, takeDown: [], stale: true, busy: false };
  }

  async #show(key: string, grove: Grove): Promise<void> {
    // Cleared before the waits, not after, or a change that arrives during them would be lost.
    grove.stale = false;
    grove.busy = true;
    const { controller, renderer, streamer } = this.world;
    const { stage } = controller.scene;
    const plants = this.world.plantsAt(grove.pixel);
    await stage.art.showArchives([WORK_NODES_ARCHIVE, plants]);
    const flats = grove.nodes.flatMap(({ site, position }) => this.book.spritesOf(site, position, plants));
    // A function, because it is asked again after the waits, when the translation may be a
    // different one.
    const corner = () => streamer.pixelTranslation(grove.pixel.x, grove.pixel.y);
    const standing = flats.length > 0 ? await runInSlices(renderer.createFlats(flats, corner)) : null;
    grove.busy = false;
    // The grove may have been released or replaced during the waits. The new sprites then belong
    // to no grove, so they must be released here.
    if (this.#groves.get(key) !== grove) {
      standing?.release();
      return;
    }
    // The old sprites stay until the new ones are ready, so the nodes do not vanish in between.
    this.#takeDown(grove);
    grove.standing = standing;
    // Things go on the stage of the current scene, which may have become an interior during the
    // waits. In that case the grove stays stale and gets its things from an update outdoors.
    if (controller.mode === 'exterior') this.#makeUseful(grove, corner());
    else grove.stale = true;
  }

  #makeUseful(grove: Grove, [west, level, south]: Vec3): void {
    const { things } = this.world.controller.scene.stage;
    for (const { site, position } of grove.nodes) {
      // A spent node keeps its sprites but gets no thing, so it cannot be targeted.
      if (this.book.isSpent(site)) continue;
      const at: MutableVec3 = [west + position[0], level + position[1], south + position[2]];
      grove.takeDown.push(things.add(this.book.thingFor(site, at)));
    }
  }

  /** Trees and rocks block the player. */
  #addTrunks(to: SoftBody[]): void {
    const { streamer, body, controller } = this.world;
    const { x, y } = streamer.current;
    const grove = controller.mode === 'exterior' ? this.#groves.get(pixelKey(x, y)) : undefined;
    if (!grove) return;
    const corner = streamer.pixelTranslation(x, y, this.#corner);
    let count = 0;
    // The player's position within the pixel, comparable with node positions directly. With the
    // body at 105 and the corner at 100 this is 5: a node at 8 is 3 m off and kept, one at 10 is 5
    // m off and skipped.
    const x0 = body.pos[0] - corner[0];
    const z0 = body.pos[2] - corner[2];
    // Runs every frame, so distant nodes are skipped before anything is allocated.
    for (let at = 0; at < grove.nodes.length; at++) {
      const { site, position } = grove.nodes[at]!;
      if (Math.abs(position[0] - x0) > 4 || Math.abs(position[2] - z0) > 4) continue;
      const { skill } = site.kind;
      if (skill === 'steady' || skill === 'net' || this.book.isSpent(site)) continue;
      const trunk = this.#trunks[count] ?? {
        feet: [0, 0, 0],
        radius: 0.3,
        height: 1.2,
        dead: false,
      };
      this.#trunks[count++] = trunk;
      trunk.feet[0] = position[0] + corner[0];
      trunk.feet[1] = position[1] + corner[1];
      trunk.feet[2] = position[2] + corner[2];
      to.push(trunk);
    }
  }

  #takeDown(grove: Grove): void {
    // Emptying the list first means that a second call cannot remove the same things twice.
    for (const take of grove.takeDown.splice(0)) take();
    grove.standing?.release();
    grove.standing = null;
  }

  #release(key: string): void {
    const grove = this.#groves.get(key);
    if (grove) this.#takeDown(grove);
    this.#groves.delete(key);
  }

  #clear(): void {
    for (const key of [...this.#groves.keys()]) this.#release(key);
  }

  end(): void {
    this.#clear();
    for (const undo of this.#undo) undo();
  }
}
