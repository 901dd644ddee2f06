import { expect, it } from 'vitest';
import { FOE } from '../../../core/codes/foes';
import { testCharacter } from '../../../rules/testCharacter';
import { testWorld } from '../../testWorld';
import type { Fights } from '../fights';
import type { ArenaHouse } from './arenaHouse';
import { Sand } from './sand';

it.each([
  ['spares him', 'leaves'],
  ['does nothing', 'yielded'],
])('a keeper kills a beaten man whom the crowd wants dead if the player %s', async (_, stance) => {
  const player = testCharacter();
  const ai = { struckBy: () => {} };
  const foe = { dead: false, yielded: false, stance: 'free', ai, entity: { name: 'Warrior' } };
  const foes = [foe];
  const stage = {
    // The crowd shows no mercy.
    random: () => 0.99,
    life: { over: false },
    stage: { art: { showArchives: async () => {} } },
    piles: { seedPile: () => {} },
    prepare: async () => {},
    add: () => foe,
    kill: () => (foe.dead = true),
    remove: () => foes.pop(),
  };
  const house = { scene: {}, mark: () => ({ position: [0, 0, 0], yaw: 0 }) } as unknown as ArenaHouse;
  const world = testWorld({ player, body: { pos: [0, 0, 0], eye: [0, 0, 0] }, playAt: () => {} });
  const sand = new Sand(world, { stage, player } as unknown as Fights, house);
  await sand.begin(FOE.Warrior, 1, () => {}, { defied: () => {}, drawn: () => {} });
  foe.yielded = true;
  sand.update(1);
  foe.stance = stance;
  while (!foe.dead && foes.length > 0) sand.update(1);
  expect([foe.dead, foes.length]).toEqual([true, 1]);
});
