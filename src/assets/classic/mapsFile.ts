/** Reads and writes the world map: climates, regions and roads by map pixel, and the places of all regions. */

import { CLIMATE, type Climate, DUNGEON, LOCATION } from '../../core/codes/places';
import { isOnMap, type MapPixel, mapIdOf, pixelOf, WORLD_HEIGHT, WORLD_WIDTH } from '../../core/units';
import type { LocationRecord, MapTableData, RegionRecord } from '../records';
import { DataFileError } from './bytes';
import { codeOf, f32, flag, i16, type Layout, list, orNull, record, text, u8, u16, u32 } from './layout';
import { mapPixelOf } from './mapTable';
import { encode, type FileKind, RecordFile, writeRecordFile } from './recordFile';
import { packRuns, unpackRuns } from './runLengths';

export const MAPS_FILE = 'MAPS.QBA';
export const MAPS_KIND: FileKind = { tag: 'maps', kind: 'MAPS', version: 1 };

/** Region number of the open sea. */
export const NO_REGION = 255;

/** One byte for every map pixel, rows southwards: index = y * 1000 + x. */
export interface MapPlanes {
  readonly climates: Uint8Array;
  readonly regions: Uint8Array;
  /** Directions in which roads leave the pixel, as bits of RoadDirectionBits; then the same for tracks. */
  readonly roads: Uint8Array;
  readonly tracks: Uint8Array;
}

const plane: Layout<Uint8Array> = {
  name: `length (u32), then ${WORLD_WIDTH} × ${WORLD_HEIGHT} bytes in runs`,
  minBytes: 4,
  read: (from) => unpackRuns(from.bytes(from.u32()), WORLD_WIDTH * WORLD_HEIGHT),
  write(to, value) {
    const packed = packRuns(value);
    to.u32(packed.length);
    to.bytes(packed);
  },
};
export const planesLayout = record<MapPlanes>('MapPlanes', {
  climates: plane,
  regions: plane,
  roads: plane,
  tracks: plane,
});

export const regionLayout = record<RegionRecord>('Region', {
  index: u8,
  storedName: text,
  factionId: u16,
  mapNames: list(text),
  mapTable: list(
    record<MapTableData>('MapTableData', {
      mapId: u32,
      locationId: u16,
      longitude: u32,
      latitude: u32,
      locationType: codeOf('location type', LOCATION),
      dungeonType: orNull(codeOf('dungeon type', DUNGEON)),
      discovered: flag,
    }),
  ),
});

type Exterior = LocationRecord['exterior']['exteriorData'];
type Dungeon = NonNullable<LocationRecord['dungeon']>;
/** The part of a place's record that only a visit needs; it is read on demand. */
type PlaceDetails = Pick<LocationRecord, 'exterior' | 'dungeon'>;

export const placeLayout = record<PlaceDetails>('Place', {
  exterior: record<LocationRecord['exterior']>('Exterior', {
    exteriorData: record<Exterior>('ExteriorData', {
      width: u8,
      height: u8,
      blockNames: list(text),
      port: flag,
      walled: flag,
    }),
  }),
  dungeon: orNull(
    record<Dungeon>('Dungeon', {
      blocks: list(
        record<Dungeon['blocks'][number]>('DungeonPlace', { name: text, x: i16, z: i16, start: flag }),
      ),
      waterLevel: orNull(f32),
    }),
  ),
});

const PLANES_ID = 0;
const regionId = (region: number) => 1 + region;
const placeId = (region: number, location: number) => (region + 1) * 0x10000 + location;

/** Climate and places outside the map. Set by the game. */
export interface Offshore {
  climateAt(x: number, y: number): Climate;
  placeAt(x: number, y: number): LocationRecord | null;
  /** The map pixel of a place; null if the id is that of one on the map. */
  pixelOf(mapId: number): MapPixel | null;
}

export class MapsFile {
  offshore: Offshore = { climateAt: () => CLIMATE.Sea, placeAt: () => null, pixelOf: () => null };
  readonly planes: MapPlanes;
  readonly regions: readonly RegionRecord[];
  readonly #file: RecordFile;
  /** Region and place by map pixel. */
  readonly #places = new Map<number, { readonly region: number; readonly location: number }>();

