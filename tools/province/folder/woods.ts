/** Writes the heights of the world as WOODS.WLD. */

import { WORLD_HEIGHT, WORLD_WIDTH } from '../../../src/core/units';

const PIXELS = WORLD_WIDTH * WORLD_HEIGHT;
const OFFSETS_START = 144;
/** Bytes before a record's detailed heights. They are never read, so records overlap there to save space. */
const LARGE_MAP_START = 22;
/** Five rows of five detailed heights. */
export const FINE_BYTES = 25;

/**
 * `fineHeights` has 25 bytes per map pixel. Pixels with the same detailed heights share one record, which saves space
 * for the sea.
 */
export function writeWoodsFile(heights: Uint8Array, fineHeights: Uint8Array): Uint8Array<ArrayBuffer> {
  const heightMapOffset = OFFSETS_START + PIXELS * 4;
  const recordsStart = heightMapOffset + PIXELS;
  const offsets = new Uint32Array(PIXELS);
  const records: Uint8Array[] = [];
  const known = new Map<string, number>();
  for (let pixel = 0; pixel < PIXELS; pixel++) {
    const fine = fineHeights.subarray(pixel * FINE_BYTES, (pixel + 1) * FINE_BYTES);
    const key = String.fromCharCode(...fine);
    let index = known.get(key);
    if (index === undefined) {
      index = records.push(fine) - 1;
      known.set(key, index);
    }
    offsets[pixel] = recordsStart + index * FINE_BYTES;
  }

  const bytes = new Uint8Array(recordsStart + LARGE_MAP_START + records.length * FINE_BYTES);
  const view = new DataView(bytes.buffer);
  const header = [4, WORLD_WIDTH, WORLD_HEIGHT, 0, recordsStart, 0, 0, heightMapOffset];
  for (const [index, word] of header.entries()) view.setUint32(index * 4, word, true);
  for (const [pixel, offset] of offsets.entries()) view.setUint32(OFFSETS_START + pixel * 4, offset, true);
  bytes.set(heights, heightMapOffset);
  for (const [index, fine] of records.entries()) {
    bytes.set(fine, recordsStart + LARGE_MAP_START + index * FINE_BYTES);
  }
  return bytes;
}
