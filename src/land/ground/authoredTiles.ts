/** The ground that a place's blocks lay on their map pixel. */

import type { TownBlock } from '../../assets/records';
import { TILE_COUNT, tileIndex } from '../../core/groundGrid';
import { TILES_PER_BLOCK, TILES_PER_PIXEL } from '../../core/units';

/**
 * Width and height count blocks, not tiles.
 */
export interface PlaceSize {
  readonly exterior: { readonly exteriorData: { readonly width: number; readonly height: number } };
}

export interface BlockNames<L> {
  getRmbBlockName(location: L, column: number, row: number): string;
}

export interface BlockSource {
  checkName(name: string): string;
  /** -1 for a block that nobody has. */
  getBlockIndex(name: string): number;
  getBlock(index: number): TownBlock;
}

/** Places stand in the middle of their map pixel. */
export function firstTile(blocks: number): number {
  // Rounds down, so an odd spare tile ends up on the far side; the result is negative if the
  // blocks are wider than the pixel.
  return Math.floor((TILES_PER_PIXEL - blocks * TILES_PER_BLOCK) / 2);
}

/**
 * Writes into the given `tileMap` and returns that same array; tiles outside the place keep their
 * earlier values.
 */
export function buildAuthoredGroundTiles<L extends PlaceSize>(
  location: L,
  blockNames: BlockNames<L>,
  blocks: BlockSource,
  tileMap = new Uint8Array(TILE_COUNT),
): Uint8Array {
  const { width, height } = location.exterior.exteriorData;
  for (let row = 0; row < height; row++) {
    for (let column = 0; column < width; column++) {
      const name = blocks.checkName(blockNames.getRmbBlockName(location, column, row));
      const index = blocks.getBlockIndex(name);
      // Blocks handled before the failing one have already been written to `tileMap` by now.
      if (index === -1) throw new Error(`Authored block unavailable: ${name}`);
      const tiles = blocks.getBlock(index).fldHeader.groundData;
      const x = firstTile(width) + column * TILES_PER_BLOCK;
      const z = firstTile(height) + row * TILES_PER_BLOCK;
      // Ground codes are stored row by row: the remainder gives the column within the block and
      // the quotient its row, both added to the block's first tile.
      for (const [tile, code] of tiles.entries()) {
        tileMap[tileIndex(x + (tile % TILES_PER_BLOCK), z + Math.floor(tile / TILES_PER_BLOCK))] = code;
      }
    }
  }
  return tileMap;
}
