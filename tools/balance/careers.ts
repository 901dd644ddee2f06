/** Simulates whole careers: six dungeons, with a visit to town after each. */

import { seededRandom } from '../../src/core/random';
import { CLASSES, type PlayerClass } from '../../src/rules/character/classes';
import type { EncounterPlace } from '../../src/rules/foes/encounters';
import { exploreDungeon, visitTown } from './dungeon';
import { makePerson } from './people';

/**
 * Visited in this order by one character. The position in this list is also the index into
 * `levels` and `gold` of a `Career`.
 */
const DUNGEONS: readonly EncounterPlace[] = ['start', 0, 6, 3, 5, 11];

export interface Career {
  /** Level after each dungeon. */
  readonly levels: readonly number[];
  readonly deaths: number;
  /**
   * Gold after each visit to town, so what is left once the shopping is done.
   */
  readonly gold: readonly number[];
  /**
   * Maximum health at the end of the career, not the current health.
   */
  readonly health: number;
}

export function simulateCareer(career: PlayerClass, seed: number): Career {
  const random = seededRandom(seed);
  const person = makePerson(career, random);
  const levels: number[] = [];
  const gold: number[] = [];
  let deaths = 0;
  for (const place of DUNGEONS) {
    // The dungeon gets a whole number as its own seed, so the draws inside it do not shift the
    // career's random sequence.
    deaths += exploreDungeon(person, place, Math.floor(random() * 2 ** 31)).deaths;
    visitTown(person, random);
    levels.push(person.level);
    gold.push(person.gold);
  }
  return { levels, deaths, gold, health: person.maxHealth };
}

/**
 * An empty list gives NaN, so `careers` needs at least one person per class.
 */
const mean = (values: readonly number[]) => values.reduce((sum, value) => sum + value, 0) / values.length;

export function* careers(people: number): Generator<string> {
  yield 'class          level after each dungeon        least  deaths  gold after each dungeon';
  for (const career of CLASSES) {
    // The class index keeps seeds of different classes apart: person 2 of a class with index 3
    // gets 2 * 31 + 3 = 65.
    const lives = Array.from({ length: people }, (_, seed) =>
      simulateCareer(career, seed * 31 + career.index),
    );
    const each = (of: (life: Career) => readonly number[], digits: number) =>
      DUNGEONS.map((_, place) =>
        mean(lives.map((life) => of(life)[place] ?? 0))
          .toFixed(digits)
          .padStart(5),
      ).join('');
    // The lowest final level among all lives, which the means would hide.
    const least = Math.min(...lives.map((life) => life.levels.at(-1) ?? 0));
    yield [
      career.name.padEnd(12),
      each((life) => life.levels, 1),
      String(least).padStart(6),
      mean(lives.map((life) => life.deaths))
        .toFixed(2)
        .padStart(8),
      ' ',
      each((life) => life.gold, 0),
    ].join(' ');
  }
}
