/** Gold that NPCs have for cards this evening. Everybody gets a new purse the next day. */

import * as v from 'valibot';
import { MINUTES_PER_DAY } from '../../core/clock';
import { count, list, moment, type Value } from '../../core/schema';
import { purseOn } from './regulars';

/** An evening begins at noon, so that a game after midnight continues with the same purses. */
const EVENING_START = 12 * 60;
const eveningAt = (minutes: number): number => Math.floor((minutes - EVENING_START) / MINUTES_PER_DAY);

/** `changed` has the gold of each person. Everything is reset the next evening. */
export const SAVED_PURSES = v.object({
  evening: v.optional(moment('days'), 0),
  changed: list(v.tuple([v.number(), count(1e6)]), 200),
  paid: list(v.number(), 200),
});

export class Purses {
  #evening = 0;
  /** Gold of those who have won or lost something. */
  #changed = new Map<number, number>();
  /** People who have already lost a card. */
  #paid = new Set<number>();

  of(person: number, minutes: number): number {
    this.#turnTo(minutes);
    return this.#changed.get(person) ?? purseOn(person, this.#evening);
  }

  change(person: number, minutes: number, by: number): void {
    this.#changed.set(person, Math.max(0, this.of(person, minutes) + by));
  }

  hasPaidCard(person: number, minutes: number): boolean {
    this.#turnTo(minutes);
    return this.#paid.has(person);
  }

  payCard(person: number, minutes: number): void {
    this.#turnTo(minutes);
    this.#paid.add(person);
  }

  #turnTo(minutes: number): void {
    const evening = eveningAt(minutes);
    if (evening === this.#evening) return;
    this.#evening = evening;
    this.#changed.clear();
    this.#paid.clear();
  }

  write(): Value<typeof SAVED_PURSES> {
    return { evening: this.#evening, changed: [...this.#changed], paid: [...this.#paid] };
  }

  load({ evening, changed, paid }: Value<typeof SAVED_PURSES>): void {
    this.#evening = evening;
    this.#changed = new Map(changed);
    this.#paid = new Set(paid);
  }
}
