/** Crafting at a station: uses the materials and makes the item, or does nothing. */

import { lwRng, pickOf } from '../../core/maths/seed';
import type { RandomSource } from '../../core/random';
import type { Entity } from '../entity';
import { POWERS } from '../items/artifacts';
import { slotsFor } from '../items/equip';
import type { Enchantment, ItemRecord } from '../items/item';
import { addItemToList } from '../items/stacks';
import { templateNamed, templateOf } from '../items/templates';
import { makePotion } from '../magic/potions';
import { type CraftPiece, type CraftResult, pieceXp } from './craftXp';
import { hasPath } from './paths';
import { gainOf, POTENT, potentChance } from './potency';
import { learn, levelIn, MASTERWORK, marginOf, type Profession, rankIn, rollQuality } from './professions';
import { type Need, RECIPES, type Recipe, sampleOf } from './recipes';
import { type StationId, stationOf } from './stations';
import { type AtHand, reachable, sendToStores, stow, use } from './stores';
import type { WorkRecord } from './workRecord';

/** The place of work: a shop takes a fee, the player's own station is free. */
export interface Bench extends AtHand {
  readonly work: WorkRecord;
  readonly maker: Entity;
  readonly fee: number;
  /** Quality steps that the town's apothecary adds to potions, food and jewellery. */
  readonly apothecary?: number;
}

export type MakeRefusal = 'rank' | 'needs' | 'fee' | 'path';

/** Result of the mini-game: none played, plain or clean. */
export type Hand = 'quick' | 'plain' | 'clean';
/**
 * Seconds that work without the mini-game takes. It counts the strokes, too: otherwise bought cloth and planks would
 * turn into gold as fast as one can click.
 */
export const quickSeconds = ({ strokes }: Recipe): number => 0.7 + strokes;

export interface Made {
  /** Null for furniture, which the joiner keeps until it is collected. */
  readonly item: ItemRecord | null;
  readonly count: number;
  /** Index in QUALITIES; null for items without a quality. */
  readonly quality: number | null;
  readonly piece: CraftPiece;
  readonly result: CraftResult & { readonly xp: number };
}

const HEARTWOOD = templateNamed('Heartwood').index;
const SILVER = templateNamed('Silver').index;
/** Factor on the enchantment capacity of silver items made by a goldsmith. */
const GOLDSMITHS_SILVER = 1.25;
/** Cloth that can only be bought. */
const WEAVERS_CLOTH = ['Linen Cloth', 'Wool Cloth'].map((name) => templateNamed(name).index);
/** Factor of each quality on an item's value, and on its condition. */
export const VALUE_FACTORS = [1, 1.4, 2, 3] as const;
export const CONDITION_FACTORS = [1, 1.15, 1.3, 1.6] as const;
/**
 * The value of a crafted item: a factor on that of its materials, and gold per stroke, times the square of the rank.
 * Cloth counts less, as it takes no time to buy.
 */
const PAYS = { stuff: 2.5, cloth: 2.4, stroke: 1.1 } as const;
/** Experience factor for clean work on items without a quality. */
const CLEAN_XP = 1.5;
/** Experience added per step of the apothecary's help when cooking. */
const HELPS = 0.2;

export const professionOf = (recipe: Recipe): Profession => stationOf(recipe.station).profession;

const CRAFT_OF: ReadonlyMap<number, Profession> = new Map(
  RECIPES.filter(({ family }) => family === 'materials').map((recipe) => [
    templateNamed(recipe.makes.name).index,
    professionOf(recipe),
  ]),
);

/**
 * Bought materials that another craft makes. They stay at the station until the player practises that craft.
 */
export function staysAtBench({ goods, practice }: WorkRecord, index: number): boolean {
  const craft = CRAFT_OF.get(index);
  const { own = 0, loose = 0 } = goods.stores.get(index) ?? {};
  return craft !== undefined && !practice[craft] && own + loose === 0;
}

