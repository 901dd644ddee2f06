/*
 * Tests the daily life of a town: where residents are at a given minute, who belongs together, and
 * what they remember of the player. Most cases build people with `somebody`, place them in the
 * three buildings of `town` and ask the resulting `LivingTown`. Times are minutes since day 0, so
 * day and hour become `day * 1440 + hour * 60`. Behaviour drawn from seeds is checked over many
 * people or days, with bounds instead of exact counts. The language is shared by the tests, so a
 * test that changes it has to set it back.
 */
import { expect, test } from 'vitest';
import { FACTION } from '../../core/codes/factions';
import { figureArchive } from '../../core/codes/people';
import { BUILDING, CLIMATE } from '../../core/codes/places';
import { runToEnd } from '../../core/steps';
import { setLanguage } from '../../text/textManager';
import { Acquaintances } from './acquaintances';
import { pickResidentsWithinBudget } from './bodyBudget';
import { isAsleep } from './dayPlan';
import { Deeds } from './deeds';
import { LivingTown, type TownOptions } from './livingTown';
import { npcWorkplace } from './npcWorkplace';
import { planOutings } from './outings';
import { personCardText } from './personCard';
import { reassignQuestBuilding } from './questBuilding';
import { createResidents, houseName, isQuietAt, type Resident, type TownHouse } from './residents';
import { STAY_DAYS, visitorsOf } from './visits';
import { tradeAtWork } from './voices';
import { pointAlongPath, walkingPath } from './walkingPath';

/**
 * Noon of day 10. The tests below that expect a 10 in a note get it from here: 15120 minutes
 * divided by 1440, rounded down.
 */
const NOON = 10 * 1440 + 12 * 60;

/**
 * A resident without home or work unless `more` gives them. The seed is the same for everybody by
 * default, so tests that need people to behave differently must pass their own seeds.
 */
const somebody = (id: string, more: Partial<Resident> = {}): Resident => ({
  id,
  seed: 5,
  job: 'hand',
  name: id,
  gender: 'female',
  race: 'breton',
  look: 'northWomanA',
  coat: 0,
  ...more,
});

test.each([
  { at: -5, is: { x: 0, z: 0, yaw: 0 }, what: 'before its start' },
  { at: 2, is: { x: 0, z: 2, yaw: 0 }, what: 'on its first leg' },
  { at: 6, is: { x: 2, z: 4, yaw: Math.PI / 2 }, what: 'around the corner' },
  { at: 99, is: { x: 3, z: 4, yaw: Math.PI / 2 }, what: 'past its end' },
])('position on a path of two legs: $what', ({ at, is }) => {
  // The legs are 4 and 3 long. At 6, the first leg is used up and 2 remain for the second, which
  // gives x 2 and z 4. Yaw 0 looks along z, a quarter turn along x. Distances below 0 or above 7
  // stop at the ends, keeping the direction of the nearest leg.
  const way = walkingPath([
    [0, 0],
    [0, 4],
    [3, 4],
  ]);
  expect(pointAlongPath(way, at)).toEqual(is);
});

test('a group is drawn completely or not at all, and leaves its room to others', () => {
  const people = ['a', 'b', 'c', 'd', 'e', 'f'].map((id, index) => ({ res: somebody(id), d: 10 + index }));
  // The people c, d and e form one group of three; a, b and f stand alone.
  const groupOf = (id: string) => ('cde'.includes(id) ? 'talk' : null);
  const names = (budget: number) =>
    [...pickResidentsWithinBudget(people, groupOf, budget)]
      .map(({ id }) => id)
      .sort()
      .join('');
  // By plain distance a and b would come first and leave two places, too few for the group of
  // three. Since the group moves ahead of b, it fills the three places after a.
  expect(names(6)).toBe('abcdef');
  // Members of a group count as nearer than they are.
  expect(names(4)).toBe('acde');
  // The group can never fit into two places, so it is passed over and the next single people get
  // them.
  expect(names(2)).toBe('ab');
});

