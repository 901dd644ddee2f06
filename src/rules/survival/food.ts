/** Food and drink: what one can eat, what it does for one, and how it spoils. */

import foodSource from '../../../data/tables/food.csv?raw';
import { number, optional, type Row, readTable, text, whole } from '../../core/table';
import type { ItemRecord } from '../items/item';
import { templateNamed } from '../items/templates';

const columns = { name: text, fills: number, quenches: number, spirits: number, keeps: optional(whole) };
export type Food = Row<typeof columns>;

/** The rarity of things that nobody sells. */
const OWN_WORK = 20;

const FOODS = readTable('food', foodSource, columns);
const byIndex = new Map(FOODS.map((food) => [templateNamed(food.name).index, food]));

/** What a tavern's kitchen and cellar have: whatever is not only gathered or cooked by oneself. */
export const FOOD: readonly string[] = FOODS.map(({ name }) => name).filter(
  (name) => templateNamed(name).rarity < OWN_WORK,
);

export const foodOf = ({ templateIndex }: Pick<ItemRecord, 'templateIndex'>): Food | undefined =>
  byIndex.get(templateIndex);

/** Fresh, stale, spoilt. */
export const SPOILT = 2;

/** Lets the food of a pack grow old, from one day of the count to a later one. */
export function spoil(items: readonly ItemRecord[], from: number, to: number): void {
  for (const item of items) {
    const keeps = foodOf(item)?.keeps;
    if (!keeps) continue;
    const steps = Math.floor(to / keeps) - Math.floor(from / keeps);
    if (steps > 0) item.foodStage = Math.min(SPOILT, (item.foodStage ?? 0) + steps);
  }
}
