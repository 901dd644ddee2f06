/*
 * Checks where `arrivalOn` puts travellers on a made-up coast, using a streamer reduced to the two
 * methods that it calls. The map pixel's corner lies at the origin, so scene positions equal
 * metres from the corner.
 */
import { expect, test } from 'vitest';
import { HEIGHT_COUNT, heightIndex } from '../core/groundGrid';
import { HEIGHTS_PER_PIXEL, MAP_PIXEL_METRES, TILE_METRES } from '../core/units';
import { arrivalOn } from './landings';

const MIDDLE = MAP_PIXEL_METRES / 2;
/** Land up to a row, and the sea north of it. */
const coast = (lastRow: number): Float32Array => {
  // Rows that the loop leaves out stay at -6, too low to count as dry. With a `lastRow` of -1 the
  // loop sets nothing, and all is sea.
  const heights = new Float32Array(HEIGHT_COUNT).fill(-6);
  for (let column = 0; column < HEIGHTS_PER_PIXEL; column++)
    for (let row = 0; row <= lastRow; row++) heights[heightIndex(column, row)] = 5;
  return heights;
};

test.each([
  ['sea, with land in the south', 20, 20 * TILE_METRES],
  ['land', 100, MIDDLE],
  ['sea, without any land', -1, MIDDLE],
])('travellers to a coast whose middle is %s arrive on the nearest dry ground', (_, lastRow, north) => {
  const streamer = {
    at: () => ({ ground: { heights: coast(lastRow) } }) as never,
    pixelTranslation: () => [0, 0, 0] as [number, number, number],
  };
  expect(arrivalOn(streamer, { x: 0, y: 0 }, [MIDDLE, 0, MIDDLE])).toEqual([MIDDLE, 0, north]);
});

test('travellers to a camp at the sea arrive on the nearest dry ground', () => {
  const wild = { arrival: [MIDDLE, 0, 60 * TILE_METRES] };
  const streamer = {
    at: () => ({ wild, ground: { heights: coast(50) } }) as never,
    pixelTranslation: () => [0, 0, 0] as [number, number, number],
  };
  // The camp at row 60 lies in the sea, so the search starts from there and ends at row 50, the
  // last row of land.
  expect(arrivalOn(streamer, { x: 0, y: 0 }, [MIDDLE, 0, MIDDLE])).toEqual([MIDDLE, 0, 50 * TILE_METRES]);
});
