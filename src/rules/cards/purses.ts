/** Gold that the regulars still have this evening: whoever has lost it plays again tomorrow. */

import { MINUTES_PER_DAY } from '../../core/clock';
import { recordOf } from '../../core/loose';
import type { Json } from '../../core/saveSection';
import { purseOn } from './regulars';

/** Those who play through the night play on with what they have. */
const EVENINGS_BEGIN = 12 * 60;
const eveningAt = (minutes: number): number => Math.floor((minutes - EVENINGS_BEGIN) / MINUTES_PER_DAY);

export class Purses {
  #evening = 0;
  /** Of those who have won or lost something. */
  #changed = new Map<number, number>();
  /** Who has paid a card already. */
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

  write(): { [key: string]: Json } {
    return { evening: this.#evening, changed: [...this.#changed], paid: [...this.#paid] };
  }

  load(raw: Json | undefined): void {
    const { evening, changed, paid } = recordOf(raw);
    this.#paid = new Set((Array.isArray(paid) ? (paid as readonly unknown[]) : []).map(Number));
    this.#evening = Number.isInteger(evening) ? Number(evening) : 0;
    this.#changed = new Map(
      (Array.isArray(changed) ? (changed as readonly unknown[]) : []).flatMap((entry) => {
        const [person, gold] = Array.isArray(entry) ? (entry as readonly unknown[]) : [];
        return Number.isSafeInteger(person) && Number.isSafeInteger(gold) && Number(gold) >= 0
          ? [[Number(person), Number(gold)] as const]
          : [];
      }),
    );
  }
}