/**
 * A town with three buildings, whose keys the tests use as `home` and `work`: 1 is a tavern, 2 a
 * house, 3 a store. All doors are at the origin, so distance plays no part and everybody with a
 * home counts as near. An `orderHall` of 0 matches none of the keys.
 */
function town(residents: readonly Resident[], options: TownOptions = {}): LivingTown {
  const types = new Map<number, number>([
    [1, BUILDING.Tavern],
    [2, BUILDING.House1],
    [3, BUILDING.GeneralStore],
  ]);
  const doors = new Map([...types.keys()].map((building) => [building, { building, x: 0, z: 0, yaw: 0 }]));
  return new LivingTown({ types, doors, orderHall: 0 }, residents, options);
}

test('workers of a tavern are not its lodgers, travellers are', () => {
  const keeper = somebody('keeper', { work: 1, home: 1 });
  const bard = somebody('bard', { home: 1 });
  const smith = somebody('smith', { work: 3, home: 1 });
  const carter = somebody('carter', { home: 2 });
  // The carter has his home in building 2 and lodges at the inn only through the crew. The smith
  // works elsewhere but lives at the inn, so he counts as a lodger too.
  const here = town([keeper, smith, bard, carter], { crews: () => [{ members: [carter], lodging: 1 }] });
  // The result is ordered by id, although the smith was passed in before the bard.
  expect(here.lodgersAt(1, NOON).map(({ id }) => id)).toEqual(['bard', 'carter', 'smith']);
  expect(here.lodgersAt(3, NOON)).toEqual([]);
});

test('an innkeeper is at the inn at any hour, a shopkeeper may drink there after closing time', () => {
  const innkeepers = Array.from({ length: 20 }, (_, seed) =>
    somebody(`innkeeper${seed}`, { job: 'keeper', seed, work: 1, home: 1 }),
  );
  const smith = somebody('smith', { job: 'keeper', seed: 1, work: 3, home: 3 });
  const here = town([...innkeepers, smith]);
  // Every full hour of twenty days, since a visit to the tavern happens only on some evenings.
  const hours = Array.from({ length: 24 * 20 }, (_, hour) => hour * 60);
  // For an innkeeper the tavern is the workplace, so `tavern`, the answer for somebody who goes
  // there to drink, must not appear.
  for (const hour of hours)
    expect(innkeepers.every((who) => here.whereabouts(who, hour) !== 'tavern')).toBe(true);
  expect(hours.some((hour) => here.whereabouts(smith, hour) === 'tavern')).toBe(true);
});

test('the trade of a woman has its own word where the language has one', () => {
  const word = '{sex, select, female {Wirtin} other {Wirt}}';
  setLanguage('de', { table: new Map([['person.trade.innkeeper', word]]) });
  // The site key equals the `work` of the person below, so they are met at their own workplace.
  const met = { flat: { archive: 0, record: 0 }, factionId: 0, scene: { site: { key: 1 } } };
  const tradeOf = (who: Partial<Resident>) =>
    tradeAtWork({ ...met, who: somebody('keeper', { work: 1, ...who }) });
  expect(tradeOf({ look: 'innkeeperWoman', gender: 'female' })).toBe('Wirtin');
  expect(tradeOf({ look: 'innkeeperMan', gender: 'male' })).toBe('Wirt');
  // Later tests compare English texts, such as the carriage driver's trade, and would otherwise
  // run with the German table.
  setLanguage('en');
});

test('a carriage driver, who looks like a farmer, is named as one', () => {
  const farmer = { archive: figureArchive('farmerMan'), record: 0 };
  // The figure is the same in both calls and no resident is given, so the faction alone decides
  // between a trade and null.
  const trade = (factionId: number) => tradeAtWork({ flat: farmer, factionId, scene: { site: null } });
  expect([trade(FACTION.CarriageDrivers), trade(FACTION.Merchants)]).toEqual(['carriage driver', null]);
});

