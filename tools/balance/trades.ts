/** What an hour of each profession pays, from the first node to the sale, and which recipes lose worth. */

import { CLIMATE } from '../../src/core/codes/places';
import { type RandomSource, seededRandom } from '../../src/core/random';
import type { Span } from '../../src/core/table';
import { MAP_PIXEL_METRES } from '../../src/core/units';
import { CLASSES } from '../../src/rules/character/classes';
import { catchOf, GREAT_BEASTS, HIDES, skinned } from '../../src/rules/crafts/catches';
import type { Hand, Yield } from '../../src/rules/crafts/finds';
import {
  hasQuality,
  pieceOf,
  potionsPerBrew,
  professionOf,
  VALUE_FACTORS,
} from '../../src/rules/crafts/making';
import { NODES, type NodeKind, yieldOf } from '../../src/rules/crafts/nodes';
import { levelOfRank, oddsOf, PROFESSIONS, type Profession } from '../../src/rules/crafts/professions';
import { RECIPES, type Recipe } from '../../src/rules/crafts/recipes';
import { STATIONS, stationOf } from '../../src/rules/crafts/stations';
import { isRareFind, priceOfGoods } from '../../src/rules/crafts/writs';
import type { ItemRecord } from '../../src/rules/items/item';
import { makeItem } from '../../src/rules/items/makeItem';
import { templateNamed } from '../../src/rules/items/templates';
import { sellingPrice } from '../../src/rules/shops/prices';
import { makePerson } from './people';

const HOUR = 3600;
/** Fraction of an hour that is spent on trips to town, in menus and on looking around. */
const ERRANDS_FRACTION = 0.3;
const WORK_SECONDS = HOUR * (1 - ERRANDS_FRACTION);
/** Running speed between nodes in metres per second, and seconds of work at each node. */
const RUN_SPEED = 5;
const SECONDS_AT_NODE = { chop: 6, strike: 7, steady: 4, net: 12 } as const;
/** Seconds to select a recipe, and for each stroke of the crafting game. */
const [CHOOSE_S, STROKE_S] = [4, 2.5];
/** Seconds to find, kill and skin an animal. */
const ANIMAL_S = 45;
/** Real hours of a day in the game, for daily limits. */
const HOURS_PER_DAY = 2;
const SHOP_QUALITY = 8;
/** Draws for an average yield. */
const DRAWS = 400;
/** Stacks are sold together, so that the rounding of a price hardly counts. */
const STACK = 100;
export const RANKS = [1, 2, 3, 4, 5, 6] as const;

const ON_COUNTERS = new Set(STATIONS.flatMap(({ sells }) => sells));
const seller = makePerson(CLASSES[0]!, seededRandom(1));

const mean = ({ min, max }: Span): number => (min + max) / 2;
const priceOf = (item: ItemRecord): number =>
  sellingPrice(seller, { ...item, stackCount: STACK }, SHOP_QUALITY) / STACK;
/** What a shop pays for one unit of a material. */
const sold = (index: number): number => priceOf(makeItem(index, 1));

/** What shops pay for an average yield, with clean work every other time. */
function worthOf(ranksAbove: number, draw: (hand: Hand, random: RandomSource) => readonly Yield[]): number {
  const random = seededRandom(1);
  let sum = 0;
  for (let at = 0; at < DRAWS; at++)
    for (const { index, count } of draw({ isClean: at % 2 === 0, ranksAbove }, random))
      sum += sold(index) * count;
  return sum / DRAWS;
}

// --- Gathering

interface Pay {
  readonly gold: number;
  /** What brings most of it. */
  readonly by: string;
}

const perPixel = ({ groups, each, chance }: NodeKind): number => (mean(groups) * mean(each) * chance) / 100;
/** Seconds on the way to the next of some nodes, by their number on a map pixel. */
const walkOf = (count: number): number => MAP_PIXEL_METRES / 2 / Math.sqrt(count) / RUN_SPEED;

