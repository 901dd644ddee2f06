/**
 * Trees to fell, veins and herbs around the player. A map pixel's nodes follow from the land, stand in a draw, and fall
 * when they are worked out: a stump or a heap of stones stays until another day.
 */

import { MINUTES_PER_DAY } from '../../core/clock';
import { GROUND } from '../../core/codes/ground';
import { WORK_NODES_ARCHIVE } from '../../core/codes/textures';
import { WORK_NODES, type WorkNode } from '../../core/codes/workNodes';
import { groundHeightAt, tileIndex } from '../../core/groundGrid';
import { inSlices } from '../../core/steps';
import { type MapPixel, type MutableVec3, pixelKey, TILE_METRES, type Vec3 } from '../../core/units';
import type { SoftBody } from '../../player/playerMotor';
import type { FlatPlacement, Standing } from '../../render/types';
import { type NodeSite, nodesOn } from '../../rules/crafts/nodes';
import { type Thing, USE_REACH } from '../../scenes/things';
import type { LoadedPixel } from '../streaming/loadedPixel';
import type { WorldRuntime } from '../worldRuntime';

/** Real seconds between two looks around. */
const EVERY = 0.7;
/** Metres around a town and above the sea that stay free, and the steepest ground that anything stands on. */
const TOWN_MARGIN = 14;
const DRY = 0.6;
/** Metres of water that one can stand in, where schools rise. */
const SHALLOWS = [0.35, 1.2] as const;
const STEEP = 0.9;
const WILD_SITE = 45;
/** The tile that a code stands for, without its turns. */
const TILE = 0x3f;

interface Size {
  readonly radius: number;
  readonly height: number;
}
const TREE: Size = { radius: 0.45, height: 3 };
const ROCK: Size = { radius: 0.8, height: 1.2 };
const HERBS: Size = { radius: 0.6, height: 0.6 };
const SCHOOL: Size = { radius: 1.3, height: 0.6 };
/** Plants and stones of every climate that look most like them. */
const LIKE = { chop: 28, strike: 20, steady: 4, net: 4 } as const;
const SIZES = { chop: TREE, strike: ROCK, steady: HERBS, net: SCHOOL } as const;

/** A node that stands, with its place in the map pixel's frame. */
export interface StandingNode {
  readonly site: NodeSite;
  readonly position: Vec3;
}

interface Grove {
  readonly pixel: MapPixel;
  readonly nodes: readonly StandingNode[];
  standing: Standing | null;
  takeDown: (() => void)[];
  /** Something was worked out since its picture was made. */
  stale: boolean;
  busy: boolean;
}

export class WildNodes {
  readonly #groves = new Map<string, Grove>();
  /** Nodes that were worked out, and on which day of the world. */
  readonly #spent = new Map<string, number>();
  readonly #sites = new WeakMap<Thing, NodeSite>();
  #left = 0;
  #day = 0;
  readonly #trunks: (SoftBody & { readonly feet: MutableVec3 })[] = [];
  readonly #undo: (() => void)[];