test('a family has the surname of its house, and no two first names are the same', () => {
  // The houses have no figures in their interiors, so everybody comes from `family`, which adds
  // one or two members to each. The cast is enough because only the building data and the list of
  // flats are read.
  const houses = Array.from({ length: 40 }, (_, key) => {
    const data = { nameSeed: key * 97, factionId: 0, buildingType: BUILDING.House1 };
    return { key, building: { data, interior: { flats: [] } } } as unknown as TownHouse;
  });
  // Forty houses make the generator pause once, at index 23; `runToEnd` carries on over the pause
  // and gives the finished list.
  const people = runToEnd(createResidents(houses, 7, CLIMATE.Woodlands));
  for (const { key, building } of houses) {
    const family = people.filter(({ home }) => home === key).map(({ name }) => name.split(' '));
    expect(new Set(family.map(([, surname]) => surname))).toEqual(
      new Set([houseName(building.data, key, CLIMATE.Woodlands).name]),
    );
    // If two members draw the same first name, the second draws again, so there are as many names
    // as people.
    expect(new Set(family.map(([given]) => given)).size).toBe(family.length);
  }
});

test('people who live in one house are a family, guests of an inn are not', () => {
  const homes = { anna: 2, bea: 2, carl: 3, bard: 1, sailor: 1 };
  const people = Object.entries(homes).map(([id, home]) => somebody(id, { home }));
  const here = town(people);
  const kin = people.map((who) => here.kinOf(who)?.map(({ id }) => id) ?? null);
  // An empty list and null differ: carl lives alone in a home that could hold a family, while the
  // people at the inn share a roof without being kin.
  expect(kin).toEqual([['bea'], ['anna'], [], null, null]);
});

test('the family of a killed resident and the witnesses remember it', () => {
  const [victim, son, neighbour] = [
    somebody('victim', { home: 2 }),
    somebody('son', { home: 2 }),
    somebody('neighbour', { home: 3 }),
  ];
  const heard: string[] = [];
  // Both callbacks write to one list, so the test also fixes the order in which they are called.
  const here = town([victim, son, neighbour], {
    relations: { note: (person, event, day) => heard.push(`${person} ${event} ${day}`) },
    slay: ({ id }, _minutes, witnessed) => heard.push(`${id} ${witnessed ? 'seen' : 'unseen'}`),
  });
  // The victim is among the watchers too, but must not be noted as a witness of their own death.
  here.watching.add(() => [victim, neighbour]);
  here.now = NOON;
  const feet = [0, 0, 0] as const;
  // A body without a resident, or with one who belongs to another `LivingTown`, is refused with
  // null and leaves no entry in `heard`.
  expect(here.slain({ feet })).toBeNull();
  expect(here.slain({ feet, living: { res: victim, town: town([victim]) } })).toBeNull();
  expect(here.slain({ feet, living: { res: victim, town: here } })).toBe('victim');
  // The death is recorded first, then the family hears of it, then the witness. The son did not
  // watch and still learns of it, because he shares home 2 with the victim.
  expect(heard).toEqual(['victim seen', 'son slain 10', 'neighbour crime 10']);
  expect(here.people()).not.toContain(victim);
});

test('the person concerned, their family and their neighbours speak of what the player did, for a while', () => {
  const [victim, sister, neighbour, guest] = [
    somebody('victim', { seed: 1, home: 2 }),
    somebody('sister', { seed: 2, home: 2 }),
    somebody('neighbour', { seed: 3, home: 3 }),
    somebody('guest', { seed: 4 }),
  ];
  const deeds = new Deeds();
  const people = [victim, sister, neighbour, guest];
  const here = town(people, { deeds: { mapId: 7, all: deeds } });
  const tellers = () => people.map((who) => here.deedToldBy(who)?.relation ?? '-').join(' ');
  here.now = NOON;
  here.wronged('theft', victim, [0, 0, 0]);
  // The relations are in the order of `people`. The guest has no home in the town and so tells
  // nothing.
  expect(tellers()).toBe('own kin near -');
  // The clock moves on in the same town. After 20 days the neighbour no longer speaks of the
  // theft; after 80 days in all, not even the victim does.
  here.now += 20 * 1440;
  expect(tellers()).toBe('own kin - -');
  here.now += 60 * 1440;
  expect(tellers()).toBe('- - - -');
  // The same `Deeds` object serves both towns, so the map id has to keep their stories apart.
  const elsewhere = town(people, { deeds: { mapId: 8, all: deeds } });
  elsewhere.now = NOON;
  expect(elsewhere.deedToldBy(victim)).toBeNull();
});

