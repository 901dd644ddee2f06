/** Paths: the specialisation that a master of a craft chooses, and the price of a change. */

import source from '../../../data/tables/craftPaths.csv?raw';
import { oneOf, readTable } from '../../core/table';
import type { Entity } from '../entity';
import { levelIn, type Profession, profession, TOP_LEVEL } from './professions';
import { payInSilver } from './stores';
import { PATH_IDS, type PathId, type WorkRecord } from './workRecord';

const PATHS = readTable('craftPaths', source, { path: oneOf(PATH_IDS), profession });
export const pathsOf = (id: Profession): readonly PathId[] =>
  PATHS.filter((row) => row.profession === id).map(({ path }) => path);

/** Silver for a change, and days until it takes effect. The first choice is free and immediate. */
export const CHANGE = { silver: 1000, days: 3 } as const;

export const hasPath = ({ choices }: WorkRecord, path: PathId): boolean =>
  Object.values(choices).some((choice) => choice?.path === path);

export type PathRefusal = 'level' | 'pending' | 'silver' | 'same';

/** Chooses or changes a path. Returns the reason if that is refused, otherwise null. */
export function choosePath(
  work: WorkRecord,
  who: Entity,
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
  if (!payInSilver(work.goods, who, CHANGE.silver)) return 'silver';
  choice.next = { path, day: today + CHANGE.days };
  return null;
}

/** Applies changes that are due. */
export function passPathDays(work: WorkRecord, today: number): void {
  for (const choice of Object.values(work.choices)) {
    if (!choice?.next || choice.next.day > today) continue;
    choice.path = choice.next.path;
    choice.next = null;
  }
}
