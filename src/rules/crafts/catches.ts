/** Fish from nets, by their water, and hides, by the animal. */

import catchesSource from '../../../data/tables/workCatches.csv?raw';
import hidesSource from '../../../data/tables/workHides.csv?raw';
import { pickWeighted, type RandomSource, rollBetween } from '../../core/random';
import { oneOf, readTable, text, whole } from '../../core/table';
import type { Entity } from '../entity';
import { foeRow } from '../foes/foeTable';
import { type Find, finds, type Hand, skilledCount, type Yield } from './finds';

const CATCHES = readTable('workCatches', catchesSource, {
  water: oneOf(['fresh', 'sea', 'any', 'meadow']),
  odds: whole,
  thing: finds,
});
export const HIDES = readTable('workHides', hidesSource, { foe: text, rank: whole, gives: finds });

/** A random amount after clean work, otherwise the minimum; more of it for a skilled hand. */
const taken = (found: readonly Find[], { isClean, ranksAbove }: Hand, random: RandomSource): Yield[] =>
  found.map(({ index, count }) => ({
    index,
    count: skilledCount(isClean ? rollBetween(random, count.min, count.max) : count.min, ranksAbove, random),
    fine: 0,
  }));

const drawFrom = (rows: typeof CATCHES, hand: Hand, random: RandomSource): readonly Yield[] =>
  taken(pickWeighted(random, rows, ({ odds }) => odds).thing, hand, random);

/** A haul of fish. */
export const catchOf = (atSea: boolean, hand: Hand, random: RandomSource): readonly Yield[] =>
  drawFrom(
    CATCHES.filter(({ water }) => water === 'any' || water === (atSea ? 'sea' : 'fresh')),
    hand,
    random,
  );

/** Food that is gathered into a basket. */
export const foodAround = (hand: Hand, random: RandomSource): readonly Yield[] =>
  drawFrom(
    CATCHES.filter(({ water }) => water === 'meadow'),
    hand,
    random,
  );

/** Whether a material comes from animals. */
export const isHunted = (index: number): boolean =>
  HIDES.some(({ gives }) => gives.some((found) => found.index === index));

/** Animals from this rank on count as great ones, with a limit per day. */
export const GREAT_BEASTS = { rank: 5, most: 8 } as const;

export const hideOf = ({ careerIndex }: Entity): (typeof HIDES)[number] | undefined =>
  HIDES.find(({ foe }) => foe === foeRow(careerIndex).name);

export const skinned = (
  { gives }: (typeof HIDES)[number],
  hand: Hand,
  random: RandomSource,
): readonly Yield[] => taken(gives, hand, random);
