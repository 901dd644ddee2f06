/*
 * Checks on a hand-made region that bankFor and housesAround agree: a house whose sale falls to a
 * bank must also turn up in the list of that bank's city. The map id of a place doubles as its x
 * pixel, so distances can be read off the ids.
 */
import { expect, it } from 'vitest';
import type { LocationRecord } from '../../assets/records';
import { BUILDING, LOCATION } from '../../core/codes/places';
import type { WorldData } from '../../scenes/worldData';
import { bankFor, housesAround } from './housesForSale';

/** A region with two cities on the x axis, and a village near each. Villages have a house for sale, cities a bank. */
const PLACES = [
  { mapId: 10, locationType: LOCATION.City, building: BUILDING.Bank },
  { mapId: 12, locationType: LOCATION.Village, building: BUILDING.HouseForSale },
  { mapId: 17, locationType: LOCATION.Hamlet, building: BUILDING.HouseForSale },
  { mapId: 20, locationType: LOCATION.City, building: BUILDING.Bank },
];
const locations = PLACES.map(({ building, ...mapTableData }) => ({
  regionIndex: 0,
  mapPixel: { x: mapTableData.mapId, y: 0 },
  mapTableData,
  exterior: { exteriorData: { width: 1, blockNames: [`${building}`] } },
})) as unknown as readonly LocationRecord[];
const land = {
  maps: {
    getRegion: () => ({ mapTable: PLACES }),
    // The second argument is an index into the map table, so locations must keep the order of
    // PLACES.
    getLocation: (_: number, place: number) => locations[place]!,
    pixelOf: (x: number) => ({ x, y: 0 }),
    placeOn: (x: number) => locations.find(({ mapPixel }) => mapPixel.x === x) ?? null,
  },
  // The block name holds the building type as text; turned back into a number, it gives the place
  // one building of that type.
  blocksOf: () => (buildingType: string) => ({
    buildings: [{ data: { buildingType: Number(buildingType) } }],
  }),
} as unknown as WorldData;

it('the bank of the nearest city sells the houses of places without a bank', () => {
  const [west, village, hamlet, east] = locations as [LocationRecord, ...LocationRecord[]];
  // The village at 12 is 2 from the west city and 8 from the east; the hamlet at 17 is 7 and 3
  // away. The cities find their own bank first.
  expect(locations.map((place) => bankFor(land, place)?.location)).toEqual([west, west, east, east]);
  expect([west, east!].map((city) => housesAround(land, city).map(({ location }) => location))).toEqual([
    [village],
    [hamlet],
  ]);
});
