import { expect, test, vi } from 'vitest';
import { Emitter } from '../../core/emitter';
import { Talk } from '../subjects/talk';
import { testWorld } from '../testWorld';
import type { Household } from '../towns/household';
import type { Fellow } from './companion';
import type { Company } from './company';
import { Friends } from './friends';

const orla = { town: 3, res: { id: '9.1', name: 'Orla', job: 'hand', look: 'guard' } };
const piers = { town: 3, res: { id: '9.2', name: 'Piers', job: 'hand', look: 'guard' } };

function begin() {
  const living = { emigrants: [], recordDeath: vi.fn() };
  const company = { lost: new Emitter<[who: Fellow]>(), keep: vi.fn() };
  const world = testWorld({ talk: new Talk(), living });
  const friends = new Friends(world, company as unknown as Company, {} as Household);
  const along = () => company.keep.mock.lastCall?.[1].map(({ name }: Fellow) => name);
  return { friends, company, living, along };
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
