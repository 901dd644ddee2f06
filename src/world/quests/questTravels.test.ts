/*
 * Checks that reporting the player's move into a location adds its map id to the known places. The
 * site lookup is a stub that keeps returning one ruin, and the engine's handler does nothing, so
 * the map entry is the sole effect observed.
 */
import { expect, test } from 'vitest';
import { LOCATION } from '../../core/codes/places';
import type { QuestEngine } from '../../quests/machine/engine';
import { testWorld } from '../testWorld';
import type { QuestSites } from './questSites';
import { QuestTravels } from './questTravels';

test('a ruin that the player finds on foot is on the travel map from then on', () => {
  const world = testWorld({});
  const ruin = { mapTableData: { mapId: 77, locationType: LOCATION.Ruin } };
  const sites = { here: () => ruin } as unknown as QuestSites;
  const travels = new QuestTravels(world, sites);
  expect([...world.quests.knownPlaces]).toEqual([]);
  travels.reportMoves({ handle: () => {} } as unknown as QuestEngine);
  expect([...world.quests.knownPlaces]).toEqual([77]);
});
