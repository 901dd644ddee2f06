/** What the faithful have laid ready beside their fire: full until somebody takes from it, and then not again that day. */

import { lwRng } from '../../core/maths/seed';
import type { Vec3 } from '../../core/units';
import type { DailyGateSite } from '../../life/events/dailyGate';
import { countOf } from '../../rules/items/stacks';
import { rollLoot } from '../../rules/loot/lootTables';
import type { FightStage } from '../../scenes/foes/fightStage';
import type { ItemPile } from '../../scenes/foes/itemPiles';
import { t } from '../../text/textManager';

/** Metres above the ground, and from it within which it is filled. */
const [RAISED, FILLED_WITHIN] = [0.6, 40];

const thingsIn = ({ items }: ItemPile): number => items.reduce((sum, item) => sum + countOf(item), 0);

export class RiteCasket {
  /** The last day on which somebody took from it. */
  takenOn = -1;
  #pile: ItemPile | null = null;
  /** Things that lay in it. */
  #laid = 0;

  /** A save was loaded: what was taken after it lies there again. */
  restore(takenOn: number): void {
    this.takenOn = takenOn;
    this.#pile = null;
  }

  tend(site: DailyGateSite, { piles }: FightStage, [x, y, z]: Vec3, away: number, level: number): void {
    const key = `breach:${site.key}/casket`;
    const known = this.#pile;
    if (known?.key === key && thingsIn(known) !== this.#laid) this.takenOn = site.day;
    this.#pile = [...piles.all].find((pile) => pile.key === key) ?? null;
    if (!this.#pile && away <= FILLED_WITHIN && this.takenOn !== site.day) {
      const loot = rollLoot('chest', { level: level + 2 }, lwRng('casket', site.key));
      const options = { key, label: t('breach.casket'), record: 1, noStore: true };
      this.#pile = piles.seedPile(loot, [x, y + RAISED, z], options);
    }
    if (this.#pile && this.#pile !== known) this.#laid = thingsIn(this.#pile);
  }
}
