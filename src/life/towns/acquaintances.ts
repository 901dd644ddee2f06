/** The people whom the player has talked to, and their grudges. */

import * as v from 'valibot';
import { book, count, moment, type Value } from '../../core/schema';
import type { PersonCard, Standing } from './personCard';

interface Acquaintance {
  lastSeen: number;
  /** Number of days on which they talked. */
  meetings: number;
  grudge: 'slain' | 'crime' | null;
}

/** Number of such days after which a person is a friend. */
const FRIEND_AFTER_DAYS = 4;

/** By person: last day seen, number of days on which they talked, and grudge. */
export const KNOWN = book(
  v.tuple([moment('worldDays'), count(10_000), v.nullable(v.picklist(['slain', 'crime']))]),
  5000,
);

export class Acquaintances {
  readonly #known = new Map<string, Acquaintance>();

  /** Records a conversation. Returns the previous relation; null for a stranger. */
  meet(person: string, day: number): PersonCard | null {
    const known = this.#known.get(person);
    const card = known ? { standing: standingOf(known), days: Math.max(0, day - known.lastSeen) } : null;
    const met = known ?? { lastSeen: day, meetings: 0, grudge: null };
    if (met.meetings === 0 || day > met.lastSeen) met.meetings++;
    met.lastSeen = day;
    this.#known.set(person, met);
    return card;
  }

  standing(person: string): Standing | null {
    const known = this.#known.get(person);
    return known ? standingOf(known) : null;
  }

  daysSpoken(person: string): number {
    return this.#known.get(person)?.meetings ?? 0;
  }

  /** The player has let a person down: one day of talk no longer counts. */
  disappoint(person: string): void {
    const known = this.#known.get(person);
    if (known) known.meetings = Math.max(1, known.meetings - 1);
  }

  note(person: string, grudge: 'slain' | 'crime', day: number): void {
    const known = this.#known.get(person) ?? { lastSeen: day, meetings: 0, grudge };
    // A killing stays the grudge, even after a lesser crime.
    this.#known.set(person, { ...known, grudge: known.grudge === 'slain' ? 'slain' : grudge });
  }

  write(): Value<typeof KNOWN> {
    return Object.fromEntries(
      [...this.#known].map(([person, { lastSeen, meetings, grudge }]) => [
        person,
        [lastSeen, meetings, grudge],
      ]),
    );
  }

  load(known: Value<typeof KNOWN>): void {
    this.#known.clear();
    for (const [person, [lastSeen, meetings, grudge]] of Object.entries(known))
      this.#known.set(person, { lastSeen, meetings, grudge });
  }
}

function standingOf({ grudge, meetings }: Acquaintance): Standing {
  if (grudge === 'slain') return 'enemy';
  if (grudge === 'crime') return 'hostile';
  return meetings >= FRIEND_AFTER_DAYS ? 'friend' : 'known';
}
