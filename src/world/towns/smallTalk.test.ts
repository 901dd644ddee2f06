/*
 * Sets SmallTalk up in a small town of four residents and checks what they say of deeds, deaths,
 * crimes, vampirism and the months. `begin` builds a fresh town, clock, player and world for each
 * test that calls it, so nothing said in one test is remembered in the next. Expected lines are
 * looked up by key through `wordingsOf` and `t`, so the tests survive a change of wording. The
 * crime test asks `remarksOn` directly, and the month test builds a world of its own.
 */
import { expect, test } from 'vitest';
import { BUILDING, CLIMATE } from '../../core/codes/places';
import { seededRandom } from '../../core/random';
import { type DeedKind, Deeds } from '../../life/towns/deeds';
import { LivingTown } from '../../life/towns/livingTown';
import type { Resident } from '../../life/towns/residents';
import { charge, hearCourt, recordRelease, settle } from '../../rules/law/law';
import { createVampirism } from '../../rules/magic/vampirism';
import { remarksOn } from '../../rules/talk/remarks';
import { testCharacter } from '../../rules/testCharacter';
import type { StandingPerson } from '../../scenes/scene';
import { t, wordingsOf } from '../../text/textManager';
import { testWorld } from '../testWorld';
import { SmallTalk } from './smallTalk';

/**
 * Ten days of 1440 minutes plus 720 make minute 15120, the middle of day 10 when counting from 0.
 */
const NOON = 10 * 1440 + 12 * 60;
const [HOME, NEXT_DOOR, FAR_AWAY] = [1, 2, 3];

const resident = (name: string, seed: number, home: number): Resident => ({
  id: name,
  seed,
  home,
  job: 'hand',
  name,
  gender: 'female',
  race: 'breton',
  look: 'northWomanA',
  coat: 0,
});
const cora = resident('Cora', 1, HOME);
const sister = resident('Dora', 2, HOME);
const neighbour = resident('Flora', 3, NEXT_DOOR);
const stranger = resident('Nora', 4, FAR_AWAY);

function begin() {
  const homes = [HOME, NEXT_DOOR, FAR_AWAY];
  // The fourth power puts the doors at x = 1, 16 and 81. The first two are 15 apart and the third
  // is 65 further on, so Flora counts as near and Nora does not.
  const town = new LivingTown(
    {
      types: new Map(homes.map((home) => [home, BUILDING.House1])),
      orderHall: 0,
      doors: new Map(homes.map((home) => [home, { building: home, x: home ** 4, z: 0, yaw: 0 }])),
    },
    [cora, sister, neighbour, stranger],
    { deeds: { mapId: 7, all: new Deeds() } },
  );
  // The town has a time of its own beside the world clock. Both must start equal and be moved
  // together.
  town.now = NOON;
  const clock = { hour: 12, worldMinutes: NOON };
  const player = testCharacter({ name: 'Ada' });
  const world = testWorld({
    clock,
    player,
    weather: () => 'sunny',
    living: { parentKnownTo: () => null, parent: null },
    peopleOf: () => town,
  });
  const talk = new SmallTalk(world);
  // All of them were spoken to today.
  const card = { standing: 'known', days: 0 } as const;
  // The cast hides that just the fields needed for a greeting are filled in. Without a site,
  // everybody stands in the street.
  const standing = (who: Resident) =>
    ({ who, scene: { site: null, location: { mapTableData: {} } } }) as unknown as StandingPerson;
  // The random source starts over at each call, so a different second greeting comes from what
  // SmallTalk remembers and not from luck. Mood 2 is above the limit of 1 for remarks.
  const greet = (who: Resident) =>
    talk.greeting(standing(who), who, { card, mood: 2, random: seededRandom(who.seed) });
  return { town, clock, player, world, greet, standing };
}

