/** Compares what an hour of work, errands and dungeons pays with the table of work in docs/rules.md. */

import { seededRandom } from '../../src/core/random';
import { rewardGold } from '../../src/quests/machine/questItems';
import { CLASSES } from '../../src/rules/character/classes';
import type { EncounterPlace } from '../../src/rules/foes/encounters';
import { countOf } from '../../src/rules/items/stacks';
import { sellingPrice } from '../../src/rules/shops/prices';
import { exploreDungeon, visitTown } from './dungeon';
import { meantRanges } from './meant';
import { makePerson } from './people';
import { losses, RANKS, type Trade, trades } from './trades';

const SHOP_QUALITY = 8;
/** Hours for a dungeon, including the way back, and for an errand. */
const DUNGEON_HOURS = 0.6;
const ERRAND_HOURS = 0.25;
const ERRANDS = 200;

/** The dungeons of a career. `DUNGEONS_BY_RANK` has the indices of those visited while reaching each rank. */
const DUNGEONS: readonly EncounterPlace[] = ['start', 0, 6, 3, 5, 11, 7, 2, 12, 8, 11, 5];
const DUNGEONS_BY_RANK: readonly (readonly number[])[] = [
  [0, 1],
  [1, 2, 3],
  [2, 3, 4],
  [4, 5],
  [6, 7, 8],
  [9, 10, 11],
];

interface Adventure {
  /** Average gold of a dungeon, with everything in it sold, and the level at its entrance. */
  readonly gold: number;
  readonly level: number;
}

/** Careers of all classes, dungeon by dungeon. */
function adventures(): readonly Adventure[] {
  const people = CLASSES.flatMap((career) => [0, 1, 2].map((seed) => ({ career, seed })));
  const found = DUNGEONS.map(() => ({ gold: 0, level: 0 }));
  for (const { career, seed } of people) {
    const random = seededRandom(seed * 17 + career.index);
    const person = makePerson(career, random);
    for (const [at, place] of DUNGEONS.entries()) {
      const before = new Map(person.items.map((item) => [item, countOf(item)]));
      const { gold, level } = person;
      exploreDungeon(person, place, Math.floor(random() * 2 ** 31));
      const worth = person.items.reduce((sum, item) => {
        const more = countOf(item) - (before.get(item) ?? 0);
        return more > 0 ? sum + sellingPrice(person, { ...item, stackCount: more }, SHOP_QUALITY) : sum;
      }, 0);
      found[at]!.gold += (person.gold - gold + worth) / people.length;
      found[at]!.level += level / people.length;
      visitTown(person, random);
    }
  }
  return found;
}

/** Average gold of an errand. */
function errandGold(level: number): number {
  const random = seededRandom(level);
  const rewards = Array.from({ length: ERRANDS }, () => rewardGold(null, level, random));
  return rewards.reduce((sum, gold) => sum + gold, 0) / ERRANDS;
}

export interface Wages {
  readonly trades: readonly Trade[];
  /** Gold an hour, by the rank that a craftsman has reached in the same time. */
  readonly errands: readonly number[];
  readonly dungeons: readonly number[];
}

export function wages(): Wages {
  const found = adventures();
  const meanOf = (of: (one: Adventure) => number) =>
    DUNGEONS_BY_RANK.map((places) => places.reduce((sum, at) => sum + of(found[at]!), 0) / places.length);
  return {
    trades: trades(),
    errands: meanOf(({ level }) => errandGold(level) / ERRAND_HOURS),
    dungeons: meanOf(({ gold }) => gold / DUNGEON_HOURS),
  };
}

/** Smallest pay of a rank as a fraction of the pay of the rank below: yields are averages of random draws. */
const EVEN = 0.99;

export function brokenWages({ trades: all, errands, dungeons }: Wages): string[] {
  const meant = new Map(meantRanges(RANKS.length).map(({ name, ranges }) => [name, ranges]));
  const outside = (name: string, kind: string, gold: number, rank: number): string[] => {
    const [least, most] = meant.get(kind)?.[rank - 1] ?? [Infinity, 0];
    return gold >= least && gold <= most
      ? []
      : [`${name} pays ${gold.toFixed(0)} gold an hour at rank ${rank}, not ${least} to ${most}`];
  };
  return [
    ...all.flatMap(({ profession, kind, pay }) =>
      pay.flatMap(({ gold, isNew }, at) => [
        ...(isNew ? outside(profession, kind, gold, at + 1) : []),
        ...(gold < (pay[at - 1]?.gold ?? 0) * EVEN ? [`${profession} pays less at rank ${at + 1}`] : []),
      ]),
    ),
    ...RANKS.flatMap((rank) => [
      ...outside('an errand', 'errands', errands[rank - 1]!, rank),
      ...outside('a dungeon', 'dungeons', dungeons[rank - 1]!, rank),
    ]),
    ...losses(),
  ];
}

export function* wageRows({ trades: all, errands, dungeons }: Wages): Generator<string> {
  const cells = (values: readonly (number | string)[]) =>
    values.map((value) => (typeof value === 'number' ? value.toFixed(0) : value).padStart(13)).join('');
  yield `gold an hour, by rank${cells(RANKS)}`;
  for (const { profession, pay } of all) {
    yield `  ${profession.padEnd(19)}${cells(pay.map(({ gold }) => gold))}`;
    yield `${''.padEnd(21)}${cells(pay.map(({ by }) => by.replace(':', ' ').slice(0, 12)))}`;
  }
  yield `  ${'errands'.padEnd(19)}${cells(errands)}`;
  yield `  ${'dungeons'.padEnd(19)}${cells(dungeons)}`;
}
