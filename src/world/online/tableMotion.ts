/** Movements of players at card tables: they lean forward on their turn, and reach out after a move. */

import type { TableState } from '../../rules/online/tables';
import { reducedMotion } from '../../ui/skin/enhancedStyle';

/** Metres towards the table, and the duration of a reach in milliseconds. */
const [LEAN_M, REACH_M, REACH_MS] = [0.06, 0.16, 700];

export class TableMotion {
  /** Players whose turn it is, by table. */
  readonly #due = new Map<string, readonly string[]>();
  readonly #playedAt = new Map<string, number>();

  hear({ table, seats, due, playing }: TableState, now: number): void {
    const next = playing ? due.flatMap((seat) => seats[seat]?.id ?? []) : [];
    for (const id of this.#due.get(table) ?? []) if (!next.includes(id)) this.#playedAt.set(id, now);
    this.#due.set(table, next);
  }

  /** Metres that the player leans forward now. */
  leanOf(id: string, now: number): number {
    if (this.#due.size === 0 || reducedMotion()) return 0;
    const since = now - (this.#playedAt.get(id) ?? Number.NEGATIVE_INFINITY);
    if (since < REACH_MS) return REACH_M * Math.sin((since / REACH_MS) * Math.PI);
    for (const due of this.#due.values()) if (due.includes(id)) return LEAN_M;
    return 0;
  }

  forget(): void {
    this.#due.clear();
    this.#playedAt.clear();
  }
}
