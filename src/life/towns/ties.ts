/**
 * What residents have to do with each other: debts, quarrels, affections. Drawn from the town's seed, so that both
 * sides tell the same story from their own view, at every visit.
 */

import { chanceOf, rollBetween, seededRandom } from '../../core/random';
import type { Resident } from './residents';

const TIES = ['debt', 'hen', 'fence', 'song', 'ladder', 'fond', 'cards', 'road', 'saved', 'recipe'] as const;

/** A relation of one resident to another. `side` a is the one who began it. */
export interface Tie {
  readonly kind: (typeof TIES)[number];
  readonly side: 'a' | 'b';
  readonly other: Resident;
  /** Gold that a owes b. */
  readonly gold: number;
}

const byId = (a: Resident, b: Resident): number => (a.id < b.id ? -1 : a.id > b.id ? 1 : 0);

/** Each adult of a town and their tie, by their ids. */
export function tiesOf(residents: readonly Resident[]): ReadonlyMap<string, Tie> {
  const ties = new Map<string, Tie>();
  const queue = residents
    .filter(({ job }) => job !== 'child')
    .sort((a, b) => chanceOf(a.seed * 31) - chanceOf(b.seed * 31) || byId(a, b));
  for (let at = 0; at + 1 < queue.length; at += 2) {
    const [a, b] = [queue[at]!, queue[at + 1]!];
    if (a.home === b.home) continue;
    const random = seededRandom(a.seed + b.seed * 7919);
    const drawn = TIES[Math.floor(random() * TIES.length)]!;
    // No love stories between old and young.
    const isOddPair = (a.job === 'elder') !== (b.job === 'elder');
    const kind = drawn === 'fond' && isOddPair ? 'road' : drawn;
    const gold = rollBetween(random, 2, 40) * 5;
    ties.set(a.id, { kind, side: 'a', other: b, gold });
    ties.set(b.id, { kind, side: 'b', other: a, gold });
  }
  return ties;
}
