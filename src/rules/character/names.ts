/** Random names for each race. */

import namesSource from '../../../data/tables/names.csv?raw';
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

/** A first name, and a family name if the race has them. */
export function drawName(
  race: string,
  gender: 'male' | 'female',
  random: RandomSource = Math.random,
): string {
  const row = NAMES.find((candidate) => candidate.race === race) ?? NAMES[0];
  if (!row) return '';
  const first = pick(random, row.starts) + pick(random, row[gender]);
  if (row.family.length === 0) return first;
  // "Mill" and "leigh" are "Milleigh".
  const surname = `${pick(random, row.family)}${pick(random, row.house)}`.replace(/(.)\1\1/, '$1$1');
  return `${first} ${surname}`;
}
