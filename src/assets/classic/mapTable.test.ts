import { expect, it } from 'vitest';
import { appendMapTableLocations, coordinatesOf, type MapTable, mapPixelOf } from './mapTable';

const table = (...places: readonly (readonly [name: string, mapId: number])[]): MapTable => ({
  locationCount: places.length,
  mapNames: places.map(([name]) => name),
  mapTable: places.map(([, mapId]) => ({
    mapId,
    locationId: mapId,
    longitude: 0,
    latitude: 0,
    locationType: 0,
    dungeonType: null,
    discovered: false,
  })),
  mapIdLookup: new Map(places.map(([, mapId], index) => [mapId, index])),
  mapNameLookup: new Map(places.map(([name], index) => [name, index])),
});

it('extends a table by the places beyond its own, and an earlier place keeps a shared id or name', () => {
  const target = table(['Ford', 1], ['Mill', 2]);
  appendMapTableLocations(table(['Other', 8]), target);
  expect(target.mapNames).toEqual(['Ford', 'Mill']);
  appendMapTableLocations(table(['x', 8], ['y', 9], ['Ford', 5], ['Weir', 1]), target);
  expect(target.mapNames).toEqual(['Ford', 'Mill', 'Ford', 'Weir']);
  expect([target.mapIdLookup.get(1), target.mapIdLookup.get(5)]).toEqual([0, 2]);
  expect([target.mapNameLookup.get('Ford'), target.mapNameLookup.get('Weir')]).toEqual([0, 3]);
});

it.each([
  { x: 0, y: 0 },
  { x: 999, y: 499 },
  { x: 12, y: 34 },
])('finds the map pixel $x,$y again from its longitude and latitude', (pixel) => {
  expect(mapPixelOf(coordinatesOf(pixel))).toEqual(pixel);
});