export function pieceFor(
  { rank, family, needs, act, station }: Recipe,
  { apothecary = 0 }: Pick<Bench, 'apothecary'> = {},
): CraftPiece {
  // Only sculptors make more of cut stone and mortar.
  const isOnlyWork = station === 'mason' && family === 'materials';
  return {
    tier: rank,
    refined: family === 'materials' && !isOnlyWork,
    isOnlyWork,
    shopClothOnly: needs.every(({ index }) => WEAVERS_CLOTH.includes(index)),
    helped: act === 'cook' ? 1 + apothecary * HELPS : 1,
  };
}

/** Whether a recipe's items have a quality. Materials, potions and food do not. */
export const hasQuality = ({ makes, family, count }: Recipe): boolean =>
  makes.kind === 'thing' && !['materials', 'transmuter', 'dishes'].includes(family) && count === 1;

/** The materials of a recipe, reduced by the character's path. */
export function needsOf(recipe: Recipe, work: WorkRecord): readonly Need[] {
  return recipe.act === 'cure' && hasPath(work, 'tanner')
    ? recipe.needs.map((need) => ({ ...need, count: 1 }))
    : recipe.needs;
}

/** Experience for one item. Clean work gives more if the item has no quality. */
export function xpOf(recipe: Recipe, bench: Bench, hand: Hand, first: boolean): number {
  const piece = pieceFor(recipe, bench);
  const plain = pieceXp(
    piece,
    rankIn(bench.work.practice, professionOf(recipe)),
    first && !piece.shopClothOnly,
  );
  return Math.round(plain * (hand === 'clean' && !hasQuality(recipe) ? CLEAN_XP : 1));
}

/** By the rank in provisioning. */
export const potionsPerBrew = (rank: number): number => 1 + Math.floor(rank / 3);

export function countMade(recipe: Recipe, work: WorkRecord): number {
  if (recipe.act === 'cook' && hasPath(work, 'cook')) return recipe.count * 2;
  if (recipe.act === 'cut' && hasPath(work, 'quarrier')) return recipe.count * 2;
  if (recipe.act === 'brew') return potionsPerBrew(rankIn(work.practice, 'provisioning'));
  return recipe.count;
}

/** Minimum number of pieces per work. The yield of a brew depends on the origin of its ingredients. */
export const leastMade = (recipe: Recipe, work: WorkRecord): number =>
  recipe.act === 'brew' ? 1 : countMade(recipe, work);

export function makeRefusal(recipe: Recipe, bench: Bench): MakeRefusal | null {
  const { work, maker, fee } = bench;
  if (recipe.family === 'sculptor' && !hasPath(work, 'sculptor')) return 'path';
  if (recipe.family === 'transmuter' && !hasPath(work, 'transmuter')) return 'path';
  if (rankIn(work.practice, professionOf(recipe)) < recipe.rank) return 'rank';
  if (needsOf(recipe, work).some(({ index, count }) => reachable(bench, index) < count)) return 'needs';
  return maker.gold < fee ? 'fee' : null;
}

/** Returns null for a station that is not at this place. */
export type BenchAt = (station: StationId) => Bench | null;

/** Recipes whose product other recipes need. */
export const REFINING = RECIPES.filter(({ family }) => family === 'materials').map((recipe) => ({
  recipe,
  gives: templateNamed(recipe.makes.name).index,
}));

/**
 * The recipes that make the missing materials of another one out of raw ones, each as often as it is needed. Empty if
 * nothing is missing, null if they cannot be made here.
 */
function stepsBefore(recipe: Recipe, benchAt: BenchAt): readonly Recipe[] | null {
  const bench = benchAt(recipe.station)!;
  const used = new Map<number, number>();
  const take = (index: number, count: number) => used.set(index, (used.get(index) ?? 0) + count);
  const left = (index: number) => reachable(bench, index) - (used.get(index) ?? 0);
  const steps: Recipe[] = [];
  for (const { index, count } of needsOf(recipe, bench.work)) {
    const missing = count - Math.max(0, left(index));
    take(index, count - Math.max(0, missing));
    if (missing <= 0) continue;
    const timesOf = (step: Recipe) => Math.ceil(missing / countMade(step, bench.work));
    const step = REFINING.find(
      ({ recipe: one, gives }) =>
        gives === index &&
        benchAt(one.station) !== null &&
        rankIn(bench.work.practice, professionOf(one)) >= one.rank &&
        needsOf(one, bench.work).every((need) => left(need.index) >= need.count * timesOf(one)),
    )?.recipe;
    if (!step) return null;
    for (const need of needsOf(step, bench.work)) take(need.index, need.count * timesOf(step));
    for (let time = 0; time < timesOf(step); time++) steps.push(step);
  }
  return steps;
}

