/** Open fires and other animated lights outdoors. */

import { EFFECTS_ARCHIVE, LIGHTS_ARCHIVE } from '../../core/codes/textures';
import { Lifetime } from '../../core/lifetime';
import type { Vec3 } from '../../core/units';
import type { BillboardBatch } from '../../render/types';
import { addFireMarks } from '../../ui/hud/compass';
import type { Uses } from '../uses';

/** A sprite from the lights archive or another one, with its size in metres. */
export interface Flame {
  readonly archive?: number;
  readonly record: number;
  readonly w: number;
  readonly h: number;
  /** Its light, placed above the sprite's base. */
  readonly glow?: { readonly colour: Vec3; readonly radius: number };
  /** Metres below the ground from which it rises at first. */
  readonly rises?: number;
  readonly isSmoke?: boolean;
}

export const CAMP_FIRE: Flame = {
  record: 7,
  w: 0.95,
  h: 1.1,
  glow: { colour: [1, 0.58, 0.28], radius: 12 },
};

/** Smoke above burning roofs. */
export const SMOKE: Flame = { archive: EFFECTS_ARCHIVE, record: 13, w: 12, h: 44, isSmoke: true };

/** Smoke above the camp of a band, by which one finds or avoids it. */
export const CAMP_SMOKE: Flame = { ...SMOKE, w: 7.5, h: 28 };

const FRAMES_PER_SECOND = 10;
/** Metres per second. */
const RISING = 1.6;

export class OpenFires {
  readonly #burning = new Set<BillboardBatch>();
  /** Metres left to rise. */
  readonly #rising = new Map<BillboardBatch, number>();
  #time = 0;
  readonly end: () => void;

  constructor(
    private readonly world: Uses<
      'control' | 'controller' | 'crafts' | 'hud' | 'origin' | 'played' | 'renderer'
    >,
  ) {
    const { camera } = world.control;
    world.hud.compassMarks.answer('fires', () =>
      addFireMarks([], this.#places(), [camera.position[0], camera.position[2]]),
    );
    world.crafts.fires.answer('openFires', () => [...this.#places()]);
    this.end = world.played.on((seconds) => {
      this.#time += seconds;
      const frame = Math.floor(this.#time * FRAMES_PER_SECOND);
      for (const batch of this.#burning) batch.frame = frame;
      for (const [batch, left] of this.#rising) {
        const step = Math.min(left, RISING * seconds);
        for (const position of batch.positions) position[1] += step;
        if (step < left) this.#rising.set(batch, left - step);
        else this.#rising.delete(batch);
      }
    });
  }

  *#places(): Generator<Vec3> {
    for (const { archive, record, positions } of this.#burning) {
      if (archive === LIGHTS_ARCHIVE && record === CAMP_FIRE.record) yield* positions;
    }
  }

  /** Lights fires once the texture is loaded. Returns the function that puts them out. */
  light(
    { archive = LIGHTS_ARCHIVE, record, w, h, glow, rises = 0, isSmoke = false }: Flame,
    places: readonly Vec3[],
  ): () => void {
    const { renderer, controller, origin } = this.world;
    const spots = places.map((place) => origin.follow(place));
    const life = new Lifetime();
    void life.after(controller.scene.stage.art.showArchives([archive]), () => {
      const at = spots.map((locate) => locate());
      const from = at.map(([x, y, z]): Vec3 => [x, y - rises, z]);
      const batch = renderer.createBillboardBatch(archive, record, { w, h }, from);
      batch.thins = isSmoke;
      batch.floats = isSmoke;
      this.#burning.add(batch);
      if (rises > 0) this.#rising.set(batch, rises);
      life.onEnd(() => {
        this.#burning.delete(batch);
        this.#rising.delete(batch);
        batch.release();
      });
      if (!glow) return;
      for (const [x, y, z] of at) {
        const light = renderer.createLight([x, y + h * 0.6, z], glow.colour, glow.radius, true);
        life.onEnd(() => light.release());
      }
    });
    return () => life.end();
  }
}