test('things taken from a house under the eyes of a guest are taken from its people', () => {
  const [guest, owner] = [somebody('guest', { seed: 1, home: 3 }), somebody('owner', { seed: 2, home: 2 })];
  const heard: string[] = [];
  const here = town([guest, owner], {
    deeds: { mapId: 7, all: new Deeds() },
    relations: { note: (person, event) => heard.push(`${person} ${event}`) },
  });
  here.watching.add(() => [guest]);
  here.houseRobbed(2, [0, 0, 0]);
  // The guest saw the theft, but the story belongs to the owner, who lives in the robbed building.
  // Both think worse of the player.
  expect(here.deedToldBy(owner)).toMatchObject({ relation: 'own', deed: { kind: 'theft', name: 'owner' } });
  expect(heard).toEqual(['owner crime', 'guest crime']);
});

test('both sides tell of the same debt or quarrel, and not of people who are gone', () => {
  // Everybody has a home of their own, because two people of one home who are paired get no tie.
  const people = Array.from({ length: 60 }, (_, at) => somebody(`${at}`, { seed: at * 77, home: 100 + at }));
  const here = town(people);
  const tied = people.filter((who) => here.tieOf(who));
  expect(tied.length).toBeGreaterThan(50);
  for (const who of tied) {
    const { other, kind, gold, side } = here.tieOf(who)!;
    // Kind and gold must be equal on both sides and only the side swapped; otherwise both could
    // claim to owe the same debt.
    expect(here.tieOf(other)).toEqual({ other: who, kind, gold, side: side === 'a' ? 'b' : 'a' });
  }
  const [first] = tied;
  const { other } = here.tieOf(first!)!;
  here.bury([other.id]);
  expect(here.tieOf(first!)).toBeNull();
  // Only the partner of the buried person loses a tie. If the pairs were drawn anew without the
  // dead, those behind them in the queue would shift to other partners.
  expect(tied.filter((who) => who !== other && !here.tieOf(who))).toEqual([first]);
});

test('residents wake, work, go to the tavern and sleep', () => {
  const people = Array.from({ length: 400 }, (_, index) =>
    somebody(`${index}`, { seed: index * 31 + 1, home: 2, ...(index % 2 ? { work: 3 } : {}) }),
  );
  const here = town(people);
  // The part of all 400 people who are at a place on day 20. Only those with an odd index have
  // work, so at most half can be at work.
  const share = (where: string, hour: number, wet = false) =>
    people.filter((one) => here.whereabouts(one, 20 * 1440 + hour * 60, wet) === where).length /
    people.length;
  expect(share('home', 3)).toBe(1);
  expect(share('work', 10)).toBeGreaterThan(0.4);
  expect(share('street', 10)).toBeGreaterThan(0.25);
  expect(share('street', 10, true)).toBeLessThan(share('street', 10) / 2);
  expect(share('street', 22)).toBeLessThan(0.05);
});

// The bounds are the same for both sizes, so the number of guests must not grow with the town: an
// average above 2 is more than a sixth of 12 people, while one below 6 is under 1.5 percent of
// 400.
test.each([12, 400])('in a town of %i people, a tavern has guests and free seats in the evening', (size) => {
  const here = town(
    Array.from({ length: size }, (_, index) => somebody(`${index}`, { seed: index * 31 + 1 })),
  );
  const evenings = Array.from(
    { length: 30 },
    (_, day) => here.peopleIn(1, (day * 24 + 20) * 60, false).length,
  );
  const usual = evenings.reduce((sum, guests) => sum + guests) / evenings.length;
  expect(usual).toBeGreaterThan(2);
  expect(usual).toBeLessThan(6);
});