/** How an item can be made at a place. */
export interface Plan {
  /** As `makeRefusal`, but missing materials may be made first. */
  readonly refusal: MakeRefusal | null;
  /** The recipes that make the missing materials, each as often as it is needed. */
  readonly before: readonly Recipe[];
  /** For the item and everything before it. */
  readonly fee: number;
}

export function planHere(recipe: Recipe, benchAt: BenchAt): Plan {
  const bench = benchAt(recipe.station)!;
  const before = stepsBefore(recipe, benchAt);
  const fee = [recipe, ...(before ?? [])].reduce((sum, { station }) => sum + benchAt(station)!.fee, 0);
  let refusal = makeRefusal(recipe, { ...bench, fee });
  if (refusal === 'needs' && before) refusal = bench.maker.gold < fee ? 'fee' : null;
  return { refusal, before: before ?? [], fee };
}

/** Heartwood improves the quality of single items made at the carpenter's bench. */
export const takesHeartwood = (recipe: Recipe): boolean => recipe.station === 'bench' && hasQuality(recipe);

/** Quality steps added to the random result. */
export function stepsOf(recipe: Recipe, bench: Bench, hand: Hand, heartwood: boolean): number {
  const { work, apothecary = 0 } = bench;
  const isLeather = recipe.family === 'armour' && recipe.station === 'loom';
  return (
    Number(hand === 'clean') +
    Number(heartwood && takesHeartwood(recipe)) +
    Number(isLeather && hasPath(work, 'leatherworker')) +
    Number(recipe.family === 'clothing' && hasPath(work, 'tailor')) +
    (recipe.family === 'jewellery' ? apothecary + Number(hasPath(work, 'lapidary')) : 0)
  );
}

export interface Wishes {
  readonly hand: Hand;
  readonly heartwood?: boolean;
  readonly dye?: number;
}

export function make(
  recipe: Recipe,
  bench: Bench,
  { hand, heartwood = false, dye }: Wishes,
  random: RandomSource,
): Made | MakeRefusal {
  const refusal = makeRefusal(recipe, bench);
  if (refusal) return refusal;
  const { work, maker, goods } = bench;
  const profession = professionOf(recipe);
  const better = heartwood && takesHeartwood(recipe) && reachable(bench, HEARTWOOD) > 0;
  maker.gold -= bench.fee;
  if (better) use(bench, HEARTWOOD, 1);
  const used = needsOf(recipe, work).map(({ index, count }) => ({ index, kept: use(bench, index, count) }));
  const quality = hasQuality(recipe)
    ? rollQuality(
        marginOf(work.practice, profession, recipe.rank),
        stepsOf(recipe, bench, hand, better),
        random,
      )
    : null;

  const first = !work.made.has(recipe.key);
  work.made.add(recipe.key);
  const xp = learn(work.practice, profession, xpOf(recipe, bench, hand, first));

  const isFromCounter = recipe.act === 'brew' && used.every(({ kept }) => kept.own + kept.loose === 0);
  const count = isFromCounter ? 1 : countMade(recipe, work);
  const item = pieceOf(recipe, quality, maker.name, dye);
  if (item && recipe.family === 'jewellery') item.enchantmentPoints = enchantmentIn(recipe, item, work);
  if (item && recipe.makes.kind === 'potion' && gainOf(recipe.makes.name) !== null) {
    const unbruised = used.filter(({ kept }) => kept.fine > 0).length;
    const chance = potentChance(levelIn(work.practice, profession), unbruised, bench.apothecary);
    if (random() * 100 < chance) item.potent = POTENT;
  }
  if (item && (recipe.family === 'materials' || recipe.family === 'transmuter')) {
    // Materials go to the Stores if the station is near them.
    const putAway = bench.nearStores ? sendToStores : stow;
    putAway(goods, bench.pack, item.templateIndex, count);
  } else if (item) {
    item.stackCount = count;
    addItemToList(bench.pack, item);
  }
  return { item, count, quality, piece: pieceFor(recipe), result: { xp, first } };
}

