/** Fires and lights that burn in the open for as long as somebody is there to see them. */

import { EFFECTS_ARCHIVE, LIGHTS_ARCHIVE } from '../../core/codes/textures';
import type { Vec3 } from '../../core/units';
import type { BillboardBatch, Light } from '../../render/types';
import { addFireMarks } from '../../ui/hud/compass';
import type { WorldRuntime } from '../worldRuntime';

/** A record of the lights archive, or of that of effects, and the metres that its picture has. */
export interface Flame {
  readonly archive?: number;
  readonly record: number;
  readonly w: number;
  readonly h: number;
  /** What it throws on the ground, from the middle of its picture. */
  readonly glow?: { readonly colour: Vec3; readonly radius: number };
}

export const CAMP_FIRE: Flame = {
  record: 7,
  w: 0.95,
  h: 1.1,
  glow: { colour: [1, 0.58, 0.28], radius: 12 },
};

/** Over burning roofs. */
export const SMOKE: Flame = { archive: EFFECTS_ARCHIVE, record: 9, w: 13, h: 34 };

const PER_SECOND = 10;

export class OpenFires {
  readonly #burning = new Set<BillboardBatch>();
  #time = 0;
  readonly end: () => void;

  constructor(private readonly world: WorldRuntime) {
    const { camera } = world.control;
    world.hooks.compassMarks.push(() =>
      addFireMarks([], this.#places(), [camera.position[0], camera.position[2]]),
    );
    world.hooks.fires.push(() => this.#places());
    this.end = world.played.on((seconds) => {
      this.#time += seconds;
      const frame = Math.floor(this.#time * PER_SECOND);
      for (const batch of this.#burning) batch.frame = frame;
    });
  }

  *#places(): Generator<Vec3> {
    for (const { archive, record, positions } of this.#burning) {
      if (archive === LIGHTS_ARCHIVE && record === CAMP_FIRE.record) yield* positions;
    }
  }

  /** They burn as soon as their picture is there. Answers how to put them out. */
  light({ archive = LIGHTS_ARCHIVE, record, w, h, glow }: Flame, places: readonly Vec3[]): () => void {
    const { renderer, controller } = this.world;
    let batch: BillboardBatch | null = null;
    let lights: readonly Light[] = [];
    let isOut = false;
    void controller.scene.stage.art.showArchives([archive]).then(() => {
      if (isOut) return;
      batch = renderer.createBillboardBatch(archive, record, { w, h }, places);
      this.#burning.add(batch);
      if (!glow) return;
      lights = places.map(([x, y, z]) =>
        renderer.createLight([x, y + h * 0.6, z], glow.colour, glow.radius, true),
      );
    });
    return () => {
      if (isOut) return;
      isOut = true;
      for (const light of lights) renderer.releaseLight(light);
      if (!batch) return;
      this.#burning.delete(batch);
      renderer.destroyBillboardBatch(batch);
    };
  }
}
