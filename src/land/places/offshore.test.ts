/*
 * Checks what `chartIslands` attaches to a map against the islands themselves. The first test goes
 * from cell to island, port and id, and back to the map pixel; the second compares climates with
 * the ground's heights around one island.
 */
import { expect, test } from 'vitest';
import type { MapsFile } from '../../assets/classic/mapsFile';
import { CLIMATE } from '../../core/codes/places';
import type { HeightSource } from '../ground/heightSource';
import { naturalHeights, RING_SIDE } from '../ground/heights';
import { blendOuterGround } from '../ground/outerGround';
import { DEEP_WATERS, islandForCell } from '../water/islands';
import { chartIslands } from './offshore';

test('the port of each island is found by the id that saves have of it', () => {
  // An empty object is enough, as `chartIslands` only assigns `offshore`.
  const maps = {} as MapsFile;
  chartIslands(maps);
  const cells = Array.from({ length: DEEP_WATERS.columns * DEEP_WATERS.rows }, (_, cell) => cell);
  // Cells without an island or without a port give an empty list, which `flatMap` drops.
  const ports = cells.flatMap((cell) => {
    const island = islandForCell(cell % DEEP_WATERS.columns, Math.floor(cell / DEEP_WATERS.columns), '');
    return (island && maps.offshore.placeAt(island.px, island.py)) ?? [];
  });
  // Without this, two empty lists would pass as equal below.
  expect(ports.length).toBeGreaterThan(10);
  expect(ports.map(({ mapTableData }) => maps.offshore.pixelOf(mapTableData.mapId))).toEqual(
    ports.map(({ mapPixel }) => mapPixel),
  );
});

test('all land of an island has its climate, and the water around it that of the sea', () => {
  const maps = {} as MapsFile;
  chartIslands(maps);
  const flat: HeightSource = { getHeightMapValue: () => 0, getLargeMapData: () => [] };
  const ground = blendOuterGround(flat);
  const heights = new Float32Array(RING_SIDE * RING_SIDE);
  const { px, py, climate } = islandForCell(14, 7, '')!;
  for (let x = px - 4; x <= px + 4; x++) {
    for (let y = py - 4; y <= py + 4; y++) {
      naturalHeights(ground, x, y, heights, []);
      const isLand = heights.some((height) => height > 2);
      // The coordinates are compared too, so that a failure names its map pixel.
      expect([x, y, maps.offshore.climateAt(x, y)]).toEqual([x, y, isLand ? climate : CLIMATE.Sea]);
    }
  }
});
