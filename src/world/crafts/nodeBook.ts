/**
 * Gathering nodes, outdoors and in dungeons: which are used up today, how they look, and their usable things.
 */

import { MINUTES_PER_DAY } from '../../core/clock';
import { WORK_NODES_ARCHIVE } from '../../core/codes/textures';
import { WORK_NODES, type WorkNode } from '../../core/codes/workNodes';
import { Emitter } from '../../core/emitter';
import type { MutableVec3, Vec3 } from '../../core/units';
import type { FlatPlacement } from '../../render/types';
import type { NodeSite } from '../../rules/crafts/nodes';
import { type Thing, USE_REACH } from '../../scenes/things';
import type { Uses } from '../uses';

interface Size {
  readonly radius: number;
  readonly height: number;
}
const TREE: Size = { radius: 0.45, height: 3 };
const ROCK: Size = { radius: 0.8, height: 1.2 };
const HERBS: Size = { radius: 0.6, height: 0.6 };
const SCHOOL: Size = { radius: 1.3, height: 0.6 };
const SIZES = { chop: TREE, strike: ROCK, steady: HERBS, net: SCHOOL } as const;
/** Plants or rocks that replace each kind if the data has no node sprites. */
const FALLBACK_RECORDS = { chop: 28, strike: 20, steady: 4, net: 4 } as const;

export interface NodeHost {
  /** The text at the crosshair. */
  name(site: NodeSite): string;
  /** Starts the gathering mini-game. */
  begin(site: NodeSite, at: Vec3): void;
}

export class NodeBook {
  /** The node that was used up. Null after loading, when any may have changed. */
  readonly changed = new Emitter<[site: NodeSite | null]>();
  /** Nodes that are used up, with the day of the world. */
  readonly #spent = new Map<string, number>();
  readonly #sites = new WeakMap<Thing, NodeSite>();

  constructor(
    private readonly world: Uses<'clock' | 'renderer'>,
    private readonly host: NodeHost,
  ) {}

  get today(): number {
    return Math.floor(this.world.clock.worldMinutes / MINUTES_PER_DAY);
  }

  isSpent = ({ key }: NodeSite): boolean => this.#spent.get(key) === this.today;

  /** Nothing can be gathered here until tomorrow. */
  spend(site: NodeSite): void {
    this.#spent.set(site.key, this.today);
    this.changed.emit(site);
  }

  /** The node of a thing, or null. */
  nodeOf = (thing: Thing): NodeSite | null => this.#sites.get(thing) ?? null;

  thingFor(site: NodeSite, at: MutableVec3): Thing {
    const thing: Thing = {
      kind: 'thing',
      position: at,
      ...SIZES[site.kind.skill],
      solid: null,
      reach: USE_REACH,
      name: () => this.host.name(site),
      use: () => this.host.begin(site, at),
    };
    this.#sites.set(thing, site);
    return thing;
  }

  /**
   * The sprite for its current state, or nothing if it is gone. Without node sprites in the data, an ordinary
   * plant or rock.
   */
  spritesOf(site: NodeSite, position: Vec3, plants: number): FlatPlacement[] {
    const { node, leaves, skill } = site.kind;
    const isSpent = this.isSpent(site);
    const sways = !isSpent && (skill === 'chop' || skill === 'steady');
    if (!this.world.renderer.hasArchive(WORK_NODES_ARCHIVE))
      return isSpent || skill === 'net'
        ? []
        : [{ archive: plants, record: FALLBACK_RECORDS[skill], position, sways }];
    const shown: WorkNode | null = isSpent ? leaves : node;
    if (shown === null) return [];
    return [{ archive: WORK_NODES_ARCHIVE, record: WORK_NODES.indexOf(shown), position, sways }];
  }

  // --- Saves

  /** Only nodes used up today: older ones have regrown. */
  write(): { readonly day: number; readonly keys: readonly string[] } {
    const day = this.today;
    return { day, keys: [...this.#spent].flatMap(([key, on]) => (on === day ? [key] : [])) };
  }

  load(day: number, keys: readonly string[]): void {
    this.#spent.clear();
    for (const key of keys) this.#spent.set(key, day);
    this.changed.emit(null);
  }
}
