/** Brewing potions from ingredients. */

import { listText } from '../../text/textManager';
import { draw, heldOn, type Shelf } from '../crafts/stores';
import type { Entity } from '../entity';
import { type ItemRecord, mayPartWith } from '../items/item';
import { makeItem } from '../items/makeItem';
import { addItemToList, countOf, takeFromList } from '../items/stacks';
import { templateNamed, templateOf } from '../items/templates';
import { RECIPE_FOR, thingName } from '../tableNames';
import { makePotion, matchIngredientRecipe, POTIONS, type Potion } from './potions';

export const isIngredient = (item: ItemRecord): boolean =>
  mayPartWith(item) && templateOf(item.templateIndex)?.isIngredient === true;

const RECIPE = templateNamed('Potion Recipe').index;
/** Price of a recipe as a factor of the potion's price. */
const LESSON_PRICE = 3;

export function makeRecipe({ key, name, price }: Potion): ItemRecord {
  return {
    ...makeItem(RECIPE),
    name: RECIPE_FOR + name,
    value: price * LESSON_PRICE,
    message: key,
  };
}

/** The potion that a recipe describes. */
export const recipeOn = ({ templateIndex, message }: ItemRecord): Potion | undefined =>
  templateIndex === RECIPE ? POTIONS.find(({ key }) => key === message) : undefined;

/** Potions whose recipes are in the pack; others can be found by trial and error. */
export const recipesOf = ({ items }: Entity): readonly Potion[] =>
  POTIONS.filter((potion) => items.some((item) => recipeOn(item) === potion));

export const ingredientNames = (ingredients: readonly number[]): string =>
  listText(ingredients.map((index) => thingName(templateOf(index)?.name ?? '')));

/**
 * Brews a potion from one of each item in `offered`, which may name a stack several times. Items that are not in
 * the pack are taken from `gathered`. The ingredients are used up even if they make no potion. Does nothing if one is
 * missing or must be kept.
 */
export function brew(
  entity: Entity,
  offered: readonly ItemRecord[],
  gathered: Shelf = new Map(),
): ItemRecord | null {
  const wanted = new Map<ItemRecord, number>();
  for (const item of offered) wanted.set(item, (wanted.get(item) ?? 0) + 1);
  const isInPack = (item: ItemRecord) => entity.items.includes(item);
  const held = (item: ItemRecord) => (isInPack(item) ? countOf(item) : heldOn(gathered, item.templateIndex));
  const isThere = [...wanted].every(([item, n]) => isIngredient(item) && held(item) >= n);
  if (offered.length === 0 || !isThere) return null;
  const keys = offered.map(({ templateIndex }) => String(templateIndex));
  for (const [item, n] of wanted) {
    if (isInPack(item)) takeFromList(entity.items, item, n);
    else draw(gathered, item.templateIndex, n);
  }
  const potion = POTIONS.find(({ recipe }) => matchIngredientRecipe(recipe, keys));
  return potion ? addItemToList(entity.items, makePotion(potion.key)) : null;
}
