/**
 * Counts the blows that the fighters of guild battles receive. Each game reports the fall of its own player, but a changed
 * game never does. So after many blows the service counts a fighter as fallen, whatever their game says.
 */

import { FIGHT_MS } from '../../src/rules/online/guilds/battle';
import { fallAfterBlows } from '../accounts/guilds/charters';
import { type Database, isUnavailable } from '../database/database';

/** Several times as many as the best armour, potions and spells withstand. */
export const MAX_BLOWS = 120;
/** Milliseconds between two blows of a fighter that count. */
const MIN_INTERVAL_MS = 500;

/** Milliseconds between two checks whether enough of the blows were by opponents. */
const CHECK_INTERVAL_MS = 5000;

interface Struck {
  readonly since: number;
  checkedAt: number;
  /** Blows by each attacker, and the time of the last one. */
  readonly by: Map<string, { count: number; at: number }>;
}

export class BattleBlows {
  readonly #struck = new Map<string, Struck>();

  constructor(
    private readonly database: Database,
    private readonly now: () => number,
  ) {}

  /** Call for each blow that was passed on. */
  count(from: string, to: string): void {
    const now = this.now();
    let struck = this.#struck.get(to);
    if (!struck || now - struck.since > FIGHT_MS) {
      this.#forgetOld(now);
      struck = { since: now, checkedAt: Number.NEGATIVE_INFINITY, by: new Map() };
      this.#struck.set(to, struck);
    }
    const known = struck.by.get(from) ?? { count: 0, at: Number.NEGATIVE_INFINITY };
    if (now - known.at < MIN_INTERVAL_MS) return;
    struck.by.set(from, { count: known.count + 1, at: now });
    let all = 0;
    for (const { count } of struck.by.values()) all += count;
    if (all < MAX_BLOWS || now - struck.checkedAt < CHECK_INTERVAL_MS) return;
    struck.checkedAt = now;
    this.#checkFall(to, struck);
  }

  #forgetOld(now: number): void {
    for (const [id, { since }] of this.#struck) if (now - since > FIGHT_MS) this.#struck.delete(id);
  }

  #checkFall(character: string, { by }: Struck): void {
    const counts = new Map([...by].map(([from, { count }]) => [from, count]));
    void this.database
      .begin((sql) => fallAfterBlows(sql, character, counts, MAX_BLOWS, this.now()))
      .catch((error: unknown) => {
        if (!isUnavailable(error)) console.error('[relay] a fall in a battle was not counted:', error);
      });
  }
}
