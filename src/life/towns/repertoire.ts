/** Lets people who talk one after the other say different things. */

import type { RandomSource } from '../../core/random';

/** Lines that are remembered. More than a player hears in one round of a square. */
const REMEMBERED = 120;

export class Repertoire {
  /** Oldest first. */
  readonly #said = new Set<string>();

  /** One of the lines that were not said lately, or the one that was said longest ago. */
  choose(lines: readonly string[], random: RandomSource): string | null {
    const fresh = lines.filter((line) => !this.#said.has(line));
    const oldest = () => [...this.#said].find((line) => lines.includes(line));
    const line = fresh[Math.floor(random() * fresh.length)] ?? oldest();
    if (line === undefined) return null;
    this.#remember(line);
    return line;
  }

  /** Whether one of the lines was not said lately. */
  hasNew(lines: readonly string[]): boolean {
    return lines.some((line) => !this.#said.has(line));
  }

  /** Whether a line was not said lately. From now on it was. */
  isNew(line: string): boolean {
    if (this.#said.has(line)) return false;
    this.#remember(line);
    return true;
  }

  #remember(line: string): void {
    this.#said.delete(line);
    this.#said.add(line);
    for (const old of this.#said) if (this.#said.size > REMEMBERED) this.#said.delete(old);
  }
}
