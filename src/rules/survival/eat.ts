/** Food and drink: a little strength, and a meal to remember. */

import { restoreFatigue } from '../character/vitals';
import type { Entity } from '../entity';
import type { ItemRecord } from '../items/item';
import { takeFromList } from '../items/stacks';
import { templateNamed } from '../items/templates';
import { ensureSurvival } from './survivalRecord';

/** What a tavern's kitchen and cellar have. */
export const FOOD = [
  'Bread',
  'Cheese',
  'Apple',
  'Dried Meat',
  'Smoked Fish',
  'Bottle of Ale',
  'Bottle of Wine',
] as const;
const FOOD_INDEXES = FOOD.map((name) => templateNamed(name).index);
const FATIGUE = 12;

export const isFood = (item: ItemRecord): boolean => FOOD_INDEXES.includes(item.templateIndex);

/** Eats one of a stack; false for what is no food or not in the pack. */
export function eat(entity: Entity, item: ItemRecord, now: number): boolean {
  if (!isFood(item) || !takeFromList(entity.items, item, 1)) return false;
  restoreFatigue(entity, FATIGUE);
  ensureSurvival(entity, now).lastAte = now;
  return true;
}
