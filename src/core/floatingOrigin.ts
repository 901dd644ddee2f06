/** The world moves and the player stays near zero, so that 32-bit positions keep their precision. */

import type { MutableVec3, Vec3 } from './units';

export interface PositionHolder {
  /** Adds the shift to every position held; heights stay. Called between frames only. */
  offsetOrigin(dx: number, dz: number): void;
}

export class FloatingOrigin {
  readonly #holders = new Set<PositionHolder>();
  /** Sum of all shifts. */
  readonly #shifted = [0, 0] as [x: number, z: number];

  /** Registers a holder; the answer takes it out again. */
  register(holder: PositionHolder): () => void {
    this.#holders.add(holder);
    return () => this.#holders.delete(holder);
  }

  /** For a position that is used after an `await`: returns where it is by then. */
  follow([x, y, z]: Vec3): () => MutableVec3 {
    const [east, north] = this.#shifted;
    return () => [x + this.#shifted[0] - east, y, z + this.#shifted[1] - north];
  }

  shift(dx: number, dz: number): void {
    this.#shifted[0] += dx;
    this.#shifted[1] += dz;
    for (const holder of this.#holders) holder.offsetOrigin(dx, dz);
  }
}
