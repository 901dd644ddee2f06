/** Tempering: improves a crafted item by one quality at an anvil or loom, for half of its materials. */

import { type ItemRecord, mayPartWith } from '../items/item';
import { type Bench, CONDITION_FACTORS, hasQuality, pieceOf } from './making';
import { QUALITIES } from './professions';
import { isMadeBy, type Need, recipesAt } from './recipes';
import type { StationId } from './stations';
import { reachable, use } from './stores';

/** Tempering cannot reach the best quality. */
const MAX_TEMPERED = QUALITIES.indexOf('superior');

export interface Tempering {
  readonly item: ItemRecord;
  /** Index in QUALITIES after tempering. */
  readonly quality: number;
  /** Gold that it adds to the item's value. What an enchanter was paid does not grow with the quality. */
  readonly worth: number;
  readonly needs: readonly Need[];
  readonly fee: number;
}

export type TemperRefusal = 'needs' | 'fee' | 'gone';

/** Crafted items in the pack that this station can temper. */
export function temperable(station: StationId, { pack, fee }: Bench): readonly Tempering[] {
  if (station !== 'anvil' && station !== 'loom') return [];
  const recipes = recipesAt(station).filter(hasQuality);
  return pack.flatMap((item): Tempering[] => {
    if (
      !item.made ||
      item.made.quality >= MAX_TEMPERED ||
      typeof item.equipSlot === 'number' ||
      !mayPartWith(item)
    )
      return [];
    const recipe = recipes.find((row) => isMadeBy(row, item));
    if (!recipe) return [];
    const valueAt = (quality: number) => pieceOf(recipe, quality, '', undefined)!.value;
    const { quality } = item.made;
    const needs = recipe.needs.map(({ index, count }) => ({ index, count: Math.ceil(count / 2) }));
    return [{ item, quality: quality + 1, worth: valueAt(quality + 1) - valueAt(quality), needs, fee }];
  });
}

/** Tempers an item and returns null. If it is refused, returns the reason and uses up nothing. */
export function temper({ item, quality, worth, needs, fee }: Tempering, bench: Bench): TemperRefusal | null {
  const { maker, pack } = bench;
  if (!item.made || item.made.quality >= quality || !pack.includes(item)) return 'gone';
  if (needs.some(({ index, count }) => reachable(bench, index) < count)) return 'needs';
  if (maker.gold < fee) return 'fee';
  maker.gold -= fee;
  for (const { index, count } of needs) use(bench, index, count);
  const before = item.made.quality;
  item.value += worth;
  if (item.maxCondition) {
    item.maxCondition = Math.round(
      (item.maxCondition * CONDITION_FACTORS[quality]!) / CONDITION_FACTORS[before]!,
    );
    item.currentCondition = item.maxCondition;
  }
  item.made = { ...item.made, quality };
  return null;
}
