import { expect, it } from 'vitest';
import { MINUTES_PER_DAY } from '../../../core/clock';
import { Emitter } from '../../../core/emitter';
import type { Vec3 } from '../../../core/units';
import { beginTerm } from '../../../rules/arena/pit';
import { testCharacter } from '../../../rules/testCharacter';
import { testWorld } from '../../testWorld';
import type { Fights } from '../fights';
import type { ArenaHouse } from './arenaHouse';
import { Keepers } from './keepers';
import { Pit } from './pit';
import type { Sand } from './sand';

const CELL: Vec3 = [0, 0, 0];

it('a cell is locked at night, and open again when its convict is released', () => {
  const player = testCharacter();
  const clock = { ownMinutes: 14 * 60 };
  const entry = { state: 'start', currentLockValue: 0 };
  const toggle = () => {
    entry.state = entry.state === 'start' ? 'end' : 'start';
  };
  let locksWhenLeft: number | null = null;
  const world = testWorld({
    player,
    clock,
    body: { pos: CELL },
    played: new Emitter(),
    controller: {
      leave: async () => {
        locksWhenLeft = entry.currentLockValue;
        return true;
      },
    },
  });
  const spot = { position: CELL, yaw: 0 };
  const scene = {
    marked: () => spot,
    stage: { doors: new Map([['cell', { entry, toggle, position: [2, 0, 0] }]]) },
  };
  const house = { scene, mark: () => ({ position: [30, 0, 0], yaw: 0 }) } as unknown as ArenaHouse;
  const fights = { stage: null } as unknown as Fights;
  const keepers = new Keepers(world, fights, house);
  const pit = new Pit(world, fights, house, { busy: false } as Sand, keepers);
  pit.term = beginTerm(player, 1, clock.ownMinutes);
  pit.update(0.1);
  clock.ownMinutes = 23 * 60;
  pit.update(0.1);
  pit.update(0.1);
  expect(entry.currentLockValue).toBeGreaterThan(0);
  clock.ownMinutes = MINUTES_PER_DAY + 1;
  pit.update(0.1);
  expect(locksWhenLeft).toBe(0);
});
