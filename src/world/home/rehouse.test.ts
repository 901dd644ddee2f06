/*
 * Tests that moveHouse replaces one house's address in every form that a save holds it, and leaves
 * other addresses alone.
 */
import { expect, test } from 'vitest';
import { pixelOf } from '../../core/units';
import { moveHouse } from './rehouse';

test('everything in a house moves with its owner, and nothing of the neighbours does', () => {
  const from = { mapId: 188_433, buildingKey: 33 };
  const positionIn = (buildingKey: number) => ({
    pixel: { ...pixelOf(from.mapId) },
    inside: { buildingKey },
  });
  // Building 331 begins with the digits 33, so a mere prefix comparison would move the neighbour's
  // chest too. The null home and the plain strings must pass through unchanged.
  const sections = {
    holdings: {
      homes: [{ region: 0, ...from, price: 900 }],
      chests: { 'in:188433:33/0': ['Oats'], 'in:188433:331/0': ['not his'] },
    },
    furnishing: { houses: { 'in:188433:33': { pieces: [1] }, 'yard:188433:33': { pieces: [2] } } },
    foes: { 'in:188433:33': { piles: [] } },
    family: { members: [{ home: { town: 188_433, door: 33 } }, { home: null }] },
    markedHouse: { town: 188_433, key: 33 },
    place: positionIn(33),
    recall: { place: positionIn(33), name: 'home' },
    other: positionIn(331),
  };
  // Chest keys keep what follows the address, here "/0". In saved positions only the building key
  // changes from 33 to 5, while the pixel stays.
  expect(moveHouse(sections, from, { mapId: 7, buildingKey: 5 })).toEqual({
    holdings: {
      homes: [{ region: 0, mapId: 7, buildingKey: 5, price: 900 }],
      chests: { 'in:7:5/0': ['Oats'], 'in:188433:331/0': ['not his'] },
    },
    furnishing: { houses: { 'in:7:5': { pieces: [1] }, 'yard:7:5': { pieces: [2] } } },
    foes: { 'in:7:5': { piles: [] } },
    family: { members: [{ home: { town: 7, door: 5 } }, { home: null }] },
    markedHouse: { town: 7, key: 5 },
    place: positionIn(5),
    recall: { place: positionIn(5), name: 'home' },
    other: positionIn(331),
  });
});
