/*
 * Checks `isHere` against a stubbed town; the dungeon block is found in each case, so the building
 * types alone decide the answer.
 */
import { expect, it } from 'vitest';
import { BUILDING } from '../../../core/codes/places';
import type { BuildingSite } from '../../../scenes/scene';
import { testWorld } from '../../testWorld';
import { ArenaHouse } from './arenaHouse';

it.each([
  { where: 'a city', buildings: [BUILDING.Tavern, BUILDING.Town4], isHere: true },
  { where: 'a village without a town hall', buildings: [BUILDING.Tavern], isHere: false },
  { where: 'the wilderness', buildings: null, isHere: false },
])('in $where, there is an arena: $isHere', ({ buildings, isHere }) => {
  const sites = buildings?.map(
    (buildingType) => ({ building: { data: { buildingType } } }) as unknown as BuildingSite,
  );
  const world = testWorld({
    data: { blocks: { getDungeonBlock: () => ({}) } },
    streamer: { current: { x: 1, y: 1 } },
    // Null buildings stand for no town at all: `isHere` must then fall back to an empty list of
    // sites and give false, not throw.
    townOn: () => (sites ? { sites } : null),
  });
  expect(new ArenaHouse(world).isHere).toBe(isHere);
});