test.each([
  { hour: 12, goes: true },
  { hour: 20, goes: false },
])('residents visit market stalls at $hour:00: $goes', ({ hour, goes }) => {
  const places = Array.from({ length: 3 }, (_, x) => ({ x, z: 0, yaw: 0 }));
  const meetings = [true, false].map((market) => ({ market, places }));
  const people = Array.from({ length: 40 }, (_, seed) => somebody(`${seed}`, { seed, home: 2 }));
  const doors = new Map([[2, { building: 2, x: 0, z: 0, yaw: 0 }]]);
  const outings = runToEnd(planOutings(people, meetings, doors, hour * 60));
  // People without a group are left out, and each group is counted once however many stand in it.
  // The market and the other meeting make two at noon; by 20:00 only the other one is left.
  const standing = new Set(outings.flatMap(({ group }) => group ?? []));
  expect(standing.size).toBe(goes ? 2 : 1);
});

test('a person who waits for the player stays in place, and is absent during a quest', () => {
  const smith = somebody('smith', { home: 2, work: 3 });
  // The callback reads this variable at each question, so the test can change the answer without
  // building a new town. A number is the building where the person waits, undefined means no
  // appointment, and null takes the person out of the town.
  let waits: number | null | undefined = 3;
  const here = town([smith], { appointed: () => waits });
  const night = 20 * 1440 + 3 * 60;
  const isAt = () => [here.whereabouts(smith, night), here.buildingOf(smith, night, false)];
  expect(isAt()).toEqual(['work', 3]);
  waits = undefined;
  expect(isAt()).toEqual(['home', 2]);
  expect(here.people()).toEqual([smith]);
  waits = null;
  expect(here.people()).toEqual([]);
});

test('people who ran out of a building stay in the street for an hour', () => {
  const smith = somebody('smith', { home: 2 });
  const here = town([smith]);
  const night = 20 * 1440 + 3 * 60;
  here.ranOut(smith, night);
  // The end is exclusive: at minute 59 the smith is still outside, at minute 60 he is back in his
  // house.
  expect([0, 59, 60].map((later) => here.buildingOf(smith, night + later, false))).toEqual([null, null, 2]);
});

test('a person remembers the last meeting, becomes a friend, and never forgives a killing', () => {
  const people = new Acquaintances();
  // Asking also records the meeting, so the order of the calls below matters. On day 6 the last
  // meeting was on day 4, hence the two days.
  const told = (day: number) => {
    const card = people.meet('anna', day);
    return card && personCardText(card);
  };
  expect(told(1)).toBeNull();
  expect(told(1)).toBe('Knows you. Seen today.');
  expect(told(2)).toBe('Knows you. Last seen yesterday.');
  expect([3, 4].map(told).at(-1)).toContain('Knows you.');
  expect(told(6)).toBe('A friend. Last seen 2 days ago.');
  // The lesser event comes later, on day 7, and must not soften the killing. Writing and loading
  // check that the standing survives a saved game.
  people.note('anna', 'slain', 6);
  people.note('anna', 'crime', 7);
  const after = new Acquaintances();
  after.load(people.write());
  expect(after.meet('anna', 7)?.standing).toBe('enemy');
  // A companion's death replaces the whole text; standing and days are not mentioned.
  expect(personCardText({ fate: 'died', standing: 'friend', days: 3 })).toBe('Fell fighting at your side.');
});

