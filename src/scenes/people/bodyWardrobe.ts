/** Cache of dressed 3D bodies: equal looks share one mesh, and the most recently used ones are kept. */

import type { BodyLook, BodyStock, Mount } from '../../assets/tarnwick/body';
import { ownModel } from '../../assets/tarnwick/ownTarnAssets';
import type { Renderer } from '../../render/renderer';
import type { BodyMesh } from '../../render/types';
import { DYES, dyeOf } from '../../rules/items/dyes';
import { Horse3d } from './horseRig';

/**
 * Maximum number of unused outfits in the cache. They are often needed again, because drawing a weapon
 * changes the outfit.
 */
const SPARE_MAX = 24;
/** Milliseconds after which a build that has not finished no longer blocks the next one. */
const BODY_GATE_STALL_MS = 4000;

/** Returns a function that runs builds one after the other. */
export function createBuildGate() {
  let free: Promise<void> = Promise.resolve();
  return async <T>(build: () => Promise<T>): Promise<T> => {
    const before = free;
    let open = () => {};
    free = new Promise((resolve) => {
      open = resolve;
    });
    await before;
    const stalls = setTimeout(open, BODY_GATE_STALL_MS);
    try {
      return await build();
    } finally {
      clearTimeout(stalls);
      setTimeout(open);
    }
  };
}

/** A look and its mesh. `stock` and `mesh` are both set once it is built. */
export class Outfit {
  /** Number of bodies that use it or are waiting for it. */
  worn = 0;
  stock: BodyStock | null = null;
  mesh: BodyMesh | null = null;
  /** It could not be built. */
  isLost = false;

  constructor(readonly key: string) {}
}

export class BodyWardrobe {
  /** Increases when the player's files change: then everybody needs a new outfit. */
  generation = 0;
  /** In order of use, the most recent last. */
  readonly #known = new Map<string, Outfit>();
  readonly #gate = createBuildGate();
  /** Shared by all horses. */
  #horse: BodyMesh | null = null;
  /** Meshes of built-in small objects, by name. */
  readonly #things = new Map<string, BodyMesh>();

  constructor(
    readonly renderer: Pick<Renderer, 'createBodyMesh' | 'createBody'>,
    /** The files for bodies; null if the player has none. */
    private readonly stock: () => Promise<BodyStock | null>,
    /** Receives the error if a body could not be built, or null after a success. */
    private readonly told: (error: unknown) => void = () => {},
  ) {}

  /** Gets an outfit. Every call needs a call of `leave`. */
  take(look: BodyLook): Outfit {
    const key = JSON.stringify(look);
    let outfit = this.#known.get(key);
    if (outfit) this.#known.delete(key);
    else {
      outfit = new Outfit(key);
      void this.#gate(() => this.#build(outfit!, look));
    }
    this.#known.set(key, outfit);
    outfit.worn++;
    return outfit;
  }

  saddle({ mesh }: Mount): BodyMesh {
    this.#horse ??= this.renderer.createBodyMesh(mesh);
    return this.#horse;
  }

  /** A horse without a rider; null if there are no 3D horses. */
  async createHorse(): Promise<Horse3d | null> {
    const mount = (await this.stock())?.horse;
    return mount ? new Horse3d(this.renderer, mount, this.saddle(mount)) : null;
  }

  /** `dye` is the colour of its metal. */
  thing(name: string, dye: number = DYES.Unchanged): BodyMesh {
    const key = `${name} ${dye}`;
    let mesh = this.#things.get(key);
    if (!mesh) {
      mesh = this.renderer.createBodyMesh(ownModel(name, dyeOf(dye)));
      this.#things.set(key, mesh);
    }
    return mesh;
  }

  /** Builds an outfit that will be needed soon. */
  prepare(look: BodyLook): void {
    this.leave(this.take(look));
  }

  leave(outfit: Outfit): void {
    outfit.worn--;
    if (this.#known.get(outfit.key) !== outfit) this.#releaseMesh(outfit);
    let spare = 0;
    for (const { worn } of this.#known.values()) if (worn === 0) spare++;
    for (const old of this.#known.values()) {
      if (spare <= SPARE_MAX) return;
      if (old.worn > 0) continue;
      this.#known.delete(old.key);
      this.#releaseMesh(old);
      spare--;
    }
  }

  /** Called after the player's files have changed. */
  renew(): void {
    this.generation++;
    const old = [...this.#known.values()];
    this.#known.clear();
    for (const outfit of old) this.#releaseMesh(outfit);
    this.#horse?.release();
    this.#horse = null;
  }

  async #build(outfit: Outfit, look: BodyLook): Promise<void> {
    const { generation } = this;
    try {
      const stock = await this.stock();
      outfit.isLost = stock === null;
      const mesh = stock && (await stock.dress(look));
      // It is no longer needed.
      if (!mesh || generation !== this.generation || this.#known.get(outfit.key) !== outfit) return;
      outfit.stock = stock;
      outfit.mesh = this.renderer.createBodyMesh(mesh);
      this.told(null);
    } catch (error) {
      outfit.isLost = true;
      this.told(error);
      console.warn('[tarn] a body could not be built:', error);
    }
  }

  #releaseMesh(outfit: Outfit): void {
    if (outfit.worn > 0 || !outfit.mesh) return;
    outfit.mesh.release();
    outfit.mesh = null;
  }
}
