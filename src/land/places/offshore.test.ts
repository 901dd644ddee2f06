import { expect, test } from 'vitest';
import type { MapsFile } from '../../assets/classic/mapsFile';
import { DEEP_WATERS, islandForCell } from '../water/islands';
import { chartIslands } from './offshore';

test('the port of each island is found by the id that saves have of it', () => {
  const maps = {} as MapsFile;
  chartIslands(maps);
  const cells = Array.from({ length: DEEP_WATERS.columns * DEEP_WATERS.rows }, (_, cell) => cell);
  const ports = cells.flatMap((cell) => {
    const island = islandForCell(cell % DEEP_WATERS.columns, Math.floor(cell / DEEP_WATERS.columns), '');
    return (island && maps.offshore.placeAt(island.px, island.py)) ?? [];
  });
  expect(ports.length).toBeGreaterThan(10);
  expect(ports.map(({ mapTableData }) => maps.offshore.pixelOf(mapTableData.mapId))).toEqual(
    ports.map(({ mapPixel }) => mapPixel),
  );
});
