/** Town map of a place, built from its blocks: houses by type, streets, and water. */

import type { TownBlock } from '../../assets/records';
import { GROUND } from '../../core/codes/ground';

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
