/** Places and climates outside the map: the islands, and the ports on some of them. */

import type { MapsFile, Offshore } from '../../assets/classic/mapsFile';
import { coordinatesOf } from '../../assets/classic/mapTable';
import type { LocationRecord } from '../../assets/records';
import { CLIMATE, LOCATION } from '../../core/codes/places';
import { islandNear, islandOn } from '../ground/outerGround';
import { DEEP_WATERS, type IslandRecord, islandForCell } from '../water/islands';
import { ISLANDS } from './placeNames';

/** The harbour is in the south, at the open side of the island, with the houses north of it. */
const BLOCKS = ['HARBO000.RMB', 'MARKET01.RMB'] as const;
/** Places on the map have smaller ids. */
const FIRST_ID = 1_000_000;

export const islandPortId = ({ cx, cy }: IslandRecord): number => FIRST_ID + cy * DEEP_WATERS.columns + cx;

const isPortAt = (island: IslandRecord | null, x: number, y: number): island is IslandRecord =>
  island?.kind === 'port' && island.px === x && island.py === y;

function portOn(island: IslandRecord): LocationRecord {
  const { px, py, name } = island;
  const mapId = islandPortId(island);
  return {
    regionIndex: ISLANDS,
    locationIndex: -1,
    storedName: name,
    mapPixel: { x: px, y: py },
    mapTableData: {
      mapId,
      locationId: mapId,
      ...coordinatesOf({ x: px, y: py }),
      locationType: LOCATION.Village,
      dungeonType: null,
      discovered: false,
    },
    exterior: {
      exteriorData: { width: 1, height: BLOCKS.length, blockNames: BLOCKS, port: true, walled: false },
    },
    dungeon: null,
  };
}

/** Adds the islands to a map. */
export function chartIslands(maps: MapsFile): void {
  const places = new Map<string, LocationRecord>();
  const offshore: Offshore = {
    climateAt: (x, y) => islandOn(x, y)?.climate ?? CLIMATE.Sea,
    placeAt(x, y) {
      const island = islandNear(x, y);
      if (!isPortAt(island, x, y)) return null;
      const place = places.get(island.key) ?? portOn(island);
      places.set(island.key, place);
      return place;
    },
    pixelOf(mapId) {
      const cell = mapId - FIRST_ID;
      const { columns } = DEEP_WATERS;
      const island = cell < 0 ? null : islandForCell(cell % columns, Math.floor(cell / columns), '');
      return island && { x: island.px, y: island.py };
    },
  };
  maps.offshore = offshore;
}
