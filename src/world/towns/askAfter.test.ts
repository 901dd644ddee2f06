/*
 * Runs the dialogue topic for finding people against small hand-made towns and reads the labels,
 * notes and answers that come out. One test follows the answers down to the wording and the door
 * that is named, the other looks at the list before anybody is asked about. The worlds hold just
 * the parts that these paths read, so a new read in the code under test needs a new part here.
 */
import { expect, test } from 'vitest';
import { BUILDING, CLIMATE } from '../../core/codes/places';
import { LivingTown } from '../../life/towns/livingTown';
import { houseName, type Resident } from '../../life/towns/residents';
import type { BuildingSite, StandingPerson } from '../../scenes/scene';
import { t } from '../../text/textManager';
import { testWorld } from '../testWorld';
import { askAfter } from './askAfter';

test('people send the player to a shopkeeper at work, but to a hired hand at home, as no customer sees them', () => {
  const [shop, home] = [3, 9];
  const keeper = { id: 'keeper', name: 'Anna', job: 'keeper', seed: 1, home: shop, work: shop } as Resident;
  // Works in building 3 but lives in 9, so the two keys show which door an answer points to.
  const hand = { id: 'hand', name: 'Bert', job: 'hand', seed: 2, home, work: shop } as Resident;
  const types = new Map([
    [shop, BUILDING.GeneralStore],
    [home, BUILDING.House1],
  ]);
  const town = new LivingTown({ types, doors: new Map(), orderHall: 0 }, [keeper, hand]);
  const world = testWorld({
    location: () => ({}),
    minutes: () => 11 * 60,
    peopleOf: () => town,
    townHere: () => ({ sites: [{ key: shop }, { key: home }] as BuildingSite[] }),
    buildingName: () => 'The Scales',
    weather: () => 'sunny',
  });
  // The speaker has no resident record, so acquaintance rests on the seeds alone: 8 * 31 + 1 and 8
  // * 31 + 2 must both give a chance below 0.8.
  const asked = askAfter(world, { nameSeed: 8 } as StandingPerson, (key) => `Door ${key}.`).topics!();
  expect(asked.map(({ answer }) => answer?.('normal'))).toEqual([
    t('talk.person.work', { place: 'The Scales', way: `Door ${shop}.` }),
    t('talk.person.busy', { place: 'The Scales', way: `Door ${home}.` }),
  ]);
});

test('people of one name are listed with the place where the player may know them from', () => {
  const [shop, home] = [3, 9];
  const house = (buildingType: number) => ({ data: { buildingType, nameSeed: 4 } });
  const sites = [
    { key: shop, building: house(BUILDING.GeneralStore), location: { mapPixel: { x: 1, y: 1 } } },
    { key: home, building: house(BUILDING.House1), location: { mapPixel: { x: 1, y: 1 } } },
  ] as BuildingSite[];
  // Without `work` the resident is an elder living in building 9; with it, home and work are the
  // same building.
  const resident = (id: string, name: string, work?: number) =>
    ({ id, name, job: work ? 'keeper' : 'elder', seed: 1, home: work ?? home, work }) as Resident;
  const people = [resident('a', 'Daran', shop), resident('b', 'Yazir'), resident('c', 'Daran')];
  const world = testWorld({
    location: () => ({}),
    data: { maps: { getClimateIndex: () => CLIMATE.Desert } },
    peopleOf: () => new LivingTown({ types: new Map(), doors: new Map(), orderHall: 0 }, people),
    townHere: () => ({ sites }),
    buildingName: () => 'The Scales',
  });
  const asked = askAfter(world, { nameSeed: 8 } as StandingPerson, () => '').topics!();
  const house9 = t('quest.house', { family: houseName({ nameSeed: 4 }, home, CLIMATE.Desert).name });
  // Yazir has no note because the name occurs once. The two Darans compare as equal and keep their
  // order, the one from the shop first.
  expect(asked.map(({ label, note }) => [label, note])).toEqual([
    ['Daran', 'The Scales'],
    ['Daran', house9],
    ['Yazir', undefined],
  ]);
});
