/** Short sprite effects: blood, sparks, dust, spell impacts. */

import { EFFECTS_ARCHIVE } from '../../core/codes/textures';
import type { Vec3 } from '../../core/units';
import type { Renderer } from '../../render/renderer';
import type { BillboardBatch } from '../../render/types';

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

interface Burst {
  readonly batch: BillboardBatch;
  readonly frames: number;
  age: number;
}

export class Bursts {
  readonly #live: Burst[] = [];

  constructor(private readonly renderer: Renderer) {}

  show(record: number, [x, y, z]: Vec3, size: number, frames = FRAMES): void {
    // The sprite's origin is its lower edge, but an effect is centred.
    const batch = this.renderer.createBillboardBatch(EFFECTS_ARCHIVE, record, size, [[x, y - size / 2, z]]);
    this.#live.push({ batch, frames, age: 0 });
  }

  update(seconds: number): void {
    for (let i = this.#live.length - 1; i >= 0; i--) {
      const burst = this.#live[i]!;
      burst.age += seconds;
      const frame = Math.floor(burst.age * PER_SECOND);
      if (frame < burst.frames) burst.batch.frame = frame;
      else {
        burst.batch.release();
        this.#live.splice(i, 1);
      }
    }
  }

  clear(): void {
    for (const { batch } of this.#live) batch.release();
    this.#live.length = 0;
  }
}
