/**
 * Owner of what is put up for a while: a visit to a house, the foes of a quest, a window. What is still being loaded when
 * the lifetime ends is never put up.
 *
 *   const visit = new Lifetime();
 *   visit.onEnd(world.played.on(…), () => lamp.release());
 *   await visit.after(preparePieces(…), () => …);   // not called if the visit has ended
 *   visit.end();
 */
export class Lifetime {
  #ends: (() => void)[] = [];
  #over = false;

  get over(): boolean {
    return this.#over;
  }

  /** Called at the end, the latest first; at once if it is over already. */
  onEnd(...ends: readonly (() => void)[]): void {
    if (this.#over) for (const end of ends) end();
    else this.#ends.push(...ends);
  }

  /** Passes the result on, unless the lifetime has ended meanwhile; a failure then matters to nobody either. */
  async after<Value>(work: Promise<Value>, use: (value: Value) => void): Promise<void> {
    let value: Value;
    try {
      value = await work;
    } catch (error) {
      if (this.#over) return;
      throw error;
    }
    if (!this.#over) use(value);
  }

  /** A shorter lifetime within this one: it ends with it, or sooner. */
  part(): Lifetime {
    const part = new Lifetime();
    const end = () => part.end();
    this.onEnd(end);
    // A long lifetime may have many short parts.
    part.onEnd(() => {
      this.#ends = this.#ends.filter((other) => other !== end);
    });
    return part;
  }

  end(): void {
    if (this.#over) return;
    this.#over = true;
    for (const end of this.#ends.splice(0).reverse()) end();
  }
}
