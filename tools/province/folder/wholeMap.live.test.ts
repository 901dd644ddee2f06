/*
 * Builds the geography of the whole province, writes it as map and height files and reads both
 * back. Regions, planes and places must return unchanged, and the blocks that places name must be
 * among those the architecture builds. Detailed heights are compared at three sample pixels only.
 */
import { expect, it } from 'vitest';
import { MapsFile } from '../../../src/assets/classic/mapsFile';
import { WoodsWldReader } from '../../../src/assets/classic/woodsFile';
import { makeGeography } from '../geography';
import { architecture } from '../makers';
import { writeWoodsFile } from './woods';

it('the whole map is read as it was written, and every place finds its blocks', () => {
  const land = makeGeography(architecture.planPlace);
  const maps = new MapsFile(MapsFile.write(land.planes, land.regions, land.places));
  expect(maps.regions).toEqual(land.regions);
  for (const plane of ['climates', 'regions', 'roads', 'tracks'] as const) {
    // Comparing the bytes directly is quick for planes of this size; 0 means equal.
    expect(Buffer.compare(maps.planes[plane], land.planes[plane])).toBe(0);
  }
  const towns = new Set(architecture.buildTownBlocks().map(({ name }) => name));
  const dungeons = new Set(architecture.buildDungeonBlocks().map(({ name }) => name));
  for (const place of land.places) {
    expect(maps.getLocation(place.regionIndex, place.locationIndex)).toEqual(place);
    const { blockNames } = place.exterior.exteriorData;
    expect(blockNames.filter((name) => !towns.has(name))).toEqual([]);
    expect(place.dungeon?.blocks.filter(({ name }) => !dungeons.has(name)) ?? []).toEqual([]);
    // Looks the place up by its map pixel as well, so two places on one pixel would fail.
    expect(maps.locationAt(place.mapPixel.x, place.mapPixel.y)?.location).toBe(place.locationIndex);
  }

  const woods = new WoodsWldReader();
  expect(woods.load(writeWoodsFile(land.heights, land.fineHeights))).toBe(true);
  expect(Buffer.compare(woods.heightMapBuffer, land.heights)).toBe(0);
  // Pixel 143360 is column 360 of row 143.
  for (const pixel of [0, 143360, 499999]) {
    const columns = woods.getLargeMapData(pixel % 1000, Math.floor(pixel / 1000));
    // The reader answers column by column, the source holds rows, so the values are turned round
    // before comparing.
    const rows = [0, 1, 2, 3, 4].flatMap((row) => columns.map((column) => column[row]));
    expect(rows).toEqual([...land.fineHeights.subarray(pixel * 25, pixel * 25 + 25)]);
  }
});
