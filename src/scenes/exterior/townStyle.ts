/** Architecture by climate: the same blocks with other wall and roof textures, and another monument. */

import mannersSource from '../../../data/tables/townManners.csv?raw';
import type { ScenePart } from '../../assets/records';
import { BUILT_MONUMENT, marketMonument } from '../../core/codes/models';
import { CLIMATE } from '../../core/codes/places';
import { list, readTable, text, whole } from '../../core/table';

const STYLES = readTable('townManners', mannersSource, { climate: whole, name: text, worn: list(text) });

export interface TownStyle {
  /** Replacements of textures, by `archive_record`. */
  readonly swaps: ReadonlyMap<string, string>;
  /** Model of the monument on the market square. */
  readonly monument: number;
}

const known = new Map<number, TownStyle>();

export function townStyleOf(climate: number): TownStyle {
  let manner = known.get(climate);
  if (!manner) {
    const worn = STYLES.find((row) => row.climate === climate)?.worn ?? [];
    const swaps = new Map(worn.map((pair) => pair.split('>') as [built: string, worn: string]));
    // Places in the sea use the original monument, that of the woodlands.
    manner = { swaps, monument: climate === CLIMATE.Sea ? BUILT_MONUMENT : marketMonument(climate) };
    known.set(climate, manner);
  }
  return manner;
}

/** Replaces the monument in a block by that of the climate. */
export function withMonument(scenery: ScenePart, monument: number): ScenePart {
  if (!scenery.models.some(({ modelId }) => modelId === BUILT_MONUMENT)) return scenery;
  const models = scenery.models.map((model) =>
    model.modelId === BUILT_MONUMENT ? { ...model, modelId: monument } : model,
  );
  return { ...scenery, models };
}