test('people from nearby towns visit for a few days, sleep at an inn, and are replaced by others', () => {
  const residents = ['a', 'b', 'c', 'd', 'e', 'f', 'g'].map((id) => somebody(id, { home: 5, work: 7 }));
  // All four towns have people with the same ids. Visitors therefore carry their town in the id,
  // as in `2/a`, without which they could not be told apart.
  const around = [1, 2, 3, 4].map((mapId) => ({
    mapId,
    name: `Town ${mapId}`,
    *residents() {
      yield;
      return [...residents, somebody('keeper', { job: 'keeper' })];
    },
  }));
  const on = (day: number) => runToEnd(visitorsOf(9, [1], around, day)).flatMap(({ members }) => members);
  const first = on(0);
  expect(first.length).toBeGreaterThan(0);
  // Visitors give up home and work of their own town for the stay: the inn becomes their home, and
  // they are guests without a job to go to.
  expect(first.every(({ home, work, job }) => home === 1 && work === undefined && job === 'guest')).toBe(
    true,
  );
  expect(new Set(first.map(({ id }) => id)).size).toBe(first.length);
  // The last day of a stay still has the same visitors; one day later the group changes.
  expect(on(STAY_DAYS - 1)).toEqual(first);
  expect(on(STAY_DAYS)).not.toEqual(first);
  const [from, name] = first[0]!.id.split('/');
  // The check receives the home town and the id without its prefix, so the combined id has to be
  // split first.
  const isGone = (home: number, id: string) => home === Number(from) && id === name;
  const others = runToEnd(visitorsOf(9, [1], around, 0, isGone)).flatMap(({ members }) => members);
  expect(others.map(({ id }) => id)).not.toContain(first[0]!.id);

  const mourning: string[] = [];
  const here = town([somebody('smith')], {
    crews: () => [{ members: first, lodging: 1 }],
    relations: { note: (person) => mourning.push(person) },
  });
  expect(here.people()).toHaveLength(1 + first.length);
  expect(here.lodgersAt(1, NOON)).toHaveLength(first.length);
  here.slain({ feet: [0, 0, 0], living: { res: first[0]!, town: here } });
  expect(here.find(first[0]!.id)).toBeNull();
  expect(here.lodgersAt(1, NOON).map(({ id }) => id)).not.toContain(first[0]!.id);
  const family = residents.filter(({ id }) => id !== name);
  // The kin are not residents of this town, but are told of the death under their full keys, with
  // the number of their home town.
  expect(mourning).toEqual(family.map(({ id }) => `${from}/${id}`));
});

test('a quest whose building is gone gets a similar one, and always the same', () => {
  const lost = { mapId: 500, oldKey: 9, oldType: BUILDING.House2 };
  const houses = [5, 3, 4].map((buildingKey) => ({ buildingKey, buildingType: BUILDING.House2 }));
  const inn = { buildingKey: 8, buildingType: BUILDING.Tavern };
  const shop = { buildingKey: 7, buildingType: BUILDING.Bank };
  const found = reassignQuestBuilding(lost, [...houses, inn, shop]);
  // Houses are preferred because they have the type of the lost building; inn and shop are only
  // offered besides them.
  expect(houses).toContain(found);
  // The order of the list must not matter, or a quest could move to another house when the same
  // town is listed differently.
  expect(reassignQuestBuilding(lost, [inn, ...[...houses].reverse()])).toBe(found);
  // With all three houses held, the inn is the next choice, and the bank is not taken.
  expect(reassignQuestBuilding(lost, [...houses, inn, shop], { held: new Set([3, 4, 5]) })).toBe(inn);
  expect(reassignQuestBuilding(lost, houses, { isActiveQuestBuilding: () => true })).toBeNull();
  // Key 0 is not accepted even for a building of the right type, and a bank is no replacement for
  // a house, so nothing is left.
  expect(reassignQuestBuilding(lost, [{ buildingKey: 0, buildingType: BUILDING.House2 }, shop])).toBeNull();
  expect(reassignQuestBuilding(lost, null)).toBeNull();
});