test.each<DeedKind>(['theft', 'blow', 'rescue', 'wed', 'done', 'failed', 'beast'])(
  'after a %s, also on the same day, people open with it once a day',
  (kind) => {
    const { town, clock, greet } = begin();
    const linesOf = (relation: string) =>
      wordingsOf(`talk.deed.${kind}.${relation}`).map((key) => t(key, { name: 'Cora', player: 'Ada' }));
    const listeners = [
      // A spouse greets as a member of the family.
      ...(kind === 'wed' ? [] : [[cora, 'own'] as const]),
      [sister, 'kin'] as const,
      [neighbour, 'near'] as const,
    ];
    // Before the deed nobody may use these lines, otherwise the checks below would prove nothing.
    for (const [who, relation] of listeners) expect(linesOf(relation)).not.toContain(greet(who));
    town.noteDeed(kind, cora);
    for (const [who, relation] of listeners) {
      expect(linesOf(relation)).toContain(greet(who));
      // The second greeting on the same day has to move on to something else.
      expect(linesOf(relation)).not.toContain(greet(who));
    }
    expect(greet(stranger)).not.toContain('Cora');
    clock.worldMinutes += 1440;
    town.now += 1440;
    for (const [who, relation] of listeners) expect(linesOf(relation)).toContain(greet(who));
  },
);

test('of the dead, people only tell how they died', () => {
  const { town, greet, player } = begin();
  town.noteDeed('theft', cora);
  // The later death replaces the theft in greetings and in the news alike.
  town.noteDeed('mauled', cora);
  const lines = (kind: string, relation: string) =>
    wordingsOf(`talk.deed.${kind}.${relation}`).map((key) => t(key, { name: 'Cora', player: player.name }));
  expect(lines('mauled', 'kin')).toContain(greet(sister));
  expect(lines('mauled', 'near')).toContain(greet(neighbour));
  expect(town.deedNews().map(({ kind }) => kind)).toEqual(['mauled']);
});

test('people remark on a thief, and on somebody who was in a cell for a small theft', () => {
  const { player } = begin();
  charge(player, 5, 'Pickpocketing');
  expect(remarksOn(player, 5, NOON)).toEqual(['wanted', 'thief']);
  settle(player, 5, hearCourt(player, 5, 'guilty', NOON, seededRandom(1)), NOON);
  expect(remarksOn(player, 5, NOON)).toEqual([]);
  recordRelease(player, 5, NOON);
  expect(remarksOn(player, 5, NOON + 1440)).toEqual(['convict']);
  expect(remarksOn(player, 5, NOON + 100 * 1440)).toEqual([]);
});

test('strangers and the family each speak of what the player has become', () => {
  const { player, world, greet, standing } = begin();
  const linesOf = (voice = '') => wordingsOf(`talk.remark.vampire${voice}`).map((key) => t(key));
  // Stands in for the rule that knows the household. SmallTalk asks for the relation at each
  // greeting, so answering after its construction is early enough.
  world.talk.relation.answer('household', ({ who }) => (who === sister ? 'Your sister' : null));
  const homeGreeting = () => world.talk.greeting.first(standing(sister));
  // With nothing to remark on, SmallTalk leaves the greeting to others by answering null.
  expect(homeGreeting()).toBeNull();
  createVampirism(player, NOON);
  expect(linesOf()).toContain(greet(stranger));
  expect(linesOf('.family')).toContain(homeGreeting());
  expect(world.talk.greeting.first(standing(stranger))).toBeNull();
});

test.each([
  [CLIMATE.Woodlands, true],
  [CLIMATE.Jungle, false],
])('in the first month people of climate %i speak of ice: %s', (climate, isCold) => {
  const world = testWorld({ clock: { worldMinutes: 0 }, climateHere: () => climate });
  new SmallTalk(world);
  // Fifty seeds give each wording many chances to come up. No voice is passed, so the silence of
  // indoor people does not apply.
  const heard = Array.from({ length: 50 }, (_, seed) => world.talk.rumour.first(seededRandom(seed)));
  // Minute 0 lies in month 0. Its first wording is on the list of frosty ones and needs a cold
  // climate, while the second is heard in both.
  expect(heard.includes(t('talk.month.0'))).toBe(isCold);
  expect(heard).toContain(t('talk.month.0.1'));
});