/** Makes an item, and first the materials that it lacks, or does nothing. */
export function makeHere(
  recipe: Recipe,
  benchAt: BenchAt,
  wishes: Wishes,
  random: RandomSource,
): Made | MakeRefusal {
  const { refusal, before } = planHere(recipe, benchAt);
  if (refusal) return refusal;
  for (const step of before) make(step, benchAt(step.station)!, { hand: 'quick' }, random);
  return make(recipe, benchAt(recipe.station)!, wishes, random);
}

/** Enchantment capacity of jewellery, with the bonuses of the goldsmith's and gemcutter's paths. */
export function enchantmentIn(
  { needs }: Recipe,
  { templateIndex }: Pick<ItemRecord, 'templateIndex'>,
  work: WorkRecord,
): number {
  const silver = hasPath(work, 'goldsmith') && needs.some(({ index }) => index === SILVER);
  const gems = hasPath(work, 'gemcutter')
    ? needs.filter(({ index }) => templateOf(index)?.group === 'Gems')
    : [];
  const pointsOf = (index: number) => templateOf(index)?.enchantmentPoints ?? 0;
  return gems.reduce(
    (sum, { index }) => sum + pointsOf(index),
    Math.round(pointsOf(templateIndex) * (silver ? GOLDSMITHS_SILVER : 1)),
  );
}

/** Value of the materials and the work. */
function worthOfWork(recipe: Recipe): number {
  const stuff = recipe.needs.reduce((sum, { index, count }) => sum + templateOf(index)!.value * count, 0);
  const { shopClothOnly } = pieceFor(recipe);
  return stuff * (shopClothOnly ? PAYS.cloth : PAYS.stuff) + PAYS.stroke * recipe.strokes * recipe.rank ** 2;
}

/** Enchantment points of a Masterwork of the first rank, and for each further rank. */
const MASTERWORK_POINTS = { least: 64, perRank: 16 } as const;

/** The enchantment that a Masterwork has of its own, always the same for a recipe; null for tools and wands. */
function ownPower({ key, rank, makes }: Recipe, item: ItemRecord): Enchantment | null {
  if (slotsFor(item).length === 0 || makes.name === 'Wand') return null;
  const power = pickOf(
    lwRng('masterwork', key),
    POWERS.filter(({ kind }) => kind === 'attribute' || kind === 'skill'),
  );
  const points = MASTERWORK_POINTS.least + MASTERWORK_POINTS.perRank * (rank - 1);
  return { type: power.number, param: Math.ceil(points / power.points) };
}

/** A crafted item; null for furniture. */
export function pieceOf(
  recipe: Recipe,
  quality: number | null,
  maker: string,
  dye: number | undefined,
): ItemRecord | null {
  const { makes } = recipe;
  if (makes.kind === 'potion') return makePotion(makes.name);
  const item = sampleOf(recipe);
  if (!item || quality === null) return item;
  item.value = Math.max(1, Math.round(worthOfWork(recipe) * VALUE_FACTORS[quality]!));
  if (item.maxCondition) {
    item.maxCondition = Math.round(item.maxCondition * CONDITION_FACTORS[quality]!);
    item.currentCondition = item.maxCondition;
  }
  item.made = { by: maker, quality };
  const power = quality === MASTERWORK ? ownPower(recipe, item) : null;
  if (power) item.customEnchantments = [power];
  if (dye !== undefined) item.dye = dye;
  return item;
}
