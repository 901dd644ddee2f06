/**
 * Owner of temporary things: a visit to a house, the foes of a quest, a window. What is still loading when the lifetime
 * ends is dropped.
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

  /** Adds callbacks for the end, which are called latest first. Calls them immediately if it has ended already. */
  onEnd(...ends: readonly (() => void)[]): void {
    if (this.#over) for (const end of ends) end();
    else this.#ends.push(...ends);
  }

  /** Passes the result on unless the lifetime has ended meanwhile. Errors after the end are ignored. */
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

  /** A shorter lifetime within this one: it ends with this one at the latest. */
  part(): Lifetime {
    const part = new Lifetime();
    const end = () => part.end();
    this.onEnd(end);
    // Without this, a long lifetime would collect the callbacks of all its ended parts.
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
