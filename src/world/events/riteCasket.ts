/** The casket beside the rite's fire. It is filled once a day, until something is taken from it. */

import { lwRng } from '../../core/maths/seed';
import type { Vec3 } from '../../core/units';
import type { DailyGateSite } from '../../life/events/dailyGate';
import type { Entity } from '../../rules/entity';
import { countAll } from '../../rules/items/stacks';
import { findFor, rollLoot } from '../../rules/loot/lootTables';
import type { FightStage } from '../../scenes/foes/fightStage';
import type { ItemPile } from '../../scenes/foes/itemPiles';

/** Metres above the ground, and the player's distance in metres at which it is filled. */
const [HEIGHT, FILL_DISTANCE] = [0.6, 40];

export class RiteCasket {
  /** World day on which something was last taken. */
  takenOn = -1;
  #pile: ItemPile | null = null;
  /** Number of items in it when it was last checked. */
  #itemCount = 0;

  /** Resets it after loading a save: things taken after that save are there again. */
  restore(takenOn: number): void {
    this.takenOn = takenOn;
    this.#pile = null;
  }

  /** Returns the casket if it was just filled. */
  update(
    site: DailyGateSite,
    { piles }: FightStage,
    [x, y, z]: Vec3,
    away: number,
    finder: Entity,
  ): ItemPile | null {
    const key = `breach:${site.key}/casket`;
    const known = this.#pile;
    if (known?.key === key && countAll(known.items) !== this.#itemCount) this.takenOn = site.day;
    this.#pile = [...piles.all].find((pile) => pile.key === key) ?? null;
    const isFilled = !this.#pile && away <= FILL_DISTANCE && this.takenOn !== site.day;
    if (isFilled) {
      const loot = rollLoot(
        'chest',
        { ...findFor(finder), level: finder.level + 2 },
        lwRng('casket', site.key),
      );
      const options = { key, label: 'breach.casket', record: 1, noStore: true };
      this.#pile = piles.seedPile(loot, [x, y + HEIGHT, z], options);
    }
    if (this.#pile && this.#pile !== known) this.#itemCount = countAll(this.#pile.items);
    return isFilled ? this.#pile : null;
  }
}
