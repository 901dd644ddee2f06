import { expect, test } from 'vitest';
import { Emitter } from '../../core/emitter';
import type { Fights } from '../fights/fights';
import type { WorldRuntime } from '../worldRuntime';
import type { Fellow } from './companion';
import { Company } from './company';

test('whoever comes along again has recovered from what an old save tells of them', () => {
  const world = {
    clock: { ownMinutes: 100 },
    player: { level: 3 },
    played: new Emitter(),
    hooks: { party: [], barredIn: { add: () => {} }, keptUp: { add: () => {} }, foeDied: new Emitter() },
  } as unknown as WorldRuntime;
  const company = new Company(world, {} as Fights);
  const friend = { id: 'a', name: 'Orla', look: 'guard', gender: 'female', seed: 4 } as unknown as Fellow;
  const downSince = () => (company.section.write() as { a?: { down: number | null } }).a?.down;
  company.section.load({ a: { level: 3, health: 0, down: 90 } });
  company.keep('friends', [friend]);
  expect(downSince()).toBe(90);
  company.keep('friends', []);
  company.keep('friends', [friend]);
  expect(downSince()).toBeNull();
});
