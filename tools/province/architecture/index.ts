/** All models and blocks of the sample province. */

import type { CpuMesh, DungeonBlock, TownBlock } from '../../../src/assets/records';
import type { PlacePlan, PlaceRequest } from '../parts';
import { buildDungeonBlocks as dungeons } from './dungeon/blocks';
import { planDungeon } from './dungeon/plan';
import { addFurnitureModels } from './interiors/furniture';
import { ModelStore } from './stage';
import { addBoatModels } from './town/boats';
import { addMonumentModels } from './town/monuments';
import { planTown } from './town/plan';
import { buildTownBlocks as towns } from './town/streets';
import { addWagonModels } from './town/wagon';
import { addWildModels } from './wilds';

/**
 * Builds the sample province's models, town blocks and dungeon blocks once, then hands out parts
 * of that one result. build() fills a single ModelStore and keeps the outcome in built; the three
 * exported getters read from it, so whichever is called first does the work. planPlace stands
 * apart and does not need the store.
 */
interface Built {
  readonly models: ReadonlyMap<number, CpuMesh>;
  readonly townBlocks: readonly TownBlock[];
  readonly dungeonBlocks: readonly DungeonBlock[];
}

let built: Built | null = null;

/** Models and blocks are built together, because blocks refer to models by number. */
function build(): Built {
  if (!built) {
    const store = new ModelStore();
    addWildModels(store);
    addBoatModels(store);
    addFurnitureModels(store);
    addWagonModels(store);
    addMonumentModels(store);
    // The block builders run before store.models is read. Because built is assigned last, a step
    // that throws leaves it null, and the next call starts again with a new store.
    built = { townBlocks: towns(store), dungeonBlocks: dungeons(store), models: store.models };
  }
  return built;
}

export const buildModels = (): ReadonlyMap<number, CpuMesh> => build().models;
export const buildTownBlocks = (): readonly TownBlock[] => build().townBlocks;
export const buildDungeonBlocks = (): readonly DungeonBlock[] => build().dungeonBlocks;

export function planPlace(request: PlaceRequest): PlacePlan {
  return { exterior: { exteriorData: planTown(request) }, dungeon: planDungeon(request) };
}
