/** Food and drink: effects and spoilage. */

import foodSource from '../../../data/tables/food.csv?raw';
import { number, optional, type Row, readTable, text, whole } from '../../core/table';
import type { ItemRecord } from '../items/item';
import { templateNamed } from '../items/templates';

const columns = { name: text, fills: number, quenches: number, spirits: number, keeps: optional(whole) };
export type Food = Row<typeof columns>;

/** The rarity of items that shops do not have. */
const OWN_WORK = 20;

const FOODS = readTable('food', foodSource, columns);
const byIndex = new Map(FOODS.map((food) => [templateNamed(food.name).index, food]));

/** What taverns sell: everything that is not only gathered or cooked. */
export const FOOD: readonly string[] = FOODS.map(({ name }) => name).filter(
  (name) => templateNamed(name).rarity < OWN_WORK,
);

export const foodOf = ({ templateIndex }: Pick<ItemRecord, 'templateIndex'>): Food | undefined =>
  byIndex.get(templateIndex);

/** `foodStage` goes from 0, fresh, over 1, stale, to 2. */
export const SPOILT = 2;

/** Ages food between two day numbers. */
export function spoil(items: readonly ItemRecord[], from: number, to: number): void {
  for (const item of items) {
    const keeps = foodOf(item)?.keeps;
    if (!keeps) continue;
    const steps = Math.floor(to / keeps) - Math.floor(from / keeps);
    if (steps > 0) item.foodStage = Math.min(SPOILT, (item.foodStage ?? 0) + steps);
  }
}
