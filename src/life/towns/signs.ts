/** Names over the doors. */

import signsSource from '../../../data/tables/signs.csv?raw';
import type { BuildingData } from '../../assets/records';
import { pick, seededRandom } from '../../core/random';
import { list, readTable, text, whole } from '../../core/table';
import { drawName } from '../../rules/character/names';

const SIGNS = readTable('signs', signsSource, {
  building: whole,
  patterns: (cell: string) => cell.split(';').map((pattern) => pattern.trim()),
  a: list(text),
  b: list(text),
});

/** Null for houses that nobody names. Blocks of a town are alike; the house's key in its town tells them apart. */
export function signOf({ buildingType, nameSeed }: BuildingData, key: number): string | null {
  const row = SIGNS.find(({ building }) => building === buildingType);
  if (!row) return null;
  const random = seededRandom(nameSeed * 31 + buildingType * 7919 + key * 104729);
  const founder = drawName('breton', random() < 0.5 ? 'male' : 'female', random).split(' ')[0] ?? '';
  const words: Readonly<Record<string, string>> = {
    name: founder,
    a: pick(random, row.a),
    b: pick(random, row.b),
  };
  return pick(random, row.patterns).replace(/\{(\w+)\}/g, (_, word: string) => words[word] ?? '');
}
