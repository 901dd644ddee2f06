/** Paths: what a master of a craft chooses to be best at, and the price of choosing anew. */

import source from '../../../data/tables/craftPaths.csv?raw';
import { oneOf, readTable } from '../../core/table';
import { levelIn, type Profession, profession, TOP_LEVEL } from './professions';
import { PATH_IDS, type PathId, type WorkRecord } from './workRecord';

const PATHS = readTable('craftPaths', source, { path: oneOf(PATH_IDS), profession });
export const pathsOf = (id: Profession): readonly PathId[] =>
  PATHS.filter((row) => row.profession === id).map(({ path }) => path);

/** Silver for a change, and the days until it counts; the first one is free, and counts at once. */
export const CHANGE = { silver: 1000, days: 3 } as const;

export const hasPath = ({ choices }: WorkRecord, path: PathId): boolean =>
  Object.values(choices).some((choice) => choice?.path === path);

export type PathRefusal = 'level' | 'pending' | 'silver' | 'same';

/** Chooses, or chooses anew; null when it is done. */
export function choosePath(
  work: WorkRecord,
  id: Profession,
  path: PathId,
  today: number,
): PathRefusal | null {
  if (levelIn(work.practice, id) < TOP_LEVEL) return 'level';
  const choice = work.choices[id];
  if (!choice) {
    work.choices[id] = { path, next: null, changed: false };
    return null;
  }
  if (choice.path === path) return 'same';
  if (choice.next) return 'pending';
  if (!choice.changed) {
    choice.path = path;
    choice.changed = true;
    return null;
  }
  if (work.goods.silver < CHANGE.silver) return 'silver';
  work.goods.silver -= CHANGE.silver;
  choice.next = { path, day: today + CHANGE.days };
  return null;
}

/** A change that was waited for comes into effect. */
export function passPathDays(work: WorkRecord, today: number): void {
  for (const choice of Object.values(work.choices)) {
    if (!choice?.next || choice.next.day > today) continue;
    choice.path = choice.next.path;
    choice.next = null;
  }
}
