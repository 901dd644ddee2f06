/*
 * Checks which marks the compass gets, how the way to a site reads, and how the travel map finds a
 * goal. Quests come from a real test engine, while world and journal are small stubs with just the
 * fields that the functions read. Sites are marked only if the quest's `known` holds their symbol,
 * so the tests add it first.
 */
import { expect, test } from 'vitest';
import { start } from '../../quests/machine/testQuest';
import type { QuestSite } from '../../quests/questHost';
import { findPlaces } from '../../ui/map/mapPlaces';
import { testWorld } from '../testWorld';
import { questMarks, questsOnMap, wayOutdoors, wayTo } from './questMarks';
import { QuestPeople } from './questPeople';

const people = new QuestPeople(testWorld({}));
/**
 * Nothing is pinned: `String(null)` differs from the empty string, so marks are drawn for all
 * quests.
 */
const JOURNAL = { pinned: '', followed: null, goal: null, sought: '', isHidden: () => false };

/** The player is outdoors in a town with this building. */
const townWith = ({ mapId, buildingKey }: QuestSite, mode = 'exterior') =>
  testWorld({
    controller: { mode, outsidePosition: [0, 0, 0] },
    streamer: { pixelTranslation: () => [0, 0, 0] },
    // `positionIn` needs the map id, the key among the sites and the block that the key splits
    // into. With all corners at 0, the house stands 50 m east and 50 m north.
    townHere: () => ({
      plan: {
        location: { mapTableData: { mapId }, mapPixel: { x: 0, y: 0 } },
        blocks: [{ column: 0, row: 0, x: 0, z: 0 }],
      },
      sites: [{ key: buildingKey, building: { position: [50, 0, 50] } }],
    }),
  } as never);

test.each([
  ['only the pinned quest', true, 0],
  ['all quests once the tracker shows another one', false, 1],
])('the compass marks the houses of %s', (_, isShown, count) => {
  const { engine, quest } = start('create npc _friend_\n');
  const pinned = engine.startQuest('T')!;
  // Only the first quest learns of the house. While the pinned one is followed, the first is not
  // looked at, hence 0 marks.
  quest.known.add('_house');
  const followed = isShown ? pinned.uid : quest.uid;
  const journal = { ...JOURNAL, pinned: String(pinned.uid), followed };
  const town = townWith(quest.getPlace('_house')!.siteDetails);
  expect(questMarks(town, engine, journal, people)).toHaveLength(count);
});

// The town is built around the friend's home in each row. In the second, `foundAt` leads to the
// cave, which is not in this town.
test.each([
  ['the home of a person who is there', 'create npc _friend_', false, 1],
  ['no home of a person who is elsewhere', 'place npc _friend_ at _cave_', false, 0],
  ['nothing of a quest that the player has hidden', 'create npc _friend_', true, 0],
])('the compass marks %s', (_, logic, isHidden, count) => {
  const { engine, quest } = start(`${logic}\n`);
  quest.known.add('_friend');
  const journal = { ...JOURNAL, isHidden: () => isHidden };
  const town = townWith(quest.getPerson('_friend')!.home!);
  expect(questMarks(town, engine, journal, people)).toHaveLength(count);
});

test('the compass marks the giver in a palace, not another courtier of the same name', () => {
  const scene = { location: { mapTableData: { mapId: 7 } }, site: { key: 3 } };
  const courtiers = [5, 6].map((nameSeed) => ({ nameSeed, scene, position: [nameSeed, 0, 2] }));
  const world = testWorld({ controller: { mode: 'interior', inner: { people: courtiers } } } as never);
  // Map id, building key and name seed. Only the seed tells the two courtiers apart, so 6 picks
  // the one at [6, 0, 2].
  const journal = { ...JOURNAL, sought: '7:3:6' };
  expect(questMarks(world, start('').engine, journal, people)).toEqual([{ xz: [6, 2], mark: 'goal', a: 1 }]);
});

test('people in a house tell the way from its door, which the tracker does not show there', () => {
  const site = start('').quest.getPlace('_house')!.siteDetails;
  const world = townWith(site, 'interior');
  // 50 m east and 50 m north make 70.7 m, rounded to tens. Indoors `wayTo` returns null before it
  // measures.
  expect([wayOutdoors(world, site), wayTo(world, site)]).toEqual(['70 m, north-east', null]);
});

test('the travel map finds the town of an errand by its name before a mine that is called after it', () => {
  const goal = start('').quest.getPlace('_house')!.siteDetails;
  const host = { regionText: (name: string) => name };
  const marks = questsOnMap({ goal, otherGoals: [] }, host, { pixelOf: () => ({ x: 1, y: 1 }) });
  const mine = { name: `${goal.locationName} Mine` };
  // The mine comes first in the list, so the mark can win only by its match, which `storedName`
  // provides.
  const [first] = findPlaces([mine, ...marks], goal.locationName, () => '');
  expect(first).toBe(marks[0]);
});
