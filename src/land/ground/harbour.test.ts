/*
 * Dredges a small port whose basin opens on its southern edge, then checks which height samples
 * sink and which stay at quay level.
 */
import { expect, test } from 'vitest';
import { GROUND } from '../../core/codes/ground';
import { HEIGHT_COUNT, heightIndex, TILE_COUNT, tileIndex } from '../../core/groundGrid';
import { UNLAID } from './ground';
import { dredge, QUAY_METRES } from './harbour';

test('ships can reach a basin from the open sea, and the quay beside it stays above water', () => {
  const rect = { xMin: 48, xMax: 80, yMin: 48, yMax: 80 };
  const tiles = new Uint8Array(TILE_COUNT).fill(UNLAID);
  for (let column = 48; column < 80; column++) {
    for (let row = 48; row < 80; row++) {
      const basin = row < 54 && column >= 52 && column < 68;
      tiles[tileIndex(column, row)] = basin ? GROUND.Water : GROUND.Cobbles;
    }
  }
  // Below the bed's -5, so dredged points take -9, the lower of the two.
  const natural = new Float32Array(HEIGHT_COUNT).fill(-9);
  const heights = new Float32Array(HEIGHT_COUNT).fill(QUAY_METRES);
  dredge(heights, natural, rect, tiles);
  const at = (column: number, row: number) => heights[heightIndex(column, row)];
  expect([at(60, 0), at(60, 30), at(60, 52)]).toEqual([-9, -9, -9]);
  // One cobbled tile among the four around a point keeps it dry: row 54 for the first, column 51
  // for the second.
  expect([at(60, 54), at(52, 50), at(40, 50), at(74, 20)]).toEqual(Array(4).fill(Math.fround(QUAY_METRES)));
});
