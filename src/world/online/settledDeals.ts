/**
 * Ids of the deals that the character's goods already contain. The service repeats each deal until it has a save
 * that names it, so no id is forgotten before that.
 */

/** Ids that are remembered longer: an answer that was sent before the save arrived may still repeat them. */
const MAX_STORED = 100;

export class SettledDeals {
  readonly #ids = new Set<string>();
  /** Those that the service has in a save, in the same order. */
  readonly #stored = new Set<string>();

  has(id: string): boolean {
    return this.#ids.has(id);
  }

  add(id: string): void {
    this.#ids.add(id);
  }

  /** Call when the service has taken a save that names these. */
  markStored(ids: readonly string[]): void {
    for (const id of ids) if (this.#ids.has(id)) this.#stored.add(id);
    for (const oldest of this.#stored) {
      if (this.#stored.size <= MAX_STORED) break;
      this.#stored.delete(oldest);
      this.#ids.delete(oldest);
    }
  }

  write(): string[] {
    return [...this.#ids];
  }
}
