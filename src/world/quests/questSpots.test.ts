/*
 * Checks which quest markers `questSpots` keeps for walkers and for swimmers, depending on the
 * height of the water.
 */
import { expect, test } from 'vitest';
import type { Marker } from '../../assets/records';
import type { Found } from '../../scenes/stagedGroup';
import { questSpots } from './questSpots';

// A surface at -1 separates the markers: 0 is above it and -3 below. At 2 both are under water,
// and people who do not swim still get both.
test.each([
  { who: 'people in a dry place', surface: null, swims: false, expected: [0, -3] },
  { who: 'people beside a pool', surface: -1, swims: false, expected: [0] },
  { who: 'people in a flooded place', surface: 2, swims: false, expected: [0, -3] },
  { who: 'swimmers beside a pool', surface: -1, swims: true, expected: [-3] },
  { who: 'swimmers in a dry place', surface: null, swims: true, expected: [0, -3] },
])('a quest places $who at these heights: $expected', ({ surface, swims, expected }) => {
  const markers = [0, -3].map((y) => ({
    what: { kind: 'quest', value: 0 },
    position: [0, y, 0],
    yaw: 0,
  })) as unknown as Found<Marker>[];
  const spots = questSpots({ markers: () => markers, waterAt: () => surface }, swims);
  // Comparing whole lists also fixes the order, which is that of the markers.
  expect(spots.map(({ position }) => position[1])).toEqual(expected);
});
