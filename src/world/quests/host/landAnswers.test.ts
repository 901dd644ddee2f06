/*
 * Checks two answers that depend on where a quest's place lies: the compass direction to it, and
 * the names of the people who live there. Each test builds a small world with just the map data
 * and positions that the answer reads, and a random source fixed at 0 keeps the drawn names the
 * same on every run.
 */
import { expect, test } from 'vitest';
import { CLIMATE } from '../../../core/codes/places';
import type { QuestSite } from '../../../quests/questHost';
import { testWorld } from '../../testWorld';
import type { QuestSites } from '../questSites';
import { landAnswers } from './landAnswers';

const [HERE, NEXT] = [7, 8];

test.each([
  ['a house in this town', HERE, 'e'],
  ['a place in the next map pixel', NEXT, 'n'],
])('the direction to %s is that of the compass', (_, mapId, direction) => {
  // The player stands at x 790, z 100. The house at x 818 is 28 m due east, while the next pixel
  // begins at 819, 819, which is 29 m east but 719 m north.
  const world = testWorld({
    controller: { outsidePosition: [790, 0, 100] },
    data: { maps: { pixelOf: () => ({ x: 1, y: 0 }) } },
    streamer: { pixelTranslation: (x: number, y: number) => [x * 819, 0, (1 - y) * 819] },
    townHere: () => ({
      plan: {
        location: { mapTableData: { mapId: HERE }, mapPixel: { x: 0, y: 1 } },
        blocks: [{ column: 0, row: 0, x: 0, z: 0 }],
      },
      sites: [{ key: 1, building: { position: [818, 0, 100] } }],
    }),
  } as never);
  const site = { siteType: 'Building', mapId, buildingKey: 1 } as QuestSite;
  expect(landAnswers(world, {} as QuestSites, () => 0).directionTo(site)).toBe(direction);
});

test('people have names of the land where they live, not where the player hears of them', () => {
  // Indexed by the x of the map pixel: the player is at 0, in the woodlands, and the home with map
  // id 1 is in the desert.
  const climates = [CLIMATE.Woodlands, CLIMATE.Desert];
  const world = testWorld({
    data: { maps: { pixelOf: (x: number) => ({ x, y: 0 }), getClimateIndex: (x: number) => climates[x] } },
    streamer: { current: { x: 0, y: 0 } },
  } as never);
  const { drawName } = landAnswers(world, {} as QuestSites, () => 0);
  const names = [undefined, { mapId: 1 } as QuestSite].map((home) => drawName('male', home));
  expect(names).toEqual(['Aldard Ashfield', 'Abad']);
});
