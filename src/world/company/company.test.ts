import { expect, test } from 'vitest';
import { Emitter } from '../../core/emitter';
import type { SaveSection } from '../../core/saveSection';
import { SaveSections } from '../../systems/saves/saveSections';
import type { Fights } from '../fights/fights';
import { testWorld } from '../testWorld';
import type { Fellow } from './companion';
import { Company } from './company';

const friend = { id: 'a', name: 'Orla', look: 'guard', gender: 'female', seed: 4 } as unknown as Fellow;

function onTheRoad() {
  const world = testWorld({ clock: { ownMinutes: 100 }, player: { level: 3 }, played: new Emitter() });
  return { world, company: new Company(world, {} as Fights) };
}

test('a companion who leaves and returns is healthy, whatever an old save says', () => {
  const { company } = onTheRoad();
  const downSince = () => (company.section.write() as { a?: { down: number | null } }).a?.down;
  company.section.load({ a: { level: 3, health: 0, down: 90 } });
  company.keep('friends', [friend]);
  expect(downSince()).toBe(90);
  company.keep('friends', []);
  company.keep('friends', [friend]);
  expect(downSince()).toBeNull();
});

test.each([true, false])(
  'companions keep their health from the save; company section loaded first: %s',
  (isFirst) => {
    const { company } = onTheRoad();
    const friends: SaveSection = {
      key: 'friends',
      moments: {},
      write: () => null,
      load: () => {},
      loaded: () => company.keep('friends', [friend]),
    };
    const sections = new SaveSections();
    for (const one of isFirst ? [company.section, friends] : [friends, company.section])
      sections.register(one);
    const saved = { a: { level: 3, health: 0.5, down: null } };
    sections.load({ [company.section.key]: saved });
    expect(company.section.write()).toEqual(saved);
  },
);

test('a wounded companion keeps the player from leaving and sleeping', () => {
  const { world, company } = onTheRoad();
  const whyNot = () => [world.doors.barredIn.first(), company.restRefusal];
  company.keep('friends', [friend]);
  expect(whyNot()).toEqual([null, null]);
  company.keep('friends', []);
  company.section.load({ a: { level: 3, health: 0, down: 90 } });
  company.keep('friends', [friend]);
  expect(whyNot()).toEqual([expect.stringContaining('leave Orla'), expect.stringContaining('Orla lies')]);
});