/** An hour at the nodes of one climate. Only those that are worth a stop count. */
function payOfNodes(kinds: readonly NodeKind[], rank: number): Pay {
  const worths = new Map(
    kinds.map((kind) => [kind, worthOf(rank - kind.rank, (hand, random) => yieldOf(kind, hand, random))]),
  );
  const worthOfNode = (kind: NodeKind) => worths.get(kind)!;
  let best: Pay = { gold: 0, by: '' };
  const dearest = [...kinds].sort((a, b) => worthOfNode(b) - worthOfNode(a));
  for (let take = 1; take <= dearest.length; take++) {
    const used = dearest.slice(0, take);
    const count = used.reduce((sum, kind) => sum + perPixel(kind), 0);
    const worth = used.reduce((sum, kind) => sum + perPixel(kind) * worthOfNode(kind), 0) / count;
    const work = used.reduce((sum, kind) => sum + perPixel(kind) * SECONDS_AT_NODE[kind.skill], 0) / count;
    const gold = (worth * WORK_SECONDS) / (walkOf(count) + work);
    const [main] = [...used].sort((a, b) => perPixel(b) * worthOfNode(b) - perPixel(a) * worthOfNode(a));
    if (gold > best.gold) best = { gold, by: main!.node };
  }
  return best;
}

const better = (a: Pay, b: Pay): Pay => (b.gold > a.gold ? b : a);
const NONE: Pay = { gold: 0, by: '' };

function gatheringPay(profession: Profession, rank: number): Pay {
  if (profession === 'hunting') return huntingPay(rank);
  const climates = Object.keys(CLIMATE) as (keyof typeof CLIMATE)[];
  const cast =
    profession === 'fishing'
      ? {
          gold:
            (worthOf(rank - 1, (hand, random) => catchOf(true, hand, random)) * WORK_SECONDS) /
            SECONDS_AT_NODE.net,
          by: 'sea',
        }
      : NONE;
  return climates
    .map((climate) =>
      payOfNodes(
        NODES.filter(
          (kind) =>
            kind.profession === profession &&
            kind.rank <= rank &&
            (kind.climates.length === 0 || kind.climates.includes(climate)),
        ),
        rank,
      ),
    )
    .reduce(better, cast);
}

function huntingPay(rank: number): Pay {
  const beasts = HIDES.filter((row) => row.rank <= rank).map((row) => ({
    by: row.foe,
    gold: worthOf(rank - row.rank, (hand, random) => skinned(row, hand, random)),
    isGreat: row.rank >= GREAT_BEASTS.rank,
  }));
  const bestOf = (isGreat: boolean) => beasts.filter((row) => row.isGreat === isGreat).reduce(better, NONE);
  const [usual, great] = [bestOf(false), bestOf(true)];
  const animals = WORK_SECONDS / ANIMAL_S;
  const greats = great.gold > usual.gold ? GREAT_BEASTS.most / HOURS_PER_DAY : 0;
  return { gold: greats * great.gold + (animals - greats) * usual.gold, by: (greats > 0 ? great : usual).by };
}

// --- Crafting

interface Cost {
  readonly seconds: number;
  readonly gold: number;
}

