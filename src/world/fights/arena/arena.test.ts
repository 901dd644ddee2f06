import { expect, it, vi } from 'vitest';
import { Emitter } from '../../../core/emitter';
import { testCharacter } from '../../../rules/testCharacter';
import { ARENA_KEY } from '../../../scenes/arena/arenaPlan';
import { testWorld } from '../../testWorld';
import type { TownServices } from '../../towns/townServices';
import type { Fights } from '../fights';
import { Arena } from './arena';

it.each([
  ['begins again', ARENA_KEY, 1],
  ['is over for a player who is elsewhere', 0, 0],
])('a bout in the middle of which the game was saved %s', async (_, savedAs, bouts) => {
  const played = new Emitter<[seconds: number]>();
  const mark = { position: [0, 0, 0], yaw: 0, what: { kind: 'quest' } } as const;
  const world = testWorld({
    player: testCharacter(),
    body: { pos: [0, 0, 0], eye: [0, 0, 0] },
    controller: { left: new Emitter(), inner: { plan: { savedAs }, markers: () => [mark, mark] } },
    played,
    playAt: () => {},
  });
  const ai = { struckBy: () => {} };
  const add = vi.fn(() => ({ dead: false, yielded: false, ai, entity: { name: 'Rat' } }));
  const stage = {
    random: () => 0.5,
    life: { over: false },
    stage: { art: { showArchives: async () => {} } },
    prepare: async () => {},
    add,
  };
  const services = { counters: new Map() } as unknown as TownServices;
  const arena = new Arena(world, { stage, player: {} } as unknown as Fights, services);
  arena.section.load({ progress: {}, fights: true, term: null });
  for (let step = 0; step < 3; step++) {
    played.emit(0.1);
    await new Promise((resolve) => setTimeout(resolve));
  }
  expect(add).toHaveBeenCalledTimes(bouts);
  expect(arena.section.write()).toMatchObject({ fights: bouts > 0 });
});
