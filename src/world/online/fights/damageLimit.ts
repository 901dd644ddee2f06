/**
 * Limits the damage that other players report to the foes of this game. It is only as high as a character of their
 * level can do with the best weapons and spells, so a changed game cannot kill all foes at once.
 */

const HIGHEST_LEVEL = 100;
/** Health per second, of all foes together: a spell may hit several. */
const damagePerSecond = (level: number): number => 150 + 5 * Math.min(HIGHEST_LEVEL, Math.max(1, level));
/** Seconds of this damage that may arrive at once: a backstab, a spell among a crowd, a short interruption. */
const BURST_S = 3;

export class DamageLimit {
  /** What each player can still do now, and when that was calculated. */
  readonly #left = new Map<string, { readonly damage: number; readonly at: number }>();

  /** Returns the part of the damage that counts. */
  take(from: string, level: number, damage: number, now: number): number {
    const perSecond = damagePerSecond(level);
    const known = this.#left.get(from);
    const gained = known ? known.damage + ((now - known.at) / 1000) * perSecond : Number.POSITIVE_INFINITY;
    const left = Math.min(perSecond * BURST_S, gained);
    const counts = Math.min(damage, Math.floor(left));
    this.#left.set(from, { damage: left - counts, at: now });
    return counts;
  }

  forget(from: string): void {
    this.#left.delete(from);
  }
}
