/*
 * Counts the fighters that a seated spectator sees as other players come and go. Simulated seconds
 * drive the pauses between bouts, while real timer turns let the asynchronous start of a bout
 * finish.
 */
import { expect, it } from 'vitest';
import { seededRandom } from '../../../core/random';
import type { Vec3 } from '../../../core/units';
import { testWorld } from '../../testWorld';
import type { Fights } from '../fights';
import type { ArenaHouse } from './arenaHouse';
import { Stands } from './stands';

it('spectators see no other fighters while players duel on the sand', async () => {
  const foes: object[] = [];
  const duellist = { feet: [3, 0, 4] as Vec3 };
  const stage = {
    random: seededRandom(1),
    life: { over: false },
    stage: { art: { showArchives: async () => {} } },
    otherPlayers: [] as (typeof duellist)[],
    prepare: async () => {},
    add: (entity: object) => {
      const foe = { entity, ai: { struckBy: () => {} } };
      foes.push(foe);
      return foe;
    },
    remove: (foe: object) => foes.splice(foes.indexOf(foe), 1),
  };
  // One spectator, 3 m above the sand and 1 m from the player, is enough for the first update to
  // seat them.
  const scene = { flats: () => [{ position: [12, 3, 1] }] };
  const house = {
    scene,
    // The marks lie at z 0 and 14, so the sand counts as 10 m around z 7.
    mark: (_: unknown, side: number) => ({ position: [0, 0, side * 14], yaw: 0 }),
  } as unknown as ArenaHouse;
  // Without a seat pose, the next update would make the player leave.
  const control = { camera: { yaw: 0 }, sitter: { seatPose: () => ({}) } };
  const world = testWorld({
    control,
    body: { pos: [12, 3, 0], eye: [12, 4, 0] },
    controller: { changing: false },
    playAt: () => {},
    sitDown: () => {},
  });
  const stands = new Stands(world, { stage, player: {} } as unknown as Fights, house);
  const pass = async () => {
    for (let second = 0; second < 20; second++) {
      stands.update(1);
      await new Promise((resolve) => setTimeout(resolve));
    }
    return foes.length;
  };
  expect(await pass()).toBe(2);
  stage.otherPlayers = [duellist, { feet: [-2, 0, 9] }];
  expect(await pass()).toBe(0);
  // The other one is in the stands.
  stage.otherPlayers = [duellist, { feet: [14, 3, 7] }];
  // The 12 second pause fits into the 20 updates, so a new pair has entered.
  expect(await pass()).toBe(2);
});
