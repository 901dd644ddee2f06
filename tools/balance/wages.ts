/** Compares what an hour of gathering and crafting pays with an hour in dungeons. */

import { seededRandom } from '../../src/core/random';
import type { Span } from '../../src/core/table';
import { MAP_PIXEL_METRES } from '../../src/core/units';
import { CLASSES } from '../../src/rules/character/classes';
import { HIDES } from '../../src/rules/crafts/catches';
import { hasQuality, pieceOf, professionOf, VALUE_FACTORS } from '../../src/rules/crafts/making';
import { NODES } from '../../src/rules/crafts/nodes';
import { levelOfRank, oddsOf, PROFESSIONS, type Profession } from '../../src/rules/crafts/professions';
import { RECIPES, type Recipe } from '../../src/rules/crafts/recipes';
import { STATIONS, stationOf } from '../../src/rules/crafts/stations';
import { priceOfGoods } from '../../src/rules/crafts/writs';
import type { Entity } from '../../src/rules/entity';
import type { EncounterPlace } from '../../src/rules/foes/encounters';
import { countOf } from '../../src/rules/items/stacks';
import { templateNamed } from '../../src/rules/items/templates';
import { sellingPrice } from '../../src/rules/shops/prices';
import { exploreDungeon, visitTown } from './dungeon';
import { makePerson } from './people';

const HOUR = 3600;
/** Fraction of an hour that is spent on trips to town, in menus and on looking around. */
const ERRANDS_FRACTION = 0.3;
/** Running speed between nodes in metres per second, and seconds of work at each node. */
const RUN_SPEED = 5;
const SECONDS_AT_NODE = { chop: 6, strike: 7, steady: 4, net: 12 } as const;
/** Seconds to select a recipe, and for each stroke of the crafting game. */
const [CHOOSE_S, STROKE_S] = [4, 2.5];
/** Seconds to find, kill and skin an animal. */
const ANIMAL_S = 45;
const SHOP = 8;
/** Hours for a dungeon, including the way back. */
const DUNGEON_HOURS = 0.6;

/** Dungeons of a career. `DUNGEONS_BY_RANK` has the indices of those visited while reaching each crafting rank. */
const DUNGEONS: readonly EncounterPlace[] = ['start', 0, 6, 3, 5, 11];
const DUNGEONS_BY_RANK: readonly (readonly number[])[] = [
  [0, 1],
  [1, 2, 3],
  [2, 3, 4],
  [4, 5],
];

const BOUGHT = new Set(STATIONS.flatMap(({ sells }) => sells));

const mean = ({ min, max }: Span): number => (min + max) / 2;

interface Cost {
  readonly seconds: number;
  readonly gold: number;
}

/** The cheapest way to get one unit of a material. Null if a crafter of this rank cannot get it. */
function costOf(index: number, rank: number): Cost | null {
  const ways: Cost[] = [];
  for (const { gives, skill, rank: needed, groups, each: many, chance } of NODES) {
    const found = gives.find((row) => row.index === index);
    if (!found || needed > rank) continue;
    const onPixel = (mean(groups) * mean(many) * chance) / 100;
    const walk = MAP_PIXEL_METRES / 2 / Math.sqrt(onPixel) / RUN_SPEED;
    const each = (found.count.min + found.count.max) / 2 / gives.length;
    ways.push({ seconds: (walk + SECONDS_AT_NODE[skill]) / each, gold: 0 });
  }
  if (HIDES.some((row) => row.rank <= rank && row.gives.some((gift) => gift.index === index)))
    ways.push({ seconds: ANIMAL_S, gold: 0 });
  if (BOUGHT.has(index)) ways.push({ seconds: 0, gold: priceOfGoods(index) });
  for (const recipe of RECIPES) {
    if (recipe.family !== 'materials' || recipe.rank > rank) continue;
    if (templateNamed(recipe.makes.name).index !== index) continue;
    const cost = costOfMaking(recipe, rank);
    if (cost) ways.push({ seconds: cost.seconds / recipe.count, gold: cost.gold / recipe.count });
  }
  // Time counts little against gold: a material that can be gathered is rarely bought.
  return ways.sort((a, b) => a.seconds / 20 + a.gold - (b.seconds / 20 + b.gold))[0] ?? null;
}

