/*
 * Checks a town map of two hand-made blocks, one with a house on a water tile and one without map
 * data, then the inputs that give null.
 */
import { expect, test } from 'vitest';
import { GROUND } from '../../core/codes/ground';
import { AUTOMAP, exteriorAutomapFromBlocks } from './automap';

const HOUSE = 7;

test('a town map has houses, the water beside them, and nothing where a block has no map', () => {
  const autoMapData = new Uint8Array(64 * 64);
  autoMapData[0] = HOUSE;
  const groundData = new Uint8Array(16 * 16).fill(GROUND.Grass);
  // The 0x40 flag turns the tile and has to be masked off before the comparison with water.
  groundData[0] = GROUND.Water | 0x40;
  const blocks = [
    { block: { fldHeader: { autoMapData, groundData } }, column: 1, row: 0 },
    { block: { fldHeader: {} }, column: 0, row: 0 },
  ];
  const plan = exteriorAutomapFromBlocks({ width: 2, height: 1, blocks })!;
  // Block column 1 begins at cell 64: 62 and 63 belong to the empty block, 64 to 67 to the water
  // tile.
  expect([plan.width, plan.height]).toEqual([128, 64]);
  // The tile's other cells are water; the next tile is not.
  expect([...plan.cells.subarray(62, 70)]).toEqual([0, 0, HOUSE, ...Array(3).fill(AUTOMAP.water), 0, 0]);
  const dry = exteriorAutomapFromBlocks({ width: 2, height: 1, blocks }, { enhancedWater: false });
  expect(dry?.cells.includes(AUTOMAP.water)).toBe(false);
  expect(exteriorAutomapFromBlocks({ width: 2, height: 1, blocks: [] })).toBeNull();
  expect(exteriorAutomapFromBlocks({ width: 0, height: 1, blocks })).toBeNull();
});
