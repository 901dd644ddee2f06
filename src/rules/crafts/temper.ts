/** Tempering: a finished piece goes back to anvil or loom and comes off it one step better, with half of its stuff again. */

import type { ItemRecord } from '../items/item';
import { type Bench, hasQuality, LASTS, WORTH } from './making';
import { QUALITIES } from './professions';
import { type Need, recipesAt, sampleOf } from './recipes';
import type { StationId } from './stations';
import { reachable, use } from './stores';

/** What a smith or a tailor asks for it, of their fee for a new piece. */
const FEE = 3;
/** The best of all is in the first making or not at all. */
const TOP = QUALITIES.indexOf('superior');

export interface Tempering {
  readonly item: ItemRecord;
  /** The place in QUALITIES that it comes to. */
  readonly quality: number;
  readonly needs: readonly Need[];
  readonly fee: number;
}

export type TemperRefusal = 'needs' | 'fee' | 'gone';

/** Pieces of any crafter's make that this station can better, out of the maker's pack. */
export function temperable(station: StationId, { pack, fee }: Bench): readonly Tempering[] {
  if (station !== 'anvil' && station !== 'loom') return [];
  const recipes = recipesAt(station).filter(hasQuality);
  return pack.flatMap((item): Tempering[] => {
    if (!item.made || item.made.quality >= TOP || typeof item.equipSlot === 'number' || item.questItem)
      return [];
    const recipe = recipes.find((row) => {
      const sample = sampleOf(row);
      return sample?.templateIndex === item.templateIndex && sample.material === item.material;
    });
    const needs = recipe?.needs.map(({ index, count }) => ({ index, count: Math.ceil(count / 2) }));
    return needs ? [{ item, quality: item.made.quality + 1, needs, fee: fee * FEE }] : [];
  });
}

/** Null when it is done; nothing is used up otherwise. */
export function temper({ item, quality, needs, fee }: Tempering, bench: Bench): TemperRefusal | null {
  const { maker, pack } = bench;
  if (!item.made || item.made.quality >= quality || !pack.includes(item)) return 'gone';
  if (needs.some(({ index, count }) => reachable(bench, index) < count)) return 'needs';
  if (maker.gold < fee) return 'fee';
  maker.gold -= fee;
  for (const { index, count } of needs) use(bench, index, count);
  const before = item.made.quality;
  item.value = Math.round((item.value * WORTH[quality]!) / WORTH[before]!);
  if (item.maxCondition) {
    item.maxCondition = Math.round((item.maxCondition * LASTS[quality]!) / LASTS[before]!);
    item.currentCondition = item.maxCondition;
  }
  item.made = { ...item.made, quality };
  return null;
}
