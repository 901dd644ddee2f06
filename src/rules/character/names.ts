/** Random names for each race. */

import namesSource from '../../../data/tables/names.csv?raw';
import type { RaceKey } from '../../core/codes/races';
import { pick, type RandomSource } from '../../core/random';
import { list, readTable, text } from '../../core/table';

const NAMES = readTable('names', namesSource, {
  race: text,
  starts: list(text),
  male: list(text),
  female: list(text),
  family: list(text),
  house: list(text),
});

const rowOf = (race: string) => NAMES.find((candidate) => candidate.race === race) ?? NAMES[0]!;

/** A family name; empty if the race has none. */
export function drawSurname(race: string, random: RandomSource): string {
  const { family, house } = rowOf(race);
  if (family.length === 0) return '';
  // "Mill" and "leigh" are "Milleigh".
  return `${pick(random, family)}${pick(random, house)}`.replace(/(.)\1\1/, '$1$1');
}

/** A first name, and a family name if the race has them. */
export function drawName(
  race: string,
  gender: 'male' | 'female',
  random: RandomSource = Math.random,
): string {
  const row = rowOf(race);
  // "Miri" and "iel" are "Miriel".
  const first = `${pick(random, row.starts)} ${pick(random, row[gender])}`.replace(/([aeiou]) \1| /, '$1');
  return `${first} ${drawSurname(race, random)}`.trimEnd();
}

/** Who lives in the towns of the Bay. */
const TOWNSPEOPLE: readonly RaceKey[] = ['breton', 'nord', 'alikri'];

export const drawTownsperson = (random: RandomSource): string =>
  drawName(pick(random, TOWNSPEOPLE), random() < 0.5 ? 'female' : 'male', random);
