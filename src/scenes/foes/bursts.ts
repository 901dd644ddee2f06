/** Short sprite effects: blood, sparks, dust, spell impacts. */

import { EFFECTS_ARCHIVE } from '../../core/codes/textures';
import { clamp } from '../../core/maths/scalar';
import type { Vec3 } from '../../core/units';
import type { Renderer } from '../../render/renderer';
import type { BillboardBatch, Light } from '../../render/types';
import { ELEMENT_COLOURS, spellLight } from './missileSprites';

/** Records of the effects archive. */
export const EFFECT = {
  blood: 0,
  spark: 1,
  dust: 2,
  splash: 3,
  /** The first of five, one for each element. */
  burst: 4,
  smoke: 9,
  /** A line on the ground. */
  mark: 10,
  /** Dark fog, and a hole in the ground. */
  murk: 11,
  pit: 12,
} as const;

const PER_SECOND = 18;
const FRAMES = 8;

/** Radius of a spell's light in metres, for each metre of the effect, and its limits. */
const [LIGHT_PER_METRE, MIN_LIGHT_M, MAX_LIGHT_M] = [5, 5, 10];

interface Burst {
  readonly batch: BillboardBatch;
  readonly frames: number;
  /** The light of a spell, which shrinks from this radius in metres. */
  readonly light: Light | null;
  readonly radius: number;
  age: number;
}

export class Bursts {
  readonly #live: Burst[] = [];

  constructor(private readonly renderer: Renderer) {}

  show(record: number, [x, y, z]: Vec3, size: number, frames = FRAMES): void {
    // The sprite's origin is its lower edge, but an effect is centred.
    const batch = this.renderer.createBillboardBatch(EFFECTS_ARCHIVE, record, size, [[x, y - size / 2, z]]);
    batch.floats = true;
    const element = record - EFFECT.burst;
    const radius = clamp(size * LIGHT_PER_METRE, MIN_LIGHT_M, MAX_LIGHT_M);
    const light = element in ELEMENT_COLOURS ? spellLight(this.renderer, element, [x, y, z], radius) : null;
    this.#live.push({ batch, frames, light, radius, age: 0 });
  }

  update(seconds: number): void {
    for (let i = this.#live.length - 1; i >= 0; i--) {
      const burst = this.#live[i]!;
      burst.age += seconds;
      const frame = Math.floor(burst.age * PER_SECOND);
      if (frame < burst.frames) {
        burst.batch.frame = frame;
        if (burst.light) burst.light.radius = burst.radius * (1 - frame / burst.frames);
      } else {
        this.#release(burst);
        this.#live.splice(i, 1);
      }
    }
  }

  #release({ batch, light }: Burst): void {
    batch.release();
    light?.release();
  }

  clear(): void {
    for (const burst of this.#live) this.#release(burst);
    this.#live.length = 0;
  }
}
