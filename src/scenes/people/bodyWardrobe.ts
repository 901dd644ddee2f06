/** Bodies in the round, dressed: all who look alike share one mesh, and the newest are kept for whoever comes back. */

import type { BodyLook, BodyStock, Mount } from '../../assets/tarnwick/body';
import { ownModel } from '../../assets/tarnwick/ownTarnAssets';
import type { Renderer } from '../../render/renderer';
import type { BodyMesh } from '../../render/types';
import { RoundHorse } from './horseRig';

/** Outfits that nobody wears any more are kept up to so many: blades are drawn and put away all the time. */
const SPARE_MAX = 24;
/** Milliseconds after which a body that is still not put together keeps the others waiting no longer. */
const BODY_GATE_STALL_MS = 4000;

/** Lets one body after the other be put together, with a frame between them. */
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

/** What somebody looks like; stock and mesh come together, once it has been put together. */
export class Outfit {
  /** How many wear it, or are about to. */
  worn = 0;
  stock: BodyStock | null = null;
  mesh: BodyMesh | null = null;
  /** Nothing comes of it. */
  isLost = false;

  constructor(readonly key: string) {}
}

export class BodyWardrobe {
  /** Counts on when bodies are made of other files than before: everybody is to be dressed anew. */
  generation = 0;
  /** Whoever was asked for last stands last. */
  readonly #known = new Map<string, Outfit>();
  readonly #gate = createBuildGate();
  /** All horses are one. */
  #horse: BodyMesh | null = null;
  /** The game's own small things, by their names. */
  readonly #things = new Map<string, BodyMesh>();

  constructor(
    readonly renderer: Pick<Renderer, 'createBodyMesh' | 'createBody'>,
    /** What bodies are made of; null where the player has nothing of it. */
    private readonly stock: () => Promise<BodyStock | null>,
    /** Hears why somebody could not be dressed, or null once it went well. */
    private readonly told: (error: unknown) => void = () => {},
  ) {}

  /** Whoever takes an outfit hands it back with `leave`. */
  take(look: BodyLook): Outfit {
    const key = JSON.stringify(look);
    let outfit = this.#known.get(key);
    if (outfit) this.#known.delete(key);
    else {
      outfit = new Outfit(key);
      void this.#gate(() => this.#sew(outfit!, look));
    }
    this.#known.set(key, outfit);
    outfit.worn++;
    return outfit;
  }

  saddle({ mesh }: Mount): BodyMesh {
    this.#horse ??= this.renderer.createBodyMesh(mesh);
    return this.#horse;
  }

  /** A horse that nobody rides; null where there are only pictures of one. */
  async lead(): Promise<RoundHorse | null> {
    const mount = (await this.stock())?.horse;
    return mount ? new RoundHorse(this.renderer, mount, this.saddle(mount)) : null;
  }

  thing(name: string): BodyMesh {
    let mesh = this.#things.get(name);
    if (!mesh) {
      mesh = this.renderer.createBodyMesh(ownModel(name));
      this.#things.set(name, mesh);
    }
    return mesh;
  }

  /** Has an outfit ready that somebody is about to put on. */
  prepare(look: BodyLook): void {
    this.leave(this.take(look));
  }

  leave(outfit: Outfit): void {
    outfit.worn--;
    if (this.#known.get(outfit.key) !== outfit) this.#burn(outfit);
    let spare = 0;
    for (const { worn } of this.#known.values()) if (worn === 0) spare++;
    for (const old of this.#known.values()) {
      if (spare <= SPARE_MAX) return;
      if (old.worn > 0) continue;
      this.#known.delete(old.key);
      this.#burn(old);
      spare--;
    }
  }

  /** The player has brought other files, or taken them away. */
  renew(): void {
    this.generation++;
    const old = [...this.#known.values()];
    this.#known.clear();
    for (const outfit of old) this.#burn(outfit);
    this.#horse?.release();
    this.#horse = null;
  }

  async #sew(outfit: Outfit, look: BodyLook): Promise<void> {
    const { generation } = this;
    try {
      const stock = await this.stock();
      outfit.isLost = stock === null;
      const mesh = stock && (await stock.dress(look));
      // Nobody waits for it any more.
      if (!mesh || generation !== this.generation || this.#known.get(outfit.key) !== outfit) return;
      outfit.stock = stock;
      outfit.mesh = this.renderer.createBodyMesh(mesh);
      this.told(null);
    } catch (error) {
      outfit.isLost = true;
      this.told(error);
      console.warn('[tarn] a body could not be put together:', error);
    }
  }

  #burn(outfit: Outfit): void {
    if (outfit.worn > 0 || !outfit.mesh) return;
    outfit.mesh.release();
    outfit.mesh = null;
  }
}
