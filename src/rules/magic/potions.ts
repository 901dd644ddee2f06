/** Potions: brewing them from a recipe and drinking them. */

import potionsSource from '../../../data/tables/potions.csv?raw';
import type { RandomSource } from '../../core/random';
import { readTable, text, whole } from '../../core/table';
import { type Entity, RANGE, type SpellEffect, type SpellRecord } from '../entity';
import type { ItemRecord } from '../items/item';
import { makeItem } from '../items/makeItem';
import { takeFromList } from '../items/stacks';
import { templateNamed, templateOf } from '../items/templates';
import { applySpell, type SpellOutcome } from './cast';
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

/** A recipe's key: the same whatever the order in which the ingredients are named. */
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

/** Keys of the potions that a danger or a shop of a level may have, those of mods among them. */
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

/** A potion as the magic that it is. */
function potionSpell(potion: Potion): SpellRecord {
  return { name: potion.name, element: 4, rangeType: RANGE.self, icon: 0, effects: [...potion.effects] };
}

/** A potent brew lasts longer and does more, by so many percent. */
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

/** What drinking or swallowing a thing casts; nothing for what cannot be swallowed. */
export function drinkable(item: ItemRecord): SpellRecord | undefined {
  if (item.group === 'Drugs') return spellOf(FIRST_DRUG_SPELL + (templateOf(item.templateIndex)?.place ?? 0));
  if (item.templateIndex !== POTION_TEMPLATE) return undefined;
  const potion = POTIONS.find((candidate) => candidate.key === item.message);
  return potion ? stronger(potionSpell(potion), item.potent ?? 0) : (ofMod(item.message) ?? undefined);
}

/** A mod's potion as the magic that it is; its effects pass the same reader as any foreign spell. */
function ofMod(id: ItemRecord['message']): SpellRecord | null {
  const spell = normalizeSpellRecord(modPotionBundle(String(id)));
  return spell as SpellRecord | null;
}

/** Drinks one of a stack from the entity's pack; nothing happens with what is not there or no drink. */
export function drink(
  entity: Entity,
  item: ItemRecord,
  random: RandomSource = Math.random,
): SpellOutcome | null {
  const spell = drinkable(item);
  if (!spell || !takeFromList(entity.items, item, 1)) return null;
  return applySpell(entity, entity, spell, random);
}

export interface OfferedIngredient {
  readonly key: string;
  readonly n: number;
}

/** Keys of ingredients are their template's index as text. */
const ingredientId = (key: string): number | undefined => {
  const template = templateOf(Number(key));
  return template?.isIngredient ? template.index : undefined;
};

/** Whether what lies in the cauldron makes a recipe: each key with how often it was offered, or null. */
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

/** A potion that a mod brings: its effects as numbers (12,3) or by their keys. */
export interface ModPotion {
  readonly id: string;
  readonly displayName: string;
  /** Level from which on it is found, and gold for it. */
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

/** A mod's potion as a bundle of effects that the magic rules brew or cast; null when nobody knows it. */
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
