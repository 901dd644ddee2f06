/*
 * Runs a `QuestStaging` with a real quest machine in a fake room, and checks where it puts foes,
 * items, people and furniture. A test starts a quest from a short script, and `stagingOf` builds
 * the scene from the same quest, so that both agree on the site. `update()` stages what belongs
 * there, and a click or a kill then moves the quest on and stages it again. `clear()` plays the
 * part of the player leaving, so an `update()` after it is the next visit.
 */
import { expect, test, vi } from 'vitest';
import factions from '../../../data/quests/roleplay/Quests-Factions.txt?raw';
import { figureArchive } from '../../core/codes/people';
import { CLIMATE } from '../../core/codes/places';
import { FIGURE_POSES } from '../../core/codes/textures';
import { FloatingOrigin } from '../../core/floatingOrigin';
import type { Vec3 } from '../../core/units';
import type { Settler } from '../../quests/machine/ending';
import { type Play, start } from '../../quests/machine/testQuest';
import type { InnerScene } from '../../scenes/innerScene';
import type { Fights } from '../fights/fights';
import { testWorld } from '../testWorld';
import type { QuestFoes } from './questFoes';
import type { Spot } from './questPeople';
import { showRoom } from './questRooms';
import { QuestStaging } from './questStaging';

// Only `showRoom` is replaced. `furnish` stays real, so the code still works out which pieces fit
// and where.
vi.mock('./questRooms', async (load) => ({ ...(await load<object>()), showRoom: vi.fn() }));

/**
 * Ends with a line break, so that each case can append its own line for the foe.
 */
const PEOPLE = `Person _traitor_ group Resident1 local
Place _house_ local house2
`;
/**
 * One click hides the person and places the foe, so the foe is staged while the person's spot is
 * still remembered.
 */
const LOGIC = `place npc _traitor_ at _house_

_called_ task:
clicked npc _traitor_
hide npc _traitor_
place foe _mage_ at _house_
`;

/** Shows what the quest has in its house or dungeon, in which the player is. `spots`: metres from the entrance. */
function stagingOf(
  { engine, quest }: Play,
  spots: readonly number[] = [1, 9],
  fights: object = {},
  things: readonly object[] = [],
) {
  // Taken from the quest itself, because `isSiteOf` compares the map and the building key, or for
  // a dungeon the map and the type of site.
  const { mapId, buildingKey, siteType } = quest.getPlace('_house')!.siteDetails;
  const marker = (position: Vec3) => ({ what: { kind: 'quest', value: 0 }, position, yaw: 0 });
  const inner = {
    mode: siteType === 'Dungeon' ? 'dungeon' : 'interior',
    site: { key: buildingKey },
    location: { mapTableData: { mapId } },
    // A floor without walls.
    stage: {
      things,
      collider: { raycast: (_: Vec3, [, y]: Vec3) => (y < 0 ? 1 : Infinity) },
      art: { showArchives: async () => {} },
    },
    // The player arrives at x = 0, so the x of a marker is also its distance from the door, and
    // the tests need to compare only that number.
    markers: () => spots.map((away) => marker([away, 0, 0])),
    flats: () => [],
    waterAt: () => null,
    arrival: () => ({ position: [0, 0, 0], yaw: 0 }),
  } as unknown as InnerScene;
  // The three declared parameters give the recorded calls their type, so that tests can read the
  // spot as the third one. The result needs a `takeDown`, as `clear()` calls it.
  const place = vi.fn((_orders: unknown, _count: number, _spot: Spot) => ({ takeDown: () => {} }));
  const foes = { place } as unknown as QuestFoes;
  const climateHere = () => CLIMATE.Woodlands;
  const world = testWorld({ controller: { inner }, origin: new FloatingOrigin(), climateHere } as never);
  const staging = new QuestStaging(world, fights as Fights, engine, foes);
  const show = vi.spyOn(staging.people, 'show').mockReturnValue(() => {});
  // Stages again as soon as the host is asked to mount the site. That is why the tests call no
  // `update()` after a click or a kill.
  vi.spyOn(engine.host, 'mountCurrentSite').mockImplementation(() => staging.update());
  return { staging, place, show };
}

// With markers at 1 and 9 metres the person gets the first free one, at 1. The foe that replaces
// them takes over this spot. After `clear()` nothing is remembered, and the foe goes to the marker
// farthest from the door, at 9.
test.each([
  ['a person who attacks during a talk', 'Foe _mage_ is Mage as _traitor_\n'],
  ['a foe with another name whose disguise falls', 'Foe _mage_ is Orc_shaman\n'],
])('%s stands where the person stood, and after a new visit far from the door', (_, foe) => {
  const play = start(LOGIC, { people: PEOPLE + foe, inside: '_house' });
  const { staging, place } = stagingOf(play);
  staging.update();
  play.click('_traitor');
  staging.clear();
  staging.update();
  expect(place.mock.calls.map(([, , { position }]) => position[0])).toEqual([1, 9]);
});

