/*
 * Drives Friends through its edges, with mocks for the company and the people living in town.
 * Friends are brought in by loading the saved section or by answering a talk topic, and the
 * outcome is read from the latest call to company.keep, from recordDeath or from the answer text.
 * Each test calls begin for its own set of mocks, so nothing carries over unless a test passes the
 * written section on itself.
 */
import { expect, test, vi } from 'vitest';
import { Emitter } from '../../core/emitter';
import type { MutableVec3, Vec3 } from '../../core/units';
import type { Resident } from '../../life/towns/residents';
import type { Creature } from '../../scenes/people/creatures';
import type { StandingPerson } from '../../scenes/scene';
import { Talk } from '../subjects/talk';
import { testWorld } from '../testWorld';
import type { Household } from '../towns/household';
import type { Fellow } from './companion';
import type { Company } from './company';
import { Friends } from './friends';

const orla = { town: 3, res: { id: '9.1', name: 'Orla', job: 'hand', look: 'guard' } };
const piers = { town: 3, res: { id: '9.2', name: 'Piers', job: 'hand', look: 'guard' } };

function begin(bodies: readonly Partial<Creature>[] = []) {
  const living = {
    moveAway: () => {},
    emigrants: [],
    recordDeath: vi.fn(),
    standing: () => 'friend' as const,
    awaitsPlayer: () => false,
  };
  const talk = new Talk();
  const company = { lost: new Emitter<[who: Fellow]>(), keep: vi.fn() };
  const controller = { scene: { stage: { creatures: { all: bodies as Creature[] } } } };
  // Returns a copy of the point without any shift, so a starting place can be compared with the
  // exact coordinates given.
  const origin = { follow: (point: Vec3) => (): MutableVec3 => [...point] };
  const world = testWorld({ talk, living, controller, origin });
  const friends = new Friends(
    world,
    company as unknown as Company,
    { staysHome: () => false } as unknown as Household,
  );
  // Argument 1 of keep is the full list of fellows. The result is undefined as long as keep has
  // not been called.
  const along = () => company.keep.mock.lastCall?.[1].map(({ name }: Fellow) => name);
  return { friends, company, living, talk, along };
}

test('a friend who dies as a companion stays dead and is listed as fallen after loading', () => {
  const first = begin();
  first.friends.section.load([orla, piers]);
  // Friends recognises its own fellow by town and resident id joined with a slash, so this is
  // Orla.
  first.company.lost.emit({ id: '3/9.1' } as Fellow);
  expect(first.living.recordDeath).toHaveBeenCalledWith(3, '9.1');
  const later = begin();
  later.friends.section.load(first.friends.section.write());
  // Loading only fills the lists. This second step hands the living friends to the company, and
  // without it there would be no call for along to read.
  later.friends.section.loaded?.();
  expect(later.along()).toEqual(['Piers']);
  expect(later.friends.fallen()).toEqual([{ label: 'Orla', note: 'Fell fighting at your side.' }]);
});

test.each([
  ['child', /"Not today\."/],
  ['elder', /way to the door/],
  ['keeper', /who does my work/],
])('a %s who is asked to come along refuses in their own way', (job, answer) => {
  const { talk } = begin();
  const who = { id: '9.3', name: 'Bryn', job };
  const person = { who, scene: { location: { mapTableData: { mapId: 3 } } } };
  const [topic] = talk.topics.all(person as unknown as StandingPerson).flat();
  expect(topic?.answer?.('normal')).toMatch(answer);
});

test('a friend who was asleep starts beside the bed', () => {
  const who = orla.res as unknown as Resident;
  // The body must hold the same resident object as the conversation, because it is matched by
  // identity. Its feet differ from the position below, which shows which of the two is used.
  const { company, talk } = begin([{ living: { res: who, town: null! }, feet: [2, 0, 1] }]);
  const scene = { location: { mapTableData: { mapId: 3 } } };
  const [topic] = talk.topics.all({ who, scene, position: [3, 0.5, 1] } as unknown as StandingPerson).flat();
  topic?.answer?.('normal');
  expect(company.keep.mock.lastCall?.[1][0].beginsAt()).toEqual([2, 0, 1]);
});
