/** Moves the world so that the player stays near zero, where 32-bit positions are precise. */

import type { MutableVec3, Vec3 } from './units';

export interface PositionHolder {
  /** Adds the shift to all stored positions; heights stay the same. Called between frames only. */
  offsetOrigin(dx: number, dz: number): void;
}

export class FloatingOrigin {
  readonly #holders = new Set<PositionHolder>();
  /** Sum of all shifts. */
  readonly #shifted = [0, 0] as [x: number, z: number];

  /** Registers a holder. Returns the unregister function. */
  register(holder: PositionHolder): () => void {
    this.#holders.add(holder);
    return () => this.#holders.delete(holder);
  }

  /** For a position that is used after an `await`: returns a function that gives it with all shifts since. */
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
