/** A building's number within its place: 0 is no building. */

export function buildingKey(blockColumn: number, blockRow: number, index: number): number {
  return (blockColumn << 16) | (blockRow << 8) | (index + 1);
}

export function splitBuildingKey(key: number): { column: number; row: number; index: number } {
  return { column: key >> 16, row: (key >> 8) & 0xff, index: (key & 0xff) - 1 };
}
