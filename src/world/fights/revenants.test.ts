import { expect, test } from 'vitest';
import { FOE } from '../../core/codes/foes';
import { Emitter } from '../../core/emitter';
import { testCharacter } from '../../rules/testCharacter';
import { testFight } from '../../scenes/foes/testFights';
import { testWorld } from '../testWorld';
import type { Fights } from './fights';
import { Revenants } from './revenants';

test.each([
  { ending: 'is slain at once', slain: true, defeated: true },
  { ending: 'gets away', slain: false, defeated: false },
])('whoever fells two friends of the player is one foe to remember; it $ending', ({ slain, defeated }) => {
  const player = testCharacter();
  const world = testWorld({
    player,
    controller: { mode: 'exterior', entered: new Emitter(), left: new Emitter() },
    played: new Emitter(),
    departing: new Emitter(),
    clock: { ownMinutes: 0 },
  });
  const { foeDied } = world.events;
  new Revenants(world, {} as Fights);
  const { add } = testFight();
  const [orc, ...friends] = [add(FOE.Orc, 0, 5), add(FOE.Knight, 1, 5), add(FOE.Knight, 2, 5)];
  for (const friend of friends) {
    friend.ai.ourSide = true;
    foeDied.emit(friend, false, orc!);
  }
  if (slain) foeDied.emit(orc!, true, null);
  expect(player.revenants).toMatchObject([{ mobileType: FOE.Orc, defeated }]);
});
