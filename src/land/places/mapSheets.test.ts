/*
 * Paints a rectangle of land for region 3 and checks that its sheets cover each pixel of it, have
 * distinct names and stay within the world.
 */
import { expect, it } from 'vitest';
import { WORLD_HEIGHT, WORLD_WIDTH } from '../../core/units';
import { isOnSheet, regionSheets } from './mapSheets';

// The last case needs ceil(245 / 180) = 2 columns and ceil(203 / 150) = 2 rows, so 4 sheets.
it.each([
  ['small, at the corner of the world', [0, 0, 20, 20], 1],
  ['wide', [400, 100, 260, 90], 2],
  ['wide and high, at the edge', [WORLD_WIDTH - 245, WORLD_HEIGHT - 203, 245, 203], 4],
])('a region has pictures of all its land: %s', (_, [left = 0, top = 0, width = 0, height = 0], count) => {
  // 255 is neither 3 nor 4, so region 4 stays without land.
  const regions = new Uint8Array(WORLD_WIDTH * WORLD_HEIGHT).fill(255);
  const land: [number, number][] = [];
  for (let y = top; y < top + height; y++) {
    for (let x = left; x < left + width; x++) {
      regions[y * WORLD_WIDTH + x] = 3;
      land.push([x, y]);
    }
  }
  const sheets = regionSheets(regions, 3);
  expect(new Set(sheets.map(({ name }) => name)).size).toBe(count);
  expect(land.filter(([x, y]) => !sheets.some((sheet) => isOnSheet(sheet, x, y)))).toEqual([]);
  for (const sheet of sheets) {
    expect(sheet.left + sheet.width).toBeLessThanOrEqual(WORLD_WIDTH);
    expect(sheet.top + sheet.height).toBeLessThanOrEqual(WORLD_HEIGHT);
  }
  expect(regionSheets(regions, 4)).toEqual([]);
});
