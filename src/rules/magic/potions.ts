/** Potions: recipes, brewing and drinking. */

import potionsSource from '../../../data/tables/potions.csv?raw';
import type { RandomSource } from '../../core/random';
import { readTable, text, whole } from '../../core/table';
import { type Entity, RANGE, type SpellEffect, type SpellRecord } from '../entity';
import type { ItemRecord } from '../items/item';
import { makeItem } from '../items/makeItem';
import { takeFromList } from '../items/stacks';
import { templateNamed, templateOf } from '../items/templates';
import { applySpell, needlessOn, type SpellOutcome } from './cast';
import { normalizeSpellRecord } from './spellRecord';
import { effectList, spellOf } from './spells';

const rows = readTable('potions', potionsSource, {
  key: text,
  name: text,
  level: whole,
  price: whole,
  effects: effectList,
  ingredients: (cell) => cell.split(';').map((name) => templateNamed(name.trim()).index),
});

/** Key of a recipe, independent of the order of its ingredients. */
export function recipeKey(ingredients: readonly number[]): string {
  return [...ingredients].sort((a, b) => a - b).join('+');
}

export interface Recipe {
  readonly ingredients: readonly number[];
  readonly key: string;
}

export interface Potion {
  readonly key: string;
  readonly name: string;
  readonly level: number;
  readonly price: number;
  readonly effects: readonly SpellEffect[];
  readonly recipe: Recipe;
}

export const POTIONS: readonly Potion[] = rows.map(({ ingredients, ...row }) => ({
  ...row,
  recipe: { ingredients, key: recipeKey(ingredients) },
}));

const modPotions = new Map<string, ModPotion>();

export const POTION_TEMPLATE = 83;
const BOTTLES = 8;
const PLAIN_PRICE = 50;

/** Keys of all potions up to a level, including those of mods. */
export const potionsAt = (level: number): readonly string[] => [
  ...POTIONS.filter((potion) => potion.level <= level).map(({ key }) => key),
  ...[...modPotions.values()].filter((potion) => (potion.level ?? 1) <= level).map(({ id }) => id),
];

export function makePotion(key: string): ItemRecord {
  const place = POTIONS.findIndex((potion) => potion.key === key);
  const ofMod = modPotions.get(key);
  const potion = POTIONS[place] ?? (ofMod && { name: ofMod.displayName, price: ofMod.price ?? PLAIN_PRICE });
  if (!potion) throw new Error(`there is no potion "${key}"`);
  return {
    ...makeItem(POTION_TEMPLATE),
    name: potion.name,
    value: potion.price,
    variant: Math.max(0, place) % BOTTLES,
    message: key,
  };
}

/** The potion as a spell. */
function potionSpell(potion: Potion): SpellRecord {
  return { name: potion.name, element: 4, rangeType: RANGE.self, icon: 0, effects: [...potion.effects] };
}

/** A potent potion lasts longer and is stronger by `percent`. */
function stronger(spell: SpellRecord, percent: number): SpellRecord {
  if (percent === 0) return spell;
  const more = (effect: SpellEffect): SpellEffect => {
    const raised = { ...effect };
    for (const field of ['durationBase', 'magnitudeMin', 'magnitudeMax'] as const)
      if (raised[field]) raised[field] = Math.round((raised[field] * (100 + percent)) / 100);
    return raised;
  };
  return { ...spell, effects: spell.effects.map(more) };
}

const FIRST_DRUG_SPELL = 79;

/** The spell that consuming an item casts; undefined if it cannot be consumed. */
export function drinkable(item: ItemRecord): SpellRecord | undefined {
  if (item.group === 'Drugs') return spellOf(FIRST_DRUG_SPELL + (templateOf(item.templateIndex)?.place ?? 0));
  if (item.templateIndex !== POTION_TEMPLATE) return undefined;
  const potion = POTIONS.find((candidate) => candidate.key === item.message);
  return potion ? stronger(potionSpell(potion), item.potent ?? 0) : (ofMod(item.message) ?? undefined);
}

/** A mod's potion as a spell. Its effects are checked like those of any spell from outside. */
function ofMod(id: ItemRecord['message']): SpellRecord | null {
  const spell = normalizeSpellRecord(modPotionBundle(String(id)));
  return spell as SpellRecord | null;
}

/**
 * Drinks one of a stack in the entity's pack. Returns null, and changes nothing, if it is missing or cannot
 * be drunk. It is kept if there is nothing for it to do, such as no wound to heal.
 */
export function drink(
  entity: Entity,
  item: ItemRecord,
  random: RandomSource = Math.random,
): SpellOutcome | null {
  const spell = drinkable(item);
  if (!spell || !entity.items.includes(item)) return null;
  const needless = needlessOn(entity, spell);
  if (needless) return { hits: needless, killed: false };
  takeFromList(entity.items, item, 1);
  return applySpell(entity, entity, spell, random);
}

export interface OfferedIngredient {
  readonly key: string;
  readonly n: number;
}

/** The key of an ingredient is its template index as text. */
const ingredientId = (key: string): number | undefined => {
  const template = templateOf(Number(key));
  return template?.isIngredient ? template.index : undefined;
};

/** Whether the offered ingredients make a recipe. Returns each with its count, or null. */
export function matchIngredientRecipe(
  recipe: Recipe | null | undefined,
  offered: readonly string[] | null | undefined,
): readonly OfferedIngredient[] | null {
  if (!recipe || !Array.isArray(offered) || offered.length !== recipe.ingredients.length) return null;
  const ids = offered.map(ingredientId);
  if (!ids.every((id): id is number => id !== undefined) || recipeKey(ids) !== recipe.key) return null;
  const sorted = [...recipe.ingredients].sort((a, b) => a - b);
  if (ids.sort((a, b) => a - b).some((id, place) => id !== sorted[place])) return null;
  const counts = new Map<string, number>();
  for (const key of offered as readonly string[]) counts.set(key, (counts.get(key) ?? 0) + 1);
  return [...counts].map(([key, n]) => ({ key, n }));
}

/** A potion of a mod. Its effects are named by numbers (12,3) or by keys. */
export interface ModPotion {
  readonly id: string;
  readonly displayName: string;
  /** Level from which it is found, and price in gold. */
  readonly level?: number;
  readonly price?: number;
  readonly effect: string;
  readonly secondary?: readonly string[];
  readonly settings?: Readonly<Record<string, number>>;
}

export interface PotionBundle {
  readonly name: string;
  readonly rangeType: 0;
  readonly element: 4;
  readonly bundleType: 'potion';
  readonly effects: readonly ({
    readonly type: number;
    readonly subType: number;
    readonly key?: string;
  } & Readonly<Record<string, number | string>>)[];
}

const DEFAULT_SETTINGS = { durationBase: 1, chanceBase: 100, magnitudeMin: 1, magnitudeMax: 1 };

export function registerModPotion(potion: ModPotion): void {
  modPotions.set(potion.id, potion);
}

/** A mod's potion as a bundle of effects; null if it is unknown. */
export function modPotionBundle(id: string): PotionBundle | null {
  const potion = modPotions.get(id);
  if (!potion) return null;
  const settings = { ...DEFAULT_SETTINGS, ...potion.settings };
  const effects = [potion.effect, ...(potion.secondary ?? [])].map((effect) => {
    const [, type, subType] = /^(\d+),(\d+)$/.exec(effect) ?? [];
    return type === undefined
      ? { type: -1, subType: -1, key: effect, ...settings }
      : { type: Number(type), subType: Number(subType), ...settings };
  });
  return { name: potion.displayName, rangeType: 0, element: 4, bundleType: 'potion', effects };
}