// `removals` counts how often the furniture was taken down: first while the player is still
// inside, then after `clear()`. In the second case it stays at 1, since a room that made way for a
// foe must not be taken down again.
test.each([
  ['stays until the player leaves', '', [0, 1]],
  ['makes room for a foe that appears in their place', 'place foe _mage_ at _house_\n', [1, 1]],
])('the furniture of a person who leaves %s', (_, next, removals) => {
  const people = `Person _smith_ named Orthus_Dharjen
Place _house_ local house2
Foe _mage_ is Mage
`;
  const logic = `place npc _smith_ at _house_

_called_ task:
clicked npc _smith_
hide npc _smith_
${next}`;
  const play = start(logic, { people, inside: '_house', tables: { factions } });
  const { staging } = stagingOf(play);
  const remove = vi.fn();
  vi.mocked(showRoom).mockReturnValue(remove);
  staging.update();
  play.click('_smith');
  // Read before `clear()`, which would add its own removal to the count.
  const whileInside = remove.mock.calls.length;
  staging.clear();
  expect([whileInside, remove.mock.calls.length]).toEqual(removals);
});

// The first 15 metres of a dungeon stay free, so 5 is passed over and 21 is the first that fits.
// With 5 as the only marker the full list is used after all.
test.each([
  ['in the first rooms, but not beside the entrance', [5, 21, 80], 21],
  ['beside the entrance if there is no other place', [5], 5],
])('an errand leads to a foe %s', (_, spots, expected) => {
  const people = 'Place _house_ remote dungeon\nFoe _beast_ is Giant_rat\n';
  const { staging, place } = stagingOf(start('place foe _beast_ at _house_\n', { people }), spots);
  staging.update();
  expect(place.mock.calls[0]?.[2].position[0]).toBe(expected);
});

test('items and people in a house with a single marker do not overlap', () => {
  const play = start('place item _gem_ at _house_\nplace item _note_ at _house_\n', {
    people: 'Item _gem_ trinket\nItem _note_ trinket\nPlace _house_ local house2\n',
    inside: '_house',
  });
  // The scene and `seedPile` share this array, so the second item already finds the first one in
  // its way.
  const things: { kind: string; position: Vec3 }[] = [{ kind: 'person', position: [1, 0, 0] }];
  const seedPile = vi.fn((_: unknown, position: Vec3) => things.push({ kind: 'loot', position }));
  // The only marker is taken by the person at x = 1, so the first item moves 0.9 metres aside, to
  // z = 0.9. The second finds that place taken too and gets the next one around the marker, 0.95
  // metres from the person.
  stagingOf(play, [1], { stage: { piles: { seedPile } } }, things).staging.update();
  const [person, gem, note] = things.map(({ position }) => position);
  const gaps = [Math.hypot(gem![0] - note![0], gem![2] - note![2])];
  for (const [x, , z] of [gem!, note!]) gaps.push(Math.hypot(x - person![0], z - person![2]));
  expect(Math.min(...gaps)).toBeGreaterThan(0.7);
});

// The person has to be hidden first: the body takes its look only from someone who no longer
// stands at that place.
test('a dead body has the sprite of the person who was at its place', () => {
  const play = start('place npc _victim_ at _house_\nhide npc _victim_\nplace item _body_ at _house_\n', {
    people:
      'Item _body_ dead_body\nPerson _victim_ group Resident1 looks nobleMan local\nPlace _house_ local house2\n',
    inside: '_house',
  });
  const seedPile = vi.fn((_: unknown) => ({}));
  stagingOf(play, [1], { stage: { piles: { seedPile, refresh: () => true } } }).staging.update();
  expect(seedPile.mock.calls[0]?.[0]).toMatchObject([
    { worldTextureArchive: figureArchive('nobleMan'), worldTextureRecord: FIGURE_POSES.dead.first },
  ]);
});

test('people who have fled from the foes in their house are back at the next visit, not beside the last body', () => {
  const logic = 'place foe _beast_ at _house_\n\n_dead_ task:\nkilled 1 _beast_\nget item _thing_\n';
  const play = start(logic, { inside: '_house' });
  const { staging, show } = stagingOf(play);
  // The friend is on offer from the first visit on, so only the foes in the house can keep them
  // away.
  vi.spyOn(play.engine, 'settlersAt').mockReturnValue([
    { npc: '1:_friend', at: 'home', marker: -1 } as Settler,
  ]);
  staging.update();
  play.kill('_beast');
  // The list of settlers is made once per visit. It was empty while the foe lived, and the kill
  // does not fill it.
  expect(show).not.toHaveBeenCalled();
  staging.clear();
  staging.update();
  expect(show).toHaveBeenCalledOnce();
});