/** The cheapest way to get one unit of a material. Null if a crafter of this rank cannot get it. */
function costOf(index: number, rank: number): Cost | null {
  const ways: Cost[] = [];
  for (const kind of NODES) {
    const found = kind.gives.find((row) => row.index === index);
    if (!found || kind.rank > rank) continue;
    const each = mean(found.count) / kind.gives.length;
    ways.push({ seconds: (walkOf(perPixel(kind)) + SECONDS_AT_NODE[kind.skill]) / each, gold: 0 });
  }
  if (HIDES.some((row) => row.rank <= rank && row.gives.some((gift) => gift.index === index)))
    ways.push({ seconds: ANIMAL_S, gold: 0 });
  if (ON_COUNTERS.has(index)) ways.push({ seconds: 0, gold: priceOfGoods(index) });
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

/** What shops pay for the product of one use of a recipe, with a clean result every other time. */
function worthOfProduct(recipe: Recipe, rank: number, isPlain = false): number {
  const isPiece = hasQuality(recipe);
  const plain = pieceOf(recipe, isPiece ? 0 : null, '', undefined);
  if (!plain) return 0;
  const count = recipe.act === 'brew' ? potionsPerBrew(rank) : recipe.count;
  const margin = levelOfRank(rank) - levelOfRank(recipe.rank);
  const odds = [0, 1].map((steps) => oddsOf(margin, steps));
  const quality =
    isPiece && !isPlain
      ? VALUE_FACTORS.reduce(
          (sum, factor, place) => sum + (factor * (odds[0]![place]! + odds[1]![place]!)) / 200,
          0,
        )
      : 1;
  return priceOf({ ...plain, value: plain.value * quality }) * count;
}

/** An hour of gathering the materials, making only this and selling it. */
function payOfRecipe(recipe: Recipe, rank: number): Pay {
  const cost = recipe.rank <= rank ? costOfMaking(recipe, rank) : null;
  if (!cost) return NONE;
  const gold = ((worthOfProduct(recipe, rank) - cost.gold) * WORK_SECONDS) / cost.seconds;
  return { gold, by: recipe.makes.name };
}

const craftingPay = (profession: Profession, rank: number): Pay =>
  RECIPES.filter((recipe) => professionOf(recipe) === profession)
    .map((recipe) => payOfRecipe(recipe, rank))
    .reduce(better, NONE);

// --- All professions

export interface Trade {
  readonly profession: Profession;
  readonly kind: 'gathering' | 'crafting';
  /** By rank. `isNew` if the rank opens new work that sells. */
  readonly pay: readonly (Pay & { readonly isNew: boolean })[];
}

/** Whether a rank opens work of a profession. */
const opensWork = (profession: Profession, rank: number): boolean =>
  NODES.some((row) => row.profession === profession && row.rank === rank) ||
  (profession === 'hunting' && HIDES.some((row) => row.rank === rank)) ||
  RECIPES.some((row) => professionOf(row) === profession && row.rank === rank && row.makes.kind !== 'piece');

/** Enchanting is left out: it sells nothing, but turns things into essence. */
export const trades = (): readonly Trade[] =>
  PROFESSIONS.filter(({ id }) => id !== 'enchanting').map(({ id: profession, kind }) => ({
    profession,
    kind,
    pay: RANKS.map((rank) => ({
      ...(kind === 'gathering' ? gatheringPay : craftingPay)(profession, rank),
      isNew: opensWork(profession, rank),
    })),
  }));

// --- Recipes that lose worth

/** Whether a material can only be bought. Rare ones of the apothecaries lie in dungeons as well. */
const isOnlyBought = (index: number): boolean =>
  ON_COUNTERS.has(index) &&
  !isRareFind(index) &&
  !RECIPES.some(({ family, makes }) => family === 'materials' && templateNamed(makes.name).index === index);

/** What the materials of a recipe would sell for, or what they cost where they can only be bought. */
const worthOfNeeds = ({ needs }: Recipe): number =>
  needs.reduce(
    (sum, { index, count }) => sum + (isOnlyBought(index) ? priceOfGoods(index) : sold(index)) * count,
    0,
  );

/**
 * Recipes whose plain product sells for less than its materials and the fee. Of several ways to the same thing, only
 * the cheapest counts. Transmuters make a metal that they lack, not one to sell.
 */
export const losses = (): readonly string[] =>
  RECIPES.filter(({ family }) => family !== 'transmuter').flatMap((recipe) => {
    const { key, station, makes } = recipe;
    const isCheaper = (other: Recipe) =>
      other.station === station &&
      other.makes.name === makes.name &&
      worthOfNeeds(other) < worthOfNeeds(recipe);
    const made = worthOfProduct(recipe, recipe.rank, true);
    const cost = worthOfNeeds(recipe) + stationOf(station).fee;
    return made === 0 || made > cost || RECIPES.some(isCheaper)
      ? []
      : [`${key} sells for ${made.toFixed(1)} gold, and costs ${cost.toFixed(1)}`];
  });
