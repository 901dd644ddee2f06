import { expect, test, vi } from 'vitest';
import { Emitter } from '../../core/emitter';
import type { StandingPerson } from '../../scenes/scene';
import { Talk } from '../subjects/talk';
import { testWorld } from '../testWorld';
import type { Household } from '../towns/household';
import type { Fellow } from './companion';
import type { Company } from './company';
import { Friends } from './friends';

const orla = { town: 3, res: { id: '9.1', name: 'Orla', job: 'hand', look: 'guard' } };
const piers = { town: 3, res: { id: '9.2', name: 'Piers', job: 'hand', look: 'guard' } };

function begin() {
  const living = {
    emigrants: [],
    recordDeath: vi.fn(),
    standing: () => 'friend' as const,
    awaitsPlayer: () => false,
  };
  const talk = new Talk();
  const company = { lost: new Emitter<[who: Fellow]>(), keep: vi.fn() };
  const world = testWorld({ talk, living });
  const friends = new Friends(
    world,
    company as unknown as Company,
    { isKin: () => false } as unknown as Household,
  );
  const along = () => company.keep.mock.lastCall?.[1].map(({ name }: Fellow) => name);
  return { friends, company, living, talk, along };
}

test('a friend who dies as a companion stays dead and is listed as fallen after loading', () => {
  const first = begin();
  first.friends.section.load([orla, piers]);
  first.company.lost.emit({ id: '3/9.1' } as Fellow);
  expect(first.living.recordDeath).toHaveBeenCalledWith(3, '9.1');
  const later = begin();
  later.friends.section.load(first.friends.section.write());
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
