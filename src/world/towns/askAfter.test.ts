import { expect, test } from 'vitest';
import { BUILDING } from '../../core/codes/places';
import { LivingTown } from '../../life/towns/livingTown';
import type { Resident } from '../../life/towns/residents';
import type { BuildingSite, StandingPerson } from '../../scenes/scene';
import { t } from '../../text/textManager';
import { testWorld } from '../testWorld';
import { askAfter } from './askAfter';

test('people send the player to a shopkeeper at work, but to a hired hand at home, as no customer sees them', () => {
  const [shop, home] = [3, 9];
  const keeper = { id: 'keeper', name: 'Anna', job: 'keeper', seed: 1, home: shop, work: shop } as Resident;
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
  const asked = askAfter(world, { nameSeed: 8 } as StandingPerson, (key) => `Door ${key}.`).topics!();
  expect(asked.map(({ answer }) => answer?.('normal'))).toEqual([
    t('talk.person.work', { place: 'The Scales', way: `Door ${shop}.` }),
    t('talk.person.busy', { place: 'The Scales', way: `Door ${home}.` }),
  ]);
});
