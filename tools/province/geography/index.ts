/** The land of the sample province: its heights, climates, regions, roads and places. */

import { type MapPlanes, NO_REGION } from '../../../src/assets/classic/mapsFile';
import { coordinatesOf } from '../../../src/assets/classic/mapTable';
import type { LocationRecord, MapTableData, RegionRecord } from '../../../src/assets/records';
import { CLIMATE, DUNGEON, LOCATION } from '../../../src/core/codes/places';
import { WORLD_HEIGHT, WORLD_WIDTH } from '../../../src/core/units';
import { LEVEL_NOISE_BYTE, SHORE_BYTE } from '../../../src/land/ground/elevation';
import type { PlacePlan, PlaceRequest } from '../parts';
import { fractal } from './noise';

export interface Geography {
  readonly heights: Uint8Array;
  readonly fineHeights: Uint8Array;
  readonly planes: MapPlanes;
  readonly regions: readonly RegionRecord[];
  readonly places: readonly LocationRecord[];
}

export function makeGeography(planPlace: (request: PlaceRequest) => PlacePlan): Geography {
  const pixels = WORLD_WIDTH * WORLD_HEIGHT;
  const heights = new Uint8Array(pixels);
  const fineHeights = new Uint8Array(pixels * 25).fill(LEVEL_NOISE_BYTE);
  const planes: MapPlanes = {
    climates: new Uint8Array(pixels).fill(CLIMATE.Sea),
    regions: new Uint8Array(pixels).fill(NO_REGION),
    roads: new Uint8Array(pixels),
    tracks: new Uint8Array(pixels),
  };
  for (let y = 0; y < WORLD_HEIGHT; y++) {
    for (let x = 0; x < WORLD_WIDTH; x++) {
      const middle = 1 - Math.hypot((x - 500) / 420, (y - 250) / 220);
      const land = middle + fractal(x / 60, y / 60, 1, 5) * 0.5;
      if (land < 0) continue;
      const pixel = y * WORLD_WIDTH + x;
      const rise = Math.min(1, land * 2);
      heights[pixel] = SHORE_BYTE + 1 + Math.round(rise * (20 + 40 * (fractal(x / 25, y / 25, 2, 4) + 1)));
      planes.climates[pixel] = CLIMATE.Woodlands;
      planes.regions[pixel] = 0;
    }
  }

  const rows = [
    {
      name: 'Plainford',
      x: 500,
      y: 250,
      locationType: LOCATION.City,
      dungeonType: null,
      size: 2,
      startingDungeon: false,
    },
    {
      name: 'The Plain Vault',
      x: 501,
      y: 250,
      locationType: LOCATION.Ruin,
      dungeonType: DUNGEON.Crypt,
      size: 1,
      startingDungeon: true,
    },
  ] as const;
  const mapTable: MapTableData[] = rows.map((row, index) => ({
    mapId: index + 1,
    ...coordinatesOf(row),
    locationType: row.locationType,
    dungeonType: row.dungeonType,
    discovered: true,
  }));
  const places = rows.map(
    (row, locationIndex): LocationRecord => ({
      regionIndex: 0,
      locationIndex,
      name: row.name,
      mapPixel: { x: row.x, y: row.y },
      mapTableData: mapTable[locationIndex]!,
      ...planPlace({
        ...row,
        climate: CLIMATE.Woodlands,
        port: false,
        walled: false,
        capital: false,
        seed: locationIndex,
      }),
    }),
  );
  const region: RegionRecord = {
    index: 0,
    name: 'Plainland',
    factionId: 201,
    mapNames: rows.map(({ name }) => name),
    mapTable,
  };
  return { heights, fineHeights, planes, regions: [region], places };
}