test.each([
  ['a guildsman in his own hall', { job: 'guildsman', work: 2, look: 'mageMan' }, 2],
  ['a knight in the hall of the order', { job: 'hand', look: 'knightWoman' }, 6, 6],
  ['a courtier, too', { job: 'courtier', work: 4, look: 'nobleMan' }, 6, 6],
  ['a knight at court if there is no such hall', { job: 'hand', look: 'knightWoman' }, 4],
  ['a servant of a temple in the nearest temple', { job: 'hand', work: 5, look: 'northManA' }, 5],
  ['a fighter without work in the nearest hall', { job: 'guest', look: 'fighterMan' }, 1],
  ['no ordinary worker', { job: 'hand', work: 3, look: 'northManA' }, undefined],
] as const)('finds %s', (_, who, hall, orderHall?: number) => {
  const { GuildHall, Tavern, Palace, Temple } = BUILDING;
  // The keys are the positions plus one, and the doors lie 10 apart. From the origin, hall 1 is
  // nearest, so the guildsman of hall 2 shows that his own workplace goes before distance.
  const types = [GuildHall, GuildHall, Tavern, Palace, Temple, GuildHall];
  const places = {
    orderHall: orderHall ?? 0,
    types: new Map(types.map((type, at) => [at + 1, type])),
    doors: new Map(types.map((_, at) => [at + 1, { building: at + 1, x: at * 10, z: 0, yaw: 0 }])),
  };
  expect(npcWorkplace(who, places, { x: 0, z: 0 })?.building).toBe(hall);
});

test('by night people are in bed, except guards, and children go there earlier', () => {
  // Counts the sleepers among fifty seeds. Bedtimes differ by seed, so at 21:00 the test only
  // compares children with adults, while at the other hours all must agree.
  const asleep = (job: Resident['job'], hour: number) =>
    Array.from({ length: 50 }, (_, seed) => isAsleep({ seed, job }, 20 * 1440 + hour * 60)).filter(Boolean)
      .length;
  expect([0, 3, 12, 18].map((hour) => asleep('hand', hour))).toEqual([50, 50, 0, 0]);
  expect(asleep('guard', 3)).toBe(0);
  expect(asleep('child', 21)).toBeGreaterThan(asleep('hand', 21));
});

test.each([
  { of: 'a family', buildingType: BUILDING.House2, factionId: 0, at2: true, at12: true },
  {
    of: 'a house that the player has bought',
    buildingType: BUILDING.HouseForSale,
    factionId: 0,
    at2: true,
    at12: true,
  },
  { of: 'a shop', buildingType: BUILDING.Armorer, factionId: 0, at2: true, at12: false },
  { of: 'an inn', buildingType: BUILDING.Tavern, factionId: 0, at2: false, at12: false },
  { of: "a thieves' den", buildingType: BUILDING.House7, factionId: 42, at2: false, at12: false },
])('whether people may sleep in the rooms of $of', ({ at2, at12, ...data }) => {
  // An inn is open at both hours, so its rooms are never quiet. The den fails the test for a house
  // because of its type and its faction, and then counts as open too.
  expect([2, 12].map((hour) => isQuietAt(data, hour))).toEqual([at2, at12]);
});

test('at three in the morning the guests of an inn are in bed, unless somebody has woken them, and its keeper is up', () => {
  const here = town([
    somebody('keeper', { job: 'keeper', home: 1, work: 1 }),
    somebody('guest', { home: 1 }),
  ]);
  const inn = { key: 1, data: { buildingType: BUILDING.Tavern, factionId: 0 } };
  const inBed = () => here.people().map((who) => here.isInBed(who, inn, 3 * 60, false));
  expect(inBed()).toEqual([false, true]);
  // The noise is recorded for the building and the minute, and gets the guest out of bed at that
  // same minute.
  here.wokenIn(1, 3 * 60);
  expect(inBed()).toEqual([false, false]);
});

test('grown children spend some evenings, and no nights, with their parents', () => {
  // Eve lives in building 2 and her parents in building 1, so a visit shows in the building key
  // alone.
  const here = town([somebody('eve', { home: 2, homely: true, visits: 1 })]);
  const [eve] = here.people();
  const at = (hour: number) =>
    Array.from({ length: 40 }, (_, day) => here.buildingOf(eve!, (day * 24 + hour) * 60, false));
  // Neither none nor all of the forty evenings may be visits. At 23:00 not a single one may be
  // left, since she sleeps at home.
  const evenings = at(19).filter((building) => building === 1).length;
  expect(evenings).toBeGreaterThan(5);
  expect(evenings).toBeLessThan(35);
  expect(at(23)).not.toContain(1);
});
