/** Town map of a place, built from its blocks: houses by type, streets, and water. */

import type { TownBlock } from '../../assets/records';
import { GROUND } from '../../core/codes/ground';
import { TOWN_BLOCK_METRES, type Vec3 } from '../../core/units';

/** Cells and tiles along one side of a block. */
const CELLS = 64;
const TILES = 16;
const CELLS_A_TILE = CELLS / TILES;
/** Mask that removes the rotation from a tile code. */
const TILE = 0x3f;

/** Cell values that are no building type. */
export const AUTOMAP = { nothing: 0, water: 254, way: 255 } as const;

export interface AutomapSource {
  /** Size in blocks. */
  readonly width: number;
  readonly height: number;
  readonly blocks: readonly {
    readonly block: { readonly fldHeader: Partial<TownBlock['fldHeader']> };
    readonly column: number;
    readonly row: number;
  }[];
}

export interface Automap {
  /** Size in cells. */
  readonly width: number;
  readonly height: number;
  /** Rows northwards. */
  readonly cells: Uint8Array;
}

/** Null for a place without blocks. A block without a map leaves its area empty. */
export function exteriorAutomapFromBlocks(
  { width, height, blocks }: AutomapSource,
  { enhancedWater = true } = {},
): Automap | null {
  if (!(width > 0) || !(height > 0) || blocks.length === 0) return null;
  const cells = new Uint8Array(width * height * CELLS * CELLS);
  for (const { block, column, row } of blocks) {
    const { autoMapData, groundData } = block.fldHeader;
    if (!autoMapData || !groundData) continue;
    const tileAt = (x: number, y: number) =>
      groundData[Math.floor(y / CELLS_A_TILE) * TILES + Math.floor(x / CELLS_A_TILE)]! & TILE;
    for (const [cell, code] of autoMapData.entries()) {
      const [x, y] = [cell % CELLS, Math.floor(cell / CELLS)];
      const isWater = enhancedWater && code === AUTOMAP.nothing && tileAt(x, y) === GROUND.Water;
      cells[(row * CELLS + y) * width * CELLS + column * CELLS + x] = isWater ? AUTOMAP.water : code;
    }
  }
  return { width: width * CELLS, height: height * CELLS, cells };
}

/** The town map of a block on which the house at a position has another building type. */
export function withHouseType(
  autoMapData: Uint8Array,
  [x, , z]: Vec3,
  before: number,
  after: number,
): Uint8Array {
  const [column, row] = [(x / TOWN_BLOCK_METRES) * CELLS, (z / TOWN_BLOCK_METRES) * CELLS];
  const away = (cell: number) =>
    Math.hypot((cell % CELLS) + 0.5 - column, Math.floor(cell / CELLS) + 0.5 - row);
  let nearest = -1;
  for (const [cell, code] of autoMapData.entries()) {
    if (code === before + 1 && (nearest < 0 || away(cell) < away(nearest))) nearest = cell;
  }
  const changed = Uint8Array.from(autoMapData);
  const house = nearest < 0 ? [] : [nearest];
  // The loop also reaches the cells that it adds.
  for (const cell of house) {
    changed[cell] = after + 1;
    for (const next of [cell - CELLS, cell - 1, cell + 1, cell + CELLS]) {
      const isBeside = Math.abs((next % CELLS) - (cell % CELLS)) <= 1;
      if (isBeside && changed[next] === before + 1) house.push(next);
    }
  }
  return changed;
}