  constructor(
    private readonly world: WorldRuntime,
    private readonly host: { name(site: NodeSite): string; begin(node: StandingNode, at: Vec3): void },
  ) {
    this.#undo = [
      world.played.on((seconds) => this.#update(seconds)),
      world.departing.on(() => this.#clear()),
    ];
    world.hooks.inTheWay.push((to) => this.#addTrunks(to));
  }

  get today(): number {
    return Math.floor(this.world.clock.worldMinutes / MINUTES_PER_DAY);
  }

  /** What one looks at, if that is a node. */
  nodeOf = (thing: Thing): NodeSite | null => this.#sites.get(thing) ?? null;

  isSpent = ({ key }: NodeSite): boolean => this.#spent.get(key) === this.today;

  /** Nobody finds anything here until tomorrow. */
  spend(site: NodeSite): void {
    this.#spent.set(site.key, this.today);
    for (const grove of this.#groves.values())
      if (grove.nodes.some((node) => node.site === site)) grove.stale = true;
    this.#left = 0;
  }

  #update(seconds: number): void {
    this.#left -= seconds;
    if (this.#left > 0 || this.world.controller.mode !== 'exterior') return;
    this.#left = EVERY;
    if (this.#day !== this.today) {
      this.#day = this.today;
      for (const grove of this.#groves.values()) grove.stale = true;
    }
    const { streamer } = this.world;
    const { x, y } = streamer.current;
    for (const [key, grove] of this.#groves) {
      if (Math.max(Math.abs(grove.pixel.x - x), Math.abs(grove.pixel.y - y)) > 1) this.#release(key);
    }
    for (let py = y - 1; py <= y + 1; py++) {
      for (let px = x - 1; px <= x + 1; px++) {
        const loaded = streamer.at(px, py);
        if (!loaded?.ground) continue;
        const key = pixelKey(px, py);
        const grove = this.#groves.get(key) ?? this.#plant(loaded, { x: px, y: py });
        this.#groves.set(key, grove);
        if (grove.stale && !grove.busy) void this.#show(key, grove);
      }
    }
  }

  /** Whatever has a place: dry, level, off the roads and out of the towns. */
  #plant({ ground, plan }: LoadedPixel, pixel: MapPixel): Grove {
    const climate = this.world.data.maps.getClimateIndex(pixel.x, pixel.y);
    const { heights, tiles, wild } = ground!;
    const rect = plan?.rect;
    const nodes = nodesOn(pixel.x, pixel.y, climate).flatMap((site): StandingNode[] => {
      const { x, z } = site;
      const inTown =
        rect &&
        x > rect.xMin * TILE_METRES - TOWN_MARGIN &&
        x < rect.xMax * TILE_METRES + TOWN_MARGIN &&
        z > rect.yMin * TILE_METRES - TOWN_MARGIN &&
        z < rect.yMax * TILE_METRES + TOWN_MARGIN;
      const inSite = wild && Math.hypot(x - wild.position[0] - 25, z - wild.position[2] - 25) < WILD_SITE;
      const tile = tiles[tileIndex(Math.floor(x / TILE_METRES), Math.floor(z / TILE_METRES))]! & TILE;
      const y = groundHeightAt(heights, x, z);
      if (site.kind.skill === 'net')
        return -y > SHALLOWS[0] && -y < SHALLOWS[1] ? [{ site, position: [x, 0, z] }] : [];
      if (inTown || inSite || tile === GROUND.Water || tile >= GROUND.Cobbles) return [];
      const slope = Math.max(
        Math.abs(groundHeightAt(heights, x + 1, z) - y),
        Math.abs(groundHeightAt(heights, x, z + 1) - y),
      );
      return y < DRY || slope > STEEP ? [] : [{ site, position: [x, y - slope * 0.3, z] }];
    });
    return { pixel, nodes, standing: null, takeDown: [], stale: true, busy: false };
  }

  async #show(key: string, grove: Grove): Promise<void> {
    grove.stale = false;
    grove.busy = true;
    const { controller, renderer, streamer } = this.world;
    const { stage } = controller.scene;
    const plants = this.world.plantsAt(grove.pixel);
    await stage.art.showArchives([WORK_NODES_ARCHIVE, plants]);
    const flats = grove.nodes.flatMap(({ site, position }) => this.#flatOf(site, position, plants));
    const corner = () => streamer.pixelTranslation(grove.pixel.x, grove.pixel.y);
    const standing = flats.length > 0 ? await inSlices(renderer.createFlats(flats, corner)) : null;
    grove.busy = false;
    if (this.#groves.get(key) !== grove) {
      if (standing) renderer.release(standing);
      return;
    }
    this.#takeDown(grove);
    grove.standing = standing;
    if (controller.mode === 'exterior') this.#makeUseful(grove, corner());
    else grove.stale = true;
  }

  #flatOf(site: NodeSite, position: Vec3, plants: number): FlatPlacement[] {
    const { node, leaves, skill } = site.kind;
    const isSpent = this.isSpent(site);
    const sways = !isSpent && (skill === 'chop' || skill === 'steady');
    // A data folder without pictures of nodes has its trees, rocks and flowers.
    if (!this.world.renderer.knows(WORK_NODES_ARCHIVE))
      return isSpent || skill === 'net' ? [] : [{ archive: plants, record: LIKE[skill], position, sways }];
    const shown: WorkNode | null = isSpent ? leaves : node;
    if (shown === null) return [];
    return [{ archive: WORK_NODES_ARCHIVE, record: WORK_NODES.indexOf(shown), position, sways }];
  }

  #makeUseful(grove: Grove, [west, level, south]: Vec3): void {
    const { things } = this.world.controller.scene.stage;
    for (const node of grove.nodes) {
      const { site, position } = node;
      if (this.isSpent(site)) continue;
      const at: MutableVec3 = [west + position[0], level + position[1], south + position[2]];
      const thing: Thing = {
        kind: 'thing',
        position: at,
        ...SIZES[site.kind.skill],
        solid: null,
        reach: USE_REACH,
        name: () => this.host.name(site),
        use: () => this.host.begin(node, at),
      };
      this.#sites.set(thing, site);
      grove.takeDown.push(things.add(thing));
    }
  }

  /** Trees and rocks are as solid as any others. */
  #addTrunks(to: SoftBody[]): void {
    const { streamer, body, controller } = this.world;
    const { x, y } = streamer.current;
    const grove = controller.mode === 'exterior' ? this.#groves.get(pixelKey(x, y)) : undefined;
    if (!grove) return;
    const [west, level, south] = streamer.pixelTranslation(x, y);
    let count = 0;
    const [x0, z0] = [body.pos[0] - west, body.pos[2] - south];
    for (const { site, position } of grove.nodes) {
      if (Math.abs(position[0] - x0) > 4 || Math.abs(position[2] - z0) > 4) continue;
      const { skill } = site.kind;
      if (skill === 'steady' || skill === 'net' || this.isSpent(site)) continue;
      const trunk = this.#trunks[count] ?? {
        feet: [0, 0, 0],
        radius: 0.3,
        height: 1.2,
        dead: false,
      };
      this.#trunks[count++] = trunk;
      trunk.feet[0] = position[0] + west;
      trunk.feet[1] = position[1] + level;
      trunk.feet[2] = position[2] + south;
      to.push(trunk);
    }
  }

  // --- Saves

  /** What was worked out today; older days count no more. */
  write(): { readonly day: number; readonly keys: readonly string[] } {
    const day = this.today;
    return { day, keys: [...this.#spent].flatMap(([key, on]) => (on === day ? [key] : [])) };
  }

  load(day: number, keys: readonly string[]): void {
    this.#spent.clear();
    for (const key of keys) this.#spent.set(key, day);
    for (const grove of this.#groves.values()) grove.stale = true;
  }

  #takeDown(grove: Grove): void {
    for (const take of grove.takeDown.splice(0)) take();
    if (grove.standing) this.world.renderer.release(grove.standing);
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
