/** The blocks of a town: their positions on the map pixel, and the ground tiles. */

import type { LocationRecord, TownBlock } from '../../assets/records';
import { TILE_COUNT, tileIndex } from '../../core/groundGrid';
import { clamp } from '../../core/maths/scalar';
import type { Steps } from '../../core/steps';
import { TILE_METRES, TILES_PER_BLOCK, TILES_PER_PIXEL } from '../../core/units';
import type { LocationRect } from '../../land/ground/flatten';
import { UNLAID } from '../../land/ground/ground';
import { AUTOMAP } from '../../land/places/automap';

export interface PlannedBlock {
  readonly block: TownBlock;
  readonly column: number;
  readonly row: number;
  /** Metres from the map pixel's south-west corner. */
  readonly x: number;
  readonly z: number;
}

export interface TownPlan {
  readonly location: LocationRecord;
  readonly rect: LocationRect;
  readonly tiles: Uint8Array;
  /** 1 for tiles with a house on them, or right beside them. */
  readonly built: Uint8Array;
  readonly blocks: readonly PlannedBlock[];
}

/** Cells of the town map along one side of a tile, and cells around a house on which no tree grows. */
const [CELLS_PER_TILE, CLEARING_CELLS] = [4, 2];
const CELLS_PER_BLOCK = TILES_PER_BLOCK * CELLS_PER_TILE;

function markBuilt(built: Uint8Array, { fldHeader }: TownBlock, firstColumn: number, firstRow: number): void {
  const tileOf = (first: number, cell: number) =>
    clamp(first + Math.floor(cell / CELLS_PER_TILE), 0, TILES_PER_PIXEL - 1);
  for (let z = 0; z < CELLS_PER_BLOCK; z++) {
    const south = tileOf(firstRow, z - CLEARING_CELLS);
    const north = tileOf(firstRow, z + CLEARING_CELLS);
    for (let x = 0; x < CELLS_PER_BLOCK; x++) {
      const code = fldHeader.autoMapData[z * CELLS_PER_BLOCK + x]!;
      if (code === AUTOMAP.nothing || code === AUTOMAP.way) continue;
      const west = tileOf(firstColumn, x - CLEARING_CELLS);
      const east = tileOf(firstColumn, x + CLEARING_CELLS);
      built[tileIndex(west, south)] = 1;
      built[tileIndex(east, south)] = 1;
      built[tileIndex(west, north)] = 1;
      built[tileIndex(east, north)] = 1;
    }
  }
}

/** Towns are centred on their map pixel. */
export function planTown(location: LocationRecord, getBlock: (name: string) => TownBlock | null): TownPlan {
  const { width, height, blockNames } = location.exterior.exteriorData;
  const xMin = Math.floor((TILES_PER_PIXEL - width * TILES_PER_BLOCK) / 2);
  const yMin = Math.floor((TILES_PER_PIXEL - height * TILES_PER_BLOCK) / 2);
  const rect = { xMin, yMin, xMax: xMin + width * TILES_PER_BLOCK, yMax: yMin + height * TILES_PER_BLOCK };
  const tiles = new Uint8Array(TILE_COUNT).fill(UNLAID);
  const built = new Uint8Array(TILE_COUNT);
  const blocks: PlannedBlock[] = [];
  for (const [index, name] of blockNames.entries()) {
    const block = getBlock(name);
    if (!block) {
      console.warn(`[world] ${location.storedName} lacks its block ${name}; the square stays empty`);
      continue;
    }
    const column = index % width;
    const row = Math.floor(index / width);
    const firstColumn = xMin + column * TILES_PER_BLOCK;
    const firstRow = yMin + row * TILES_PER_BLOCK;
    for (const [tile, code] of block.fldHeader.groundData.entries()) {
      const across = firstColumn + (tile % TILES_PER_BLOCK);
      const up = firstRow + Math.floor(tile / TILES_PER_BLOCK);
      tiles[tileIndex(across, up)] = code;
    }
    markBuilt(built, block, firstColumn, firstRow);
    blocks.push({ block, column, row, x: firstColumn * TILE_METRES, z: firstRow * TILE_METRES });
  }
  return { location, rect, tiles, built, blocks };
}

/** Like `planTown`, but loads one block per step: loading all of them at once would delay a frame. */
export function* planTownInSteps(
  location: LocationRecord,
  getBlock: (name: string) => TownBlock | null,
): Steps<TownPlan> {
  const blocks = new Map<string, TownBlock | null>();
  for (const name of location.exterior.exteriorData.blockNames) {
    if (blocks.has(name)) continue;
    blocks.set(name, getBlock(name));
    yield;
  }
  return planTown(location, (name) => blocks.get(name) ?? null);
}
