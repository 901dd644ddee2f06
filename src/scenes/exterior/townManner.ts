/** How a land builds: the same blocks stand everywhere, in the walls and roofs of their climate and around its monument. */

import mannersSource from '../../../data/tables/townManners.csv?raw';
import type { ScenePart } from '../../assets/records';
import { BUILT_MONUMENT, marketMonument } from '../../core/codes/models';
import { CLIMATE } from '../../core/codes/places';
import { list, readTable, text, whole } from '../../core/table';

const MANNERS = readTable('townManners', mannersSource, { climate: whole, name: text, worn: list(text) });

export interface TownManner {
  /** Textures to wear in place of others, by `archive_record`. */
  readonly swaps: ReadonlyMap<string, string>;
  /** The model that stands on the market. */
  readonly monument: number;
}

const known = new Map<number, TownManner>();

export function mannerOf(climate: number): TownManner {
  let manner = known.get(climate);
  if (!manner) {
    const worn = MANNERS.find((row) => row.climate === climate)?.worn ?? [];
    const swaps = new Map(worn.map((pair) => pair.split('>') as [built: string, worn: string]));
    // Whoever lives out at sea came from the woods.
    manner = { swaps, monument: climate === CLIMATE.Sea ? BUILT_MONUMENT : marketMonument(climate) };
    known.set(climate, manner);
  }
  return manner;
}

/** The same square with the land's own monument in its middle. */
export function withMonument(scenery: ScenePart, monument: number): ScenePart {
  if (!scenery.models.some(({ modelId }) => modelId === BUILT_MONUMENT)) return scenery;
  const models = scenery.models.map((model) =>
    model.modelId === BUILT_MONUMENT ? { ...model, modelId: monument } : model,
  );
  return { ...scenery, models };
}
