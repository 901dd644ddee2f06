/** Smooth noise in world coordinates, so that it continues across map pixels. */

/** Hash of an integer point, from 0 to 1. */
export function hashPoint(x: number, z: number, salt: number): number {
  let h = Math.imul(x, 0x27d4eb2d) ^ Math.imul(z, 0x165667b1) ^ Math.imul(salt, 0x9e3779b1);
  h = Math.imul(h ^ (h >>> 15), 0x85ebca6b);
  h = Math.imul(h ^ (h >>> 13), 0xc2b2ae35);
  return ((h ^ (h >>> 16)) >>> 0) / 4294967296;
}

function ease(share: number): number {
  return share * share * share * (share * (share * 6 - 15) + 10);
}

/** Value noise from 0 to 1, with cells of size 1. */
export function noiseAt(x: number, z: number, salt: number): number {
  const column = Math.floor(x);
  const row = Math.floor(z);
  const u = ease(x - column);
  const v = ease(z - row);
  const south = hashPoint(column, row, salt) * (1 - u) + hashPoint(column + 1, row, salt) * u;
  const north = hashPoint(column, row + 1, salt) * (1 - u) + hashPoint(column + 1, row + 1, salt) * u;
  return south * (1 - v) + north * v;
}

/**
 * Fills a square grid with noise, column by column. The grid begins at (x0, z0), in steps; the noise has a new value
 * every `cell` steps. Much faster than `noiseAt` for each point.
 */
export function fillNoise(
  grid: Float32Array,
  side: number,
  x0: number,
  z0: number,
  cell: number,
  salt: number,
): void {
  const firstRow = Math.floor(z0 / cell);
  const rows = Math.floor((z0 + side - 1) / cell) - firstRow + 2;
  const line = new Float32Array(rows);
  const shares = new Float32Array(side);
  const cells = new Uint16Array(side);
  for (let z = 0; z < side; z++) {
    const at = (z0 + z) / cell;
    cells[z] = Math.floor(at) - firstRow;
    shares[z] = ease(at - Math.floor(at));
  }
  for (let x = 0; x < side; x++) {
    const at = (x0 + x) / cell;
    const column = Math.floor(at);
    const share = ease(at - column);
    for (let row = 0; row < rows; row++) {
      const west = hashPoint(column, firstRow + row, salt);
      line[row] = west + (hashPoint(column + 1, firstRow + row, salt) - west) * share;
    }
    for (let z = 0; z < side; z++) {
      const south = line[cells[z]!]!;
      grid[x * side + z] = south + (line[cells[z]! + 1]! - south) * shares[z]!;
    }
  }
}
