/** Fish from nets, by their water, and hides, by the animal. */

import catchesSource from '../../../data/tables/workCatches.csv?raw';
import hidesSource from '../../../data/tables/workHides.csv?raw';
import { pickWeighted, type RandomSource, rollBetween } from '../../core/random';
import { oneOf, readTable, text, whole } from '../../core/table';
import { finds, type Yield } from './finds';

const CATCHES = readTable('workCatches', catchesSource, {
  water: oneOf(['fresh', 'sea', 'any', 'meadow']),
  odds: whole,
  thing: finds,
});
export const HIDES = readTable('workHides', hidesSource, { foe: text, rank: whole, gives: finds });

function drawFrom(rows: typeof CATCHES, isClean: boolean, random: RandomSource): readonly Yield[] {
  return pickWeighted(random, rows, ({ odds }) => odds).thing.map(({ index, count }) => ({
    index,
    count: isClean ? rollBetween(random, count.min, count.max) : count.min,
    fine: 0,
  }));
}

/** A haul of fish: a random amount after clean work, otherwise the minimum. */
export const catchOf = (atSea: boolean, isClean: boolean, random: RandomSource): readonly Yield[] =>
  drawFrom(
    CATCHES.filter(({ water }) => water === 'any' || water === (atSea ? 'sea' : 'fresh')),
    isClean,
    random,
  );

/** Food that is gathered into a basket. */
export const foodAround = (isClean: boolean, random: RandomSource): readonly Yield[] =>
  drawFrom(
    CATCHES.filter(({ water }) => water === 'meadow'),
    isClean,
    random,
  );

/** Animals from this rank on count as great ones, with a limit per day. */
export const GREAT_BEASTS = { rank: 5, most: 8 } as const;

export const hideOf = (foe: string): (typeof HIDES)[number] | undefined =>
  HIDES.find((row) => row.foe === foe);

export const skinned = (
  { gives }: (typeof HIDES)[number],
  isClean: boolean,
  random: RandomSource,
): readonly Yield[] =>
  gives.map(({ index, count }) => ({
    index,
    count: isClean ? rollBetween(random, count.min, count.max) : count.min,
    fine: 0,
  }));
