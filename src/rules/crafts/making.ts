/** A piece of work at a station, from what is used up to what lies in the maker's hands: all of it at once, or nothing. */

import type { RandomSource } from '../../core/random';
import type { Entity } from '../entity';
import type { ItemRecord } from '../items/item';
import { addItemToList } from '../items/stacks';
import { templateNamed, templateOf } from '../items/templates';
import { makePotion } from '../magic/potions';
import { type CraftPiece, type CraftResult, pieceXp } from './craftXp';
import { hasPath } from './paths';
import { gainOf, POTENT, potentChance } from './potency';
import { learn, levelIn, marginOf, type Profession, rankIn, rollQuality } from './professions';
import { type Need, RECIPES, type Recipe, sampleOf } from './recipes';
import { stationOf } from './stations';
import { type AtHand, MATERIALS_OF_WORK, put, reachable, stow, use } from './stores';
import type { WorkRecord } from './workRecord';

/** Where somebody works: the keeper of a shop takes a fee, one's own bench costs nothing. */
export interface Bench extends AtHand {
  readonly work: WorkRecord;
  readonly maker: Entity;
  readonly fee: number;
  /** Steps that a good apothecary of the town lends to what is brewed, cooked and set with stones. */
  readonly apothecary?: number;
}

export type MakeRefusal = 'rank' | 'needs' | 'fee' | 'path';

/** How the hand did: no control, a plain try, or a clean one. */
export type Hand = 'quick' | 'plain' | 'clean';

export interface Made {
  /** Null for a piece of furniture, which waits with the joiner. */
  readonly item: ItemRecord | null;
  readonly count: number;
  /** The place in QUALITIES; null for what has none. */
  readonly quality: number | null;
  readonly piece: CraftPiece;
  readonly result: CraftResult & { readonly xp: number };
}

const HEARTWOOD = templateNamed('Heartwood').index;
const SILVER = templateNamed('Silver').index;
/** What a goldsmith's silver holds of enchantment, as a share of anybody else's: as much as gold. */
const GOLDSMITHS_SILVER = 1.25;
/** Nobody but the Weavers has it. */
const WEAVERS_CLOTH = ['Linen Cloth', 'Wool Cloth'].map((name) => templateNamed(name).index);
/** What a piece of each quality fetches beside a plain one, and how much longer it lasts. */
export const WORTH = [1, 1.4, 2, 3] as const;
export const LASTS = [1, 1.15, 1.3, 1.6] as const;
/**
 * What a piece is worth: so many times its stuff, and gold for each stroke by the rank that it takes. Whoever buys the
 * stuff has done less, and what comes out of a cauldron fetches a share of the apothecary's price.
 */
const PAYS = { stuff: 3, bought: 1.6, stroke: 5, potion: 0.6 } as const;
/** Experience for a clean hand at work that has no quality. */
const CLEAN_XP = 1.5;
/** More of it for each step of the apothecary's, for a cook. */
const HELPS = 0.2;

export const professionOf = (recipe: Recipe): Profession => stationOf(recipe.station).profession;

const CRAFT_OF: ReadonlyMap<number, Profession> = new Map(
  RECIPES.filter(({ family }) => family === 'materials').map((recipe) => [
    templateNamed(recipe.makes.name).index,
    professionOf(recipe),
  ]),
);

/** What a craft makes for itself and others only buy: it serves at their benches until they practise that craft. */
export function staysAtBench({ goods, practice }: WorkRecord, index: number): boolean {
  const craft = CRAFT_OF.get(index);
  return craft !== undefined && !practice[craft] && (goods.stores.get(index)?.own ?? 0) === 0;
}

export const pieceFor = ({ rank, family, needs }: Recipe): CraftPiece => ({
  tier: rank,
  refined: family === 'materials',
  shopClothOnly: needs.every(({ index }) => WEAVERS_CLOTH.includes(index)),
});

/** Materials, potions and dishes are all of one kind; only whole pieces turn out well or badly. */
export const hasQuality = ({ makes, family, count }: Recipe): boolean =>
  makes.kind === 'thing' && !['materials', 'transmuter', 'dishes'].includes(family) && count === 1;

