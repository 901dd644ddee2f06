/*
 * Reports the same bear's death with different killers and reads the mark that this leaves on it.
 */
import { expect, it } from 'vitest';
import { FOE } from '../../core/codes/foes';
import { Emitter } from '../../core/emitter';
import { testFight } from '../../scenes/foes/testFights';
import type { Fights } from '../fights/fights';
import { testWorld } from '../testWorld';
import { Hunting } from './hunting';
import type { Work } from './work';

it('an animal can be skinned if the player or a companion killed it', () => {
  const { add } = testFight();
  const world = testWorld({ played: new Emitter() });
  new Hunting(world, {} as Fights, { registerToolUse: () => {} } as unknown as Work);
  const [bear, friend, guard] = [FOE.GrizzleyBear, FOE.Knight, FOE.Knight].map((id, x) => add(id, x, 5));
  friend!.ai.companion = 'armed';
  // The handler sets `isGame` afresh at each death, so one bear serves all three cases. The guard
  // is a knight like the friend, but has no `companion`, so his kill doesn't count.
  const isGame = (byPlayer: boolean, killer = guard!) => {
    world.events.foeDied.emit(bear!, byPlayer, killer);
    return bear!.isGame;
  };
  expect([isGame(true), isGame(false, friend), isGame(false)]).toEqual([true, true, false]);
});
