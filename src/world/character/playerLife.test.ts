import { expect, it } from 'vitest';
import { MINUTES_PER_DAY, WorldClock } from '../../core/clock';
import { Emitter } from '../../core/emitter';
import { createLycanthropyCurse } from '../../rules/magic/lycanthropy';
import { testCharacter } from '../../rules/testCharacter';
import type { Fights } from '../fights/fights';
import { testWorld } from '../testWorld';
import { PlayerLife } from './playerLife';

it.each([
  ['with a full moon does not starve a lycanthrope', 30, true],
  ['without one does', 23, false],
])('a journey %s: until day %i', (_, day, isWell) => {
  const player = testCharacter();
  const clock = new WorldClock(MINUTES_PER_DAY / 2);
  createLycanthropyCurse(player, 'werewolf', 0);
  const world = testWorld({
    player,
    clock,
    body: { jumped: new Emitter(), landed: new Emitter() },
    played: new Emitter(),
  });
  const life = new PlayerLife(world, {} as Fights);
  life.catchUp();
  clock.advance((day - 0.5) * MINUTES_PER_DAY);
  life.catchUp({ atInns: true });
  expect(player.health === player.maxHealth).toBe(isWell);
  life.end();
});
