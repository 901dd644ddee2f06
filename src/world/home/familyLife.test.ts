/*
 * Checks how a spouse's death and her waiting with a quest limit moves between homes. Both tests
 * join a real Household and FamilyLife over a test world with stubbed towns, and load the family
 * as a save section. The first then reports a house as gone, the second collects the talk topics
 * of the spouse.
 */
import { expect, onTestFinished, test } from 'vitest';
import { Emitter } from '../../core/emitter';
import type { Json } from '../../core/saveSection';
import type { HomeRecord } from '../../rules/property/homes';
import { testCharacter } from '../../rules/testCharacter';
import type { StandingPerson } from '../../scenes/scene';
import { testWorld } from '../testWorld';
import type { Holdings } from '../towns/holdings';
import { Household } from '../towns/household';
import { FamilyLife } from './familyLife';

/**
 * The door is the same for each house, so two of them differ by their town alone.
 */
const house = (mapId: number): HomeRecord => ({ region: mapId, mapId, buildingKey: 3, location: '' });

test.each([
  { where: 'to the old home', homes: [] },
  { where: 'to another house', homes: [house(8)] },
])('a spouse who was killed is still dead when the family moves $where on the same day', ({ homes }) => {
  const living = {
    emigrants: [],
    // The death is known in town 9 only. If the move changed her home, the question would go to
    // another town, and she would be alive again.
    isDead: (town: number, id: string) => town === 9 && id === 'kin:7/1.a',
    join: () => {},
    moveAway: () => {},
  };
  const world = testWorld({
    played: new Emitter<[seconds: number]>(),
    clock: { ownMinutes: 0 },
    living,
    player: testCharacter(),
  });
  const household = new Household(world);
  const gone = new Emitter<[home: HomeRecord]>();
  const family = new FamilyLife(world, household, { homes, gone } as unknown as Holdings, () => {});
  // Runs after a failed expectation too, so no subscription outlives its test.
  onTestFinished(() => {
    family.end();
    household.end();
  });
  const ada = { id: '7/1.a', kind: 'resident', given: 'Ada', look: 'northWomanA', partner: 'player' };
  const members = [{ ...ada, home: { town: 9, door: 3 }, movedIn: true }];
  // She has no `died` day, and `played` never fires, so the family has not noted her death yet.
  household.section.load({ members, bond: null, others: [] } as unknown as Json, []);
  // Town 9 and door 3 match her home, so the move out really begins: to house 8 if there is one,
  // else to her old home.
  gone.emit(house(9));
  expect(household.isDead('7/1.a')).toBe(true);
});

test.each([false, true])('a wife cannot be asked to move house while she waits with a quest: %s', (waits) => {
  const world = testWorld({
    played: new Emitter<[seconds: number]>(),
    clock: { ownMinutes: 0 },
    living: { emigrants: [], isDead: () => false, awaitsPlayer: () => waits },
    player: testCharacter(),
  });
  const household = new Household(world);
  const holdings = { homes: [house(8)], gone: new Emitter<[home: HomeRecord]>() };
  const family = new FamilyLife(world, household, holdings as unknown as Holdings, () => {});
  onTestFinished(() => {
    family.end();
    household.end();
  });
  const ada = { id: '7/1.a', kind: 'resident', given: 'Ada', look: 'northWomanA', partner: 'player' };
  // Topics are offered only to the member named in `with`; without this bond the list would be
  // empty in both cases.
  const bond = { with: '7/1.a', name: 'Ada', stage: 'wed', favour: 9, asked: 0, wedding: 0 };
  household.section.load({ members: [ada], bond, others: [] } as unknown as Json, []);
  // Person 1.a in town 7 has to be recognised as member 7/1.a.
  const person = { who: { id: '1.a', seed: 5 }, scene: { location: { mapTableData: { mapId: 7 } } } };
  const topics = world.talk.topics.all(person as StandingPerson).flat();
  // The case without a quest shows that the topic does appear, so its absence in the other case
  // means something.
  expect(topics.some(({ label }) => label.startsWith('Come and live'))).toBe(!waits);
});