  constructor(bytes: Uint8Array, name = MAPS_FILE) {
    this.#file = new RecordFile(MAPS_KIND, name, bytes);
    this.planes = this.#file.read(PLANES_ID, planesLayout) ?? this.#file.fail('has no map');
    const regions: RegionRecord[] = [];
    for (let region = 0; this.#file.has(regionId(region)) && region < NO_REGION; region++) {
      const record = this.#file.read(regionId(region), regionLayout);
      if (!record || record.index !== region || record.mapNames.length !== record.mapTable.length) {
        this.#file.fail(`region ${region} contradicts itself`);
      }
      regions.push(record);
      for (const [location, row] of record.mapTable.entries()) {
        const { x, y } = mapPixelOf(row);
        if (!isOnMap(x, y)) this.#file.fail(`region ${region} has a place outside the map`);
        this.#places.set(mapIdOf({ x, y }), { region, location });
      }
    }
    this.regions = regions;
    const { climates, regions: owners } = this.planes;
    if (!holdsOnly(climates, Object.values(CLIMATE))) this.#file.fail('names an unknown climate');
    if (!holdsOnly(owners, [NO_REGION, ...regions.keys()])) {
      this.#file.fail('gives land to a region that it does not have');
    }
  }

  getRegion(region: number): RegionRecord | null {
    return this.regions[region] ?? null;
  }

  getLocation(region: number, location: number): LocationRecord | null {
    const record = this.regions[region];
    const storedName = record?.mapNames[location];
    const mapTableData = record?.mapTable[location];
    if (storedName === undefined || !mapTableData) return null;
    const id = placeId(region, location);
    const details = this.#file.read(id, placeLayout) ?? this.#file.fail(`has no place ${id}, ${storedName}`);
    const { width, height, blockNames } = details.exterior.exteriorData;
    this.#file.guard(id, () => {
      if (blockNames.length !== width * height)
        throw new DataFileError('has blocks that do not fill its size');
    });
    return {
      regionIndex: region,
      locationIndex: location,
      storedName,
      mapPixel: mapPixelOf(mapTableData),
      mapTableData,
      ...details,
    };
  }

  /** Region and location index of the place on a map pixel, or null. */
  locationAt(x: number, y: number): { readonly region: number; readonly location: number } | null {
    return isOnMap(x, y) ? this.atMapId(mapIdOf({ x, y })) : null;
  }

  atMapId(mapId: number): { readonly region: number; readonly location: number } | null {
    return this.#places.get(mapId) ?? null;
  }

  /**
   * The place with this location id, or the place above the dungeon with this id (a dungeon has its place's id + 1).
   */
  findLocation(locationId: number): { readonly region: number; readonly location: number } | null {
    for (const wanted of [locationId, locationId - 1]) {
      for (const { index, mapTable } of this.regions) {
        const location = mapTable.findIndex((row) => row.locationId === wanted);
        if (location >= 0) return { region: index, location };
      }
    }
    return null;
  }

  /** The place on a map pixel, on or off the map. */
  placeOn(x: number, y: number): LocationRecord | null {
    if (!isOnMap(x, y)) return this.offshore.placeAt(x, y);
    const at = this.locationAt(x, y);
    return at && this.getLocation(at.region, at.location);
  }

  /** The map pixel of a place, on or off the map. */
  pixelOf(mapId: number): MapPixel {
    return this.offshore.pixelOf(mapId) ?? pixelOf(mapId);
  }

  getClimateIndex(x: number, y: number): Climate {
    return isOnMap(x, y)
      ? (this.planes.climates[y * WORLD_WIDTH + x] as Climate)
      : this.offshore.climateAt(x, y);
  }

  /** Null on the open sea. */
  getRegionIndex(x: number, y: number): number | null {
    const region = isOnMap(x, y) ? this.planes.regions[y * WORLD_WIDTH + x] : NO_REGION;
    return region === undefined || region === NO_REGION ? null : region;
  }

  static write(
    planes: MapPlanes,
    regions: readonly RegionRecord[],
    places: readonly LocationRecord[],
  ): Uint8Array<ArrayBuffer> {
    const records = new Map([[PLANES_ID, encode(planesLayout, planes)]]);
    for (const region of regions) records.set(regionId(region.index), encode(regionLayout, region));
    for (const place of places) {
      records.set(placeId(place.regionIndex, place.locationIndex), encode(placeLayout, place));
    }
    return writeRecordFile(MAPS_KIND, records);
  }
}

function holdsOnly(bytes: Uint8Array, allowed: Iterable<number>): boolean {
  const known = new Uint8Array(256);
  for (const value of allowed) known[value] = 1;
  return bytes.every((value) => known[value] === 1);
}