/** What a recipe asks of somebody who has chosen a path. */
export function needsOf(recipe: Recipe, work: WorkRecord): readonly Need[] {
  return recipe.act === 'cure' && hasPath(work, 'tanner')
    ? recipe.needs.map((need) => ({ ...need, count: 1 }))
    : recipe.needs;
}

/** What one of it teaches; a clean hand learns more where the piece itself cannot turn out better. */
export function xpOf(recipe: Recipe, bench: Bench, hand: Hand, first: boolean): number {
  const piece = pieceFor(recipe);
  const plain = pieceXp(
    piece,
    rankIn(bench.work.practice, professionOf(recipe)),
    first && !piece.shopClothOnly,
  );
  const helped = recipe.act === 'cook' ? 1 + (bench.apothecary ?? 0) * HELPS : 1;
  return Math.round(plain * helped * (hand === 'clean' && !hasQuality(recipe) ? CLEAN_XP : 1));
}

export const potionsABrew = ({ practice }: WorkRecord): number =>
  1 + Math.floor(rankIn(practice, 'provisioning') / 3);

export function countMade(recipe: Recipe, work: WorkRecord): number {
  if (recipe.act === 'cook' && hasPath(work, 'cook')) return recipe.count * 2;
  if (recipe.act === 'cut' && hasPath(work, 'quarrier')) return recipe.count * 2;
  if (recipe.act === 'brew') return potionsABrew(work);
  return recipe.count;
}

export function makeRefusal(recipe: Recipe, bench: Bench): MakeRefusal | null {
  const { work, maker, fee } = bench;
  if (recipe.family === 'sculptor' && !hasPath(work, 'sculptor')) return 'path';
  if (recipe.family === 'transmuter' && !hasPath(work, 'transmuter')) return 'path';
  if (rankIn(work.practice, professionOf(recipe)) < recipe.rank) return 'rank';
  if (needsOf(recipe, work).some(({ index, count }) => reachable(bench, index) < count)) return 'needs';
  return maker.gold < fee ? 'fee' : null;
}

/** A joiner's whole pieces are the better for a core of it. */
export const takesHeartwood = (recipe: Recipe): boolean => recipe.station === 'bench' && hasQuality(recipe);

/** Steps by which a piece turns out better than luck alone would have it. */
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
    // What is made for more work lies where the work is done.
    if (bench.nearStores) put(goods.stores, item.templateIndex, { own: count });
    else stow(goods, bench.pack, item.templateIndex, count);
  } else if (item) {
    item.stackCount = count;
    addItemToList(bench.pack, item);
  }
  return { item, count, quality, piece: pieceFor(recipe), result: { xp, first } };
}

/** What a piece of jewellery can carry: more of a goldsmith's silver, and a gemcutter's gem adds its own. */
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

/** What stuff and work are worth that go into a piece. */
function worthOfWork(recipe: Recipe): number {
  const times = pieceFor(recipe).shopClothOnly ? PAYS.bought : PAYS.stuff;
  const stuff = recipe.needs.reduce(
    (sum, { index, count }) => sum + (MATERIALS_OF_WORK.get(index)?.worth ?? 0) * count,
    0,
  );
  return stuff * times + PAYS.stroke * recipe.strokes * recipe.rank;
}

/** One of it as a maker's hands give it; null for a piece of furniture. */
export function pieceOf(
  recipe: Recipe,
  quality: number | null,
  maker: string,
  dye: number | undefined,
): ItemRecord | null {
  const { makes } = recipe;
  if (makes.kind === 'potion') {
    const potion = makePotion(makes.name);
    return { ...potion, value: Math.max(1, Math.round(potion.value * PAYS.potion)) };
  }
  const item = sampleOf(recipe);
  if (!item || quality === null) return item;
  item.value = Math.max(1, Math.round(worthOfWork(recipe) * WORTH[quality]!));
  if (item.maxCondition) {
    item.maxCondition = Math.round(item.maxCondition * LASTS[quality]!);
    item.currentCondition = item.maxCondition;
  }
  item.made = { by: maker, quality };
  if (dye !== undefined) item.dye = dye;
  return item;
}
