/** The world moves and the player stays near zero, so that 32-bit positions keep their precision. */

export interface PositionHolder {
  /** Adds the shift to every position held; heights stay. Called between frames only. */
  offsetOrigin(dx: number, dz: number): void;
}

export class FloatingOrigin {
  readonly #holders = new Set<PositionHolder>();

  /** Registers a holder; the answer takes it out again. */
  register(holder: PositionHolder): () => void {
    this.#holders.add(holder);
    return () => this.#holders.delete(holder);
  }

  shift(dx: number, dz: number): void {
    for (const holder of this.#holders) holder.offsetOrigin(dx, dz);
  }
}