function costOfMaking({ needs, station, strokes }: Recipe, rank: number): Cost | null {
  let cost: Cost = { seconds: CHOOSE_S + strokes * STROKE_S, gold: stationOf(station).fee };
  for (const { index, count } of needs) {
    const one = costOf(index, rank);
    if (!one) return null;
    cost = { seconds: cost.seconds + one.seconds * count, gold: cost.gold + one.gold * count };
  }
  return cost;
}

/** Gold per hour for making and selling only this item, with a clean result every other time. */
function wageOf(recipe: Recipe, rank: number, seller: Entity): number {
  const cost = recipe.rank <= rank ? costOfMaking(recipe, rank) : null;
  const isPiece = hasQuality(recipe);
  const plain = cost && pieceOf(recipe, isPiece ? 0 : null, '', undefined);
  if (!cost || !plain) return 0;
  const count = recipe.act === 'brew' ? 1 + Math.floor(rank / 3) : recipe.count;
  const margin = levelOfRank(rank) - levelOfRank(recipe.rank);
  const odds = [0, 1].map((steps) => oddsOf(margin, steps));
  const worth = isPiece
    ? VALUE_FACTORS.reduce(
        (sum, share, place) => sum + (share * (odds[0]![place]! + odds[1]![place]!)) / 200,
        0,
      )
    : 1;
  const price = sellingPrice(seller, { ...plain, value: Math.round(plain.value * worth) }, SHOP) * count;
  return ((price - cost.gold) * HOUR * (1 - ERRANDS_FRACTION)) / cost.seconds;
}

/** Average gold from each dungeon, over all classes. */
function loot(): readonly number[] {
  const earned = DUNGEONS.map(() => 0);
  const people = CLASSES.flatMap((career) => [0, 1, 2].map((seed) => ({ career, seed })));
  for (const { career, seed } of people) {
    const random = seededRandom(seed * 17 + career.index);
    const person = makePerson(career, random);
    for (const [at, place] of DUNGEONS.entries()) {
      const before = new Map(person.items.map((item) => [item, countOf(item)]));
      const { gold } = person;
      exploreDungeon(person, place, Math.floor(random() * 2 ** 31));
      const worth = person.items.reduce(
        (sum, item) =>
          sum + sellingPrice(person, item, SHOP) * Math.max(0, countOf(item) - (before.get(item) ?? 0)),
        0,
      );
      earned[at]! += (person.gold - gold + worth) / people.length;
      visitTown(person, random);
    }
  }
  return earned;
}

export interface Wages {
  readonly rank: number;
  readonly adventure: number;
  /** The most profitable item of each craft, and the gold per hour that it brings. */
  readonly crafts: readonly {
    readonly profession: Profession;
    readonly wage: number;
    readonly piece: string;
  }[];
}

export function wages(): readonly Wages[] {
  const seller = makePerson(CLASSES[0]!, seededRandom(1));
  const earned = loot();
  return DUNGEONS_BY_RANK.map((dungeons, place) => ({ rank: place + 1, dungeons })).map(
    ({ rank, dungeons }) => ({
      rank,
      adventure: dungeons.reduce((sum, at) => sum + earned[at]!, 0) / dungeons.length / DUNGEON_HOURS,
      crafts: PROFESSIONS.filter(({ kind }) => kind === 'crafting').flatMap(({ id: profession }) => {
        const [best] = RECIPES.filter((recipe) => professionOf(recipe) === profession)
          .map((recipe) => ({ profession, wage: wageOf(recipe, rank, seller), piece: recipe.makes.name }))
          .sort((a, b) => b.wage - a.wage);
        return best && best.wage > 0 ? [best] : [];
      }),
    }),
  );
}

/** Allowed range of an hour's pay from crafting, relative to an hour of adventure. */
const [MIN_RATIO, MAX_RATIO] = [0.6, 1.5];

export const brokenWages = (rows: readonly Wages[]): string[] =>
  rows.flatMap(({ rank, adventure, crafts }) => {
    const best = Math.max(...crafts.map(({ wage }) => wage)) / adventure;
    return best < MIN_RATIO || best > MAX_RATIO
      ? [`crafts of rank ${rank} pay ${best.toFixed(1)} times as much as adventure`]
      : [];
  });

export function* wageRows(rows: readonly Wages[]): Generator<string> {
  yield 'gold an hour    adventure  by each craft with its best piece';
  for (const { rank, adventure: earned, crafts } of rows) {
    const told = crafts.map(({ profession, wage, piece }) => `${profession} ${wage.toFixed(0)} (${piece})`);
    yield `craft of rank ${rank} ${earned.toFixed(0).padStart(10)}  ${told.join(', ')}`;
  }
}
