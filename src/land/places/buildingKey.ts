/** Keys of the buildings of a place; 0 is no building. */

import type { LocationRecord, TownBlock, TownBuilding } from '../../assets/records';

export function buildingKey(blockColumn: number, blockRow: number, index: number): number {
  return (blockColumn << 16) | (blockRow << 8) | (index + 1);
}

export function splitBuildingKey(key: number): { column: number; row: number; index: number } {
  return { column: key >> 16, row: (key >> 8) & 0xff, index: (key & 0xff) - 1 };
}

/** All buildings of a place, block by block. */
export function housesOf(
  { exterior }: LocationRecord,
  blockOf: (name: string) => TownBlock | null,
): { readonly key: number; readonly building: TownBuilding }[] {
  const { width, blockNames } = exterior.exteriorData;
  return blockNames.flatMap((name, at) =>
    (blockOf(name)?.buildings ?? []).map((building, index) => ({
      key: buildingKey(at % width, Math.floor(at / width), index),
      building,
    })),
  );
}
