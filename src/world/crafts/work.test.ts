import { expect, test, vi } from 'vitest';
import { Emitter } from '../../core/emitter';
import { GentleClicks } from '../../rules/crafts/minigames/gentle';
import { makeByName } from '../../rules/items/makeItem';
import { testCharacter } from '../../rules/testCharacter';
import { testWorld } from '../testWorld';
import { Work } from './work';

vi.mock('../../ui/crafts/reticleHand', () => ({ ReticleHand: class {} }));

test('pressing the quick key of a tool again does not start the work from the beginning', () => {
  const world = testWorld({
    player: testCharacter(),
    controller: { entered: new Emitter(), left: new Emitter() },
    departing: new Emitter(),
    played: new Emitter(),
    lookedAt: () => null,
  });
  const work = new Work(world, null as never);
  const begin = vi.fn(() => {
    work.gathering.begin({ hand: new GentleClicks(''), at: [0, 0, 0], up: 0, done: () => {} });
    return 'begun';
  });
  work.registerToolUse('fishing', begin);
  const press = () => world.crafts.useTool.first(makeByName('Fishing-Net'));
  expect([press(), press()]).toEqual(['begun', '']);
  expect(begin).toHaveBeenCalledTimes(1);
});
