/*
 * Feeds Household small families and bonds through its save section, then checks what it tells the
 * player and what it answers to the doors, the homes and the dialogue. Days pass when a test sets
 * the clock and fires the tick. One case skips Household and follows a spouse from residentOf into
 * a LivingTown.
 */
import { expect, onTestFinished, test } from 'vitest';
import { MINUTES_PER_DAY } from '../../core/clock';
import { BUILDING } from '../../core/codes/places';
import { Emitter } from '../../core/emitter';
import type { Json } from '../../core/saveSection';
import type { FamilyMember } from '../../life/family/family';
import { LivingTown } from '../../life/towns/livingTown';
import { testCharacter } from '../../rules/testCharacter';
import type { BuildingSite, StandingPerson } from '../../scenes/scene';
import { t } from '../../text/textManager';
import { onHudText } from '../../ui/notify';
import { testWorld } from '../testWorld';
import { Household, residentOf } from './household';

test('the player is told once when the day of the wedding has come', () => {
  const played = new Emitter<[seconds: number]>();
  const clock = { ownMinutes: 0 };
  const living = { emigrants: [], isDead: () => false };
  const household = new Household(testWorld({ played, clock, living, player: testCharacter() }));
  onTestFinished(() => household.end());
  const bond = { with: '7/3.a', name: 'Ada', stage: 'betrothed', favour: 6, asked: 10, wedding: 17 };
  // The saved day is the last one that was dealt with, so the first tick compares day 16 with day
  // 15.
  household.section.load({ members: [], bond, others: [], day: 15 } as unknown as Json, []);
  const told: string[] = [];
  onTestFinished(onHudText((line) => told.push(line)));
  const toldOn = (day: number) => {
    clock.ownMinutes = day * MINUTES_PER_DAY;
    played.emit(1);
    // Emptying the list here gives each day its own lines.
    return told.splice(0);
  };
  // The wedding on day 17 is announced when it lies after the last day seen and not after the new
  // one. From 15 to 16 it is still ahead, from 16 to 18 it is passed over, and from 18 to 19 it is
  // already behind.
  expect([16, 18, 19].map(toldOn)).toEqual([[], [t('family.wedding.today', { name: 'Ada' })], []]);
});

test('the character sheet names the towns where the family and the betrothed live', () => {
  const maps = {
    // The map id travels in x, so that placeOn gets it back as its first argument and can choose
    // the name.
    pixelOf: (x: number) => ({ x, y: 0 }),
    placeOn: (mapId: number) => ({
      storedName: mapId === 7 ? 'Millford' : 'Ashwell',
      mapTableData: { mapId },
    }),
  };
  const living = { emigrants: [], isDead: () => false };
  const played = new Emitter<[seconds: number]>();
  const clock = { ownMinutes: 0 };
  const world = testWorld({ clock, data: { maps }, living, played, player: testCharacter() });
  const household = new Household(world);
  onTestFinished(() => household.end());
  const son = { id: 'child2', kind: 'child', given: 'Tom', look: 'boy', home: { town: 8, door: 1 } };
  const bond = { with: '7/3.a', name: 'Ada', stage: 'betrothed', wedding: 17 };
  household.section.load({ members: [son], bond, others: [] } as unknown as Json, []);
  // The betrothed come before the members. Ada's town 7 is read from her key 7/3.a, while Tom's
  // town 8 comes from his home.
  expect(household.lines().map(({ value }) => value)).toEqual(['Millford', 'Ashwell']);
});

test.each([
  { type: BUILDING.GeneralStore, until: 21 },
  { type: BUILDING.Tavern, until: 22 },
])('a spouse who has moved in still keeps their shop of type $type until $until:00', ({ type, until }) => {
  const [town, shop, home] = [7, 3, 9];
  // The id 7/3.1 holds the old town, the shop and the flat behind its counter. The flat must be a
  // whole number for the keeper to keep that place.
  const ada = { id: `${town}/${shop}.1`, kind: 'resident', given: 'Ada', job: 'keeper', movedIn: true };
  const places = { home: { town, door: home }, work: { town, building: shop } };
  const [keeper] = residentOf({ ...ada, ...places } as FamilyMember, town);
  const types = new Map([
    [shop, type],
    [home, BUILDING.House1],
  ]);
  const living = new LivingTown({ types, doors: new Map(), orderHall: 0 }, [keeper!]);
  const at = (hour: number) => living.buildingOf(keeper!, hour * 60, false);
  // The closing hour itself no longer counts as work: a general store's keeper is in the shop at
  // 20 and at home at 21.
  expect([at(12), at(until - 1), at(until), at(3)]).toEqual([shop, shop, home, home]);
  expect(keeper!.place).toEqual({ building: shop, flat: 1 });
});

test('the home of a spouse is open at night, the lodging of a child is not', () => {
  // Household splits 7/5.a into town and name before it asks, so Eve is dead under the name 5.a.
  const living = { emigrants: [], isDead: (_: number, id: string) => id === '5.a' };
  const played = new Emitter<[seconds: number]>();
  const world = testWorld({ clock: { ownMinutes: 0 }, living, played, player: testCharacter() });
  const household = new Household(world);
  onTestFinished(() => household.end());
  const at = (door: number) => ({ town: 7, door });
  const members = [
    { id: '7/3.a', kind: 'resident', given: 'Ada', look: 'northWomanA', partner: 'player', home: at(3) },
    { id: 'child2', kind: 'child', given: 'Tom', look: 'northManA', home: at(4), visits: at(3) },
    { id: '7/5.a', kind: 'resident', given: 'Eve', look: 'northWomanA', partner: 'player', home: at(5) },
  ];
  household.section.load({ members, bond: null, others: [] } as unknown as Json, []);
  // With this answer houses are locked unless the household opens them.
  world.doors.admits.answer('openingHours', () => ({ why: 'locked' }));
  const site = (key: number, mapId = 7) =>
    ({ key, location: { mapTableData: { mapId } } }) as unknown as BuildingSite;
  const isOpen = (house: BuildingSite) =>
    world.doors.refusal(house) === null && world.homes.isOfFamily.first(house) === true;
  // Ada lives behind door 3. Tom's door 4 stays shut because he visits elsewhere, Eve behind door
  // 5 is dead, and door 3 of town 8 belongs to another town.
  expect([site(3), site(4), site(5), site(3, 8)].map(isOpen)).toEqual([true, false, false, false]);
});

test('the betrothed stay at home, where the wedding can be held', () => {
  // Nine days of talk are more than the two that courting requires, so the topics are not held
  // back.
  const living = { emigrants: [], isDead: () => false, daysSpoken: () => 9 };
  const played = new Emitter<[seconds: number]>();
  const world = testWorld({ clock: { ownMinutes: 0 }, living, played, player: testCharacter() });
  const household = new Household(world);
  onTestFinished(() => household.end());
  const bond = { with: '7/3.a', name: 'Ada', stage: 'betrothed', favour: 6, asked: 10, wedding: 17 };
  household.section.load({ members: [], bond, others: [] } as unknown as Json, []);
  const person = (id: string) =>
    ({ who: { id, job: 'hand' }, scene: { location: { mapTableData: { mapId: 7 } } } }) as StandingPerson;
  // The town 7 and the id 3.a make the key 7/3.a, which is that of the bond; 3.b has no tie to the
  // player.
  expect(['3.a', '3.b'].map((id) => household.staysHome(person(id)))).toEqual([true, false]);
  const topics = world.talk.topics.all(person('3.a')).flat();
  expect(topics.map(({ label }) => label)).toEqual([t('family.topic.wedding'), t('family.come')]);
});
