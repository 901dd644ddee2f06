/*
 * Runs `populate` on a faked dungeon scene with four foe markers and checks which of the added
 * foes swim. A spy on `waterAt` gives the same water surface everywhere, so only a marker's height
 * decides how deep it lies.
 */
import { expect, test, vi } from 'vitest';
import { DUNGEON } from '../../core/codes/places';
import { foeRow } from '../../rules/foes/foeTable';
import type { InnerScene } from '../innerScene';
import { populate } from './populate';
import { testFight } from './testFights';

/** Heights of the foes' markers. The floor is at 0. */
const MARKERS = [0, 0, -3, -3];

// In the flooded cave, the two markers at 0 are just 0.5 below the surface and get no foe, so two
// results remain.
test.each([
  { dungeon: 'a dry dungeon', waterLevel: null, surface: null, expected: [false, false, false, false] },
  { dungeon: 'a dungeon with a pool', waterLevel: -0.9, surface: -0.9, expected: [false, false, true, true] },
  { dungeon: 'a flooded cave with dry rooms', waterLevel: 0.5, surface: 0.5, expected: [true, true] },
])('in $dungeon, swimmers live in deep water only', async ({ waterLevel, surface, expected }) => {
  const { stage } = testFight();
  vi.spyOn(stage, 'waterAt').mockReturnValue(surface);
  const markers = MARKERS.map((y, x) => ({
    position: [x * 5, y, 0],
    yaw: 0,
    what: { kind: 'foe', value: -1 },
  }));
  const location = {
    mapTableData: { mapId: 7, dungeonType: DUNGEON.NaturalCave },
    dungeon: { blocks: [{}, {}], waterLevel },
  };
  const scene = {
    mode: 'dungeon',
    location,
    markers: () => markers,
    flats: () => [],
    arrival: () => ({ position: [0, 0, 0], yaw: 0 }),
  } as unknown as InnerScene;
  // Minute 0 leaves the map id 7 as the seed, so each run draws the same foes.
  await populate(stage, scene, 5, 0);
  expect(stage.foes.map(({ entity }) => foeRow(entity.careerIndex).moves === 'swims')).toEqual(expected);
});
