/*
 * Plays whole bouts on a fake stage that reuses one opponent object, so a test can set the outcome
 * through its flags and read back what was removed or thrown. `begin` has to be awaited first,
 * because `lose` and `update` end nothing without a bout.
 */
import { expect, it } from 'vitest';
import { FOE } from '../../../core/codes/foes';
import type { ItemRecord } from '../../../rules/items/item';
import { testCharacter } from '../../../rules/testCharacter';
import { testWorld } from '../../testWorld';
import type { Fights } from '../fights';
import type { ArenaHouse } from './arenaHouse';
import { Sand } from './sand';

/** The sand with an opponent, in front of a crowd without mercy. */
function openSand() {
  const player = testCharacter();
  const ai = { struckBy: () => {} };
  const foe = { dead: false, yielded: false, stance: 'free', ai, entity: { name: 'Warrior' } };
  const foes: (typeof foe)[] = [];
  const thrown: string[] = [];
  const stage = {
    // At popularity 0 the crowd pardons below 0.5, so 0.99 gives the verdict "kill".
    random: () => 0.99,
    life: { over: false },
    stage: { art: { showArchives: async () => {} } },
    piles: { seedPile: ([{ name }]: readonly [ItemRecord]) => thrown.push(name) },
    prepare: async () => {},
    add: () => {
      foes.push(foe);
      return foe;
    },
    // Killing leaves the body in `foes`; only `remove` takes it out.
    kill: () => (foe.dead = true),
    remove: () => foes.pop(),
  };
  const house = { scene: {}, mark: () => ({ position: [0, 0, 0], yaw: 0 }) } as unknown as ArenaHouse;
  const world = testWorld({ player, body: { pos: [0, 0, 0], eye: [0, 0, 0] }, playAt: () => {} });
  return { sand: new Sand(world, { stage, player } as unknown as Fights, house), foe, foes, thrown };
}

it.each([
  ['spares him', 'leaves'],
  ['does nothing', 'yielded'],
])('a keeper kills a beaten man whom the crowd wants dead if the player %s', async (_, stance) => {
  const { sand, foe, foes } = openSand();
  await sand.begin(FOE.Warrior, 1, () => {}, { defied: () => {}, drawn: () => {} });
  foe.yielded = true;
  sand.update(1);
  foe.stance = stance;
  // "leaves" settles the verdict on the next update, "yielded" only once the 12 seconds have run
  // out.
  while (!foe.dead && foes.length > 0) sand.update(1);
  // Still one foe, because the crowd's kill restarts the 12 seconds before the body is cleared.
  expect([foe.dead, foes.length]).toEqual([true, 1]);
});

it('every defeat in a row counts, and the crowd throws refuse in the end', async () => {
  const { sand, foes, thrown } = openSand();
  const ends: boolean[] = [];
  for (let bout = 0; bout < 4; bout++) {
    // Keeps only the last bout's throws, made at a mood of about 0.8 and a popularity of about
    // -0.8.
    thrown.length = 0;
    await sand.begin(FOE.Warrior, 1, (won) => ends.push(won));
    sand.lose();
  }
  expect([ends, foes.length]).toEqual([[false, false, false, false], 0]);
  expect(thrown.length).toBeGreaterThan(3);
  expect(thrown).not.toContain('Red Flowers');
});
