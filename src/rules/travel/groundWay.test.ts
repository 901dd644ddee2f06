/*
 * Draws small tile maps as strings, walks them with groundWay from column 0 to column 8 of row 2,
 * and compares the corners returned. The start is missing from the expected corners because
 * groundWay drops it when others follow.
 */
import { expect, test } from 'vitest';
import { TILE_METRES } from '../../core/units';
import type { Point } from './aroundPlace';
import { groundWay } from './groundWay';

const at = (column: number, row: number): Point => [(column + 0.5) * TILE_METRES, (row + 0.5) * TILE_METRES];

/** West to east over a map of tiles: `#` is a cliff, `~` is hard to walk on. Returns the corners as columns and rows. */
function across(...rows: string[]): string | undefined {
  // Tiles outside the drawing count as cliffs, so no way can slip around its edge.
  const effort = (column: number, row: number) =>
    ({ '#': Infinity, '~': 9, '.': 1 })[rows[row]?.[column] ?? '#'] ?? Infinity;
  const way = groundWay(at(0, 2), at(8, 2), effort);
  return way?.map(([x, z]) => `${Math.floor(x / TILE_METRES)},${Math.floor(z / TILE_METRES)}`).join(' ');
}

// In the filled valley each marsh tile is a corner of its own, since effort 9 is too high for a
// straight line.
test.each([
  ['straight over open land', ['.........', '.........', '.........'], '8,2'],
  [
    'through the gap of a cliff',
    ['....#....', '....#....', '....#....', '....#....', '.........'],
    '4,4 8,2',
  ],
  ['around a marsh', ['.........', '...~~~...', '...~~~...', '...~~~...'], '3,0 6,0 8,2'],
  [
    'through a marsh that fills the valley',
    ['...~~~...', '...~~~...', '...~~~...'],
    '2,2 3,2 4,2 5,2 6,2 8,2',
  ],
  ['not at all past a closed cliff', ['....#....', '....#....', '....#....'], undefined],
])('a way leads %s', (_, rows, corners) => {
  expect(across(...rows)).toBe(corners);
});
