/*
 * Generates the whole province, then builds the ground of the map pixels that have roads and some
 * low land nearby, and measures its height under the points of those roads. The generated heights
 * go through the writer and reader of the height file first, so the ground is built from file
 * data. Points near a bridge are exempt. Wet pixels are collected, so a failure lists them all.
 */
import { expect, it } from 'vitest';
import { WoodsWldReader } from '../../../src/assets/classic/woodsFile';
import { CLIMATE } from '../../../src/core/codes/places';
import { groundHeightAt, TILE_COUNT } from '../../../src/core/groundGrid';
import { TILE_METRES, TILES_PER_BLOCK, TILES_PER_PIXEL, WORLD_WIDTH } from '../../../src/core/units';
import { buildGround, UNLAID } from '../../../src/land/ground/ground';
import { blendOuterGround } from '../../../src/land/ground/outerGround';
import { planRoads } from '../../../src/land/roads/layRoads';
import { roadMasksAt } from '../../../src/land/roads/roadMasks';
import { SeaBed } from '../../../src/land/water/seaBed';
import { writeWoodsFile } from '../folder/woods';
import { architecture } from '../makers';
import { makeGeography } from '.';

/** Land above this value in the height file is never near water. */
const HIGH = 12;

it('roads and tracks between towns never lead through water', () => {
  const { planes, places, heights, fineHeights } = makeGeography(architecture.planPlace);
  const woods = new WoodsWldReader();
  woods.load(writeWoodsFile(heights, fineHeights));
  const land = blendOuterGround(woods);
  const seaBed = new SeaBed(woods);
  const placeOn = new Map(places.map(({ mapTableData, exterior }) => [mapTableData.mapId, exterior]));
  const wet: string[] = [];
  let bridges = 0;
  for (let pixel = 0; pixel < heights.length; pixel++) {
    const [px, py] = [pixel % WORLD_WIDTH, Math.floor(pixel / WORLD_WIDTH)];
    const roads = roadMasksAt(planes, px, py);
    // One high sample is not enough to skip a pixel: even the lowest must exceed `HIGH`. Testing
    // this first spares the costly `buildGround`.
    if (!roads || Math.min(...land.getHeightMapValuesRange1Dim(px - 2, py - 2, 4)) > HIGH) continue;
    const exterior = placeOn.get(pixel)?.exteriorData;
    const place = exterior ? placeOf(exterior) : null;
    const climates = new Array<number>(9).fill(CLIMATE.Woodlands);
    const ground = buildGround(land, seaBed, { px, py, climates, place, roads });
    const spans = ground.wayside.filter(({ kind }) => kind.endsWith('Bridge'));
    if (spans.length > 0) bridges++;
    const isBridged = (x: number, z: number) =>
      spans.some(({ position }) => Math.hypot(position[0] - x, position[2] - z) < TILE_METRES);
    // Stays infinite if bridges cover every point, and such a pixel then passes.
    let lowest = Infinity;
    for (const { points } of planRoads(roads, place, px, py)) {
      // `points` is a flat list of x and z pairs in tiles, hence the step of two.
      for (let at = 0; at < points.length; at += 2) {
        const [x, z] = [points[at]! * TILE_METRES, points[at + 1]! * TILE_METRES];
        if (!isBridged(x, z)) lowest = Math.min(lowest, groundHeightAt(ground.heights, x, z));
      }
    }
    if (lowest < 0.8) wet.push(`${px},${py}: ${lowest.toFixed(1)} m`);
  }
  expect(wet).toEqual([]);
  // Counts pixels with a bridge, not bridges. With none, the exemption above would go untested.
  expect(bridges).toBeGreaterThan(10);
  // Builds thousands of map pixels.
}, 400_000);

/**
 * Centres the place in its map pixel; rounding down leaves an odd spare tile on the high side. No
 * tile is laid or built on, so the place contributes just its rectangle and port flag.
 */
function placeOf({ width, height, port }: { width: number; height: number; port: boolean }) {
  const xMin = Math.floor((TILES_PER_PIXEL - width * TILES_PER_BLOCK) / 2);
  const yMin = Math.floor((TILES_PER_PIXEL - height * TILES_PER_BLOCK) / 2);
  const rect = { xMin, yMin, xMax: xMin + width * TILES_PER_BLOCK, yMax: yMin + height * TILES_PER_BLOCK };
  const [tiles, built] = [new Uint8Array(TILE_COUNT).fill(UNLAID), new Uint8Array(TILE_COUNT)];
  return { rect, tiles, built, port };
}
