/*
 * A small world file is built in memory and loaded into `WoodsWldReader`, whose answers are then
 * compared with heights that follow from simple formulas. Other cases save an edit and load it
 * again, or spoil the size, the header or the end of the file.
 */
import { expect, it } from 'vitest';
import { WoodsWldReader } from './woodsFile';

const PIXELS = 500000;
const HEIGHTS_AT = 144 + PIXELS * 4;
const RECORD_AT = HEIGHTS_AT + PIXELS;

/** All pixels share one record, whose 25 fine heights count up from 0; the height of a pixel is x + y. */
function smallFile(words: readonly number[] = [4, 1000, 500, 0, 0, 0, 0, HEIGHTS_AT]): Uint8Array {
  // 22 bytes come before the fine heights of a record, and 25 fine heights end the file.
  const bytes = new Uint8Array(RECORD_AT + 22 + 25);
  const view = new DataView(bytes.buffer);
  for (const [index, word] of words.entries()) view.setUint32(index * 4, word, true);
  for (let pixel = 0; pixel < PIXELS; pixel++) {
    view.setUint32(144 + pixel * 4, RECORD_AT, true);
    // A byte keeps the sum modulo 256, so pixel (999, 0) holds 231.
    bytes[HEIGHTS_AT + pixel] = (pixel % 1000) + Math.floor(pixel / 1000);
  }
  for (let i = 0; i < 25; i++) bytes[RECORD_AT + 22 + i] = i;
  return bytes;
}

it('pixels outside the map have the height of the nearest edge', () => {
  const woods = new WoodsWldReader();
  expect(woods.load(smallFile())).toBe(true);
  expect(woods.getHeightMapValue(-5, 700)).toBe(woods.getHeightMapValue(0, 499));
  expect(woods.getHeightMapValue(1000, 0)).toBe(999 % 256);
  // Columns 1 and 2 of row 2 give 3 and 4, those of row 3 give 4 and 5.
  expect([...woods.getHeightMapValuesRange1Dim(1, 2, 2)]).toEqual([3, 4, 4, 5]);
});

it('returns fine heights northwards, without the border of each pixel', () => {
  const woods = new WoodsWldReader();
  woods.load(smallFile());
  // Column 1 of five rows of five: 1, then 5 more for each row.
  expect(woods.getLargeMapData(3, 3)[1]).toEqual([1, 6, 11, 16, 21]);
  // Of the rows 0 to 4 only 3, 2 and 1 are taken, in this order, and of each its columns 1 to 3:
  // row 3 gives 16, 17, 18.
  expect([...woods.getLargeHeightMapValuesRange(0, 5, 1)]).toEqual([16, 17, 18, 11, 12, 13, 6, 7, 8]);
});

it('writes edited heights back into the file', () => {
  const woods = new WoodsWldReader();
  expect(woods.syncHeightMapBytes()).toBe(false);
  woods.load(smallFile());
  // The buffer is a copy, so without the sync below the reloaded file would still have 7 here.
  woods.heightMapBuffer[7] = 200;
  expect(woods.syncHeightMapBytes()).toBe(true);
  const again = new WoodsWldReader();
  again.load(woods.fileBytes);
  expect(again.getHeightMapValue(7, 0)).toBe(200);
});

it.each([
  ['too short for its table', smallFile().slice(0, 5000)],
  ['of another size of world', smallFile([4, 1000, 501, 0, 0, 0, 0, HEIGHTS_AT])],
  ['whose heights lie outside', smallFile([4, 1000, 500, 0, 0, 0, 0, RECORD_AT])],
])('refuses a file %s', (_, bytes) => {
  const woods = new WoodsWldReader();
  expect(woods.load(bytes)).toBe(false);
  expect(woods.loaded).toBe(false);
});

it('fine heights that were cut off are 0, and the file is not whole', () => {
  const woods = new WoodsWldReader();
  woods.load(smallFile());
  expect(woods.isWhole).toBe(true);
  // Of the 25 fine heights only 0 to 4 remain, which is the first row; column 2 therefore has its
  // 2 and then zeros.
  woods.load(smallFile().slice(0, -20));
  expect(woods.isWhole).toBe(false);
  expect(woods.getLargeMapData(0, 0)[2]).toEqual([2, 0, 0, 0, 0]);
});
