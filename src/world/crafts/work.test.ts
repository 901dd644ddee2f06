/*
 * Runs Gathering and Work in a partial world whose events the tests fire by hand, and checks how a
 * change of shape, the carrying setting and a repeated key press affect work and goods. The first
 * test uses Gathering directly; the others get a fresh world and Work from atWork. Settings
 * outlive a test, so the one that writes a setting also restores it.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { Emitter } from '../../core/emitter';
import { GentleClicks } from '../../rules/crafts/minigames/gentle';
import { makeByName } from '../../rules/items/makeItem';
import { templateNamed } from '../../rules/items/templates';
import { createLycanthropyCurse, morphSelf } from '../../rules/magic/lycanthropy';
import { testCharacter } from '../../rules/testCharacter';
import { writeSetting } from '../../systems/settings/settings';
import { testWorld } from '../testWorld';
import { Gathering } from './gathering';
import { Work } from './work';

vi.mock('../../ui/crafts/reticleHand', () => ({
  ReticleHand: class {
    show() {}
  },
}));

test('a player who turns into a beast stops working', () => {
  const player = testCharacter();
  const played = new Emitter<[number]>();
  const world = testWorld({
    player,
    body: { pos: [0, 0, 0] },
    control: { camera: { position: [0, 1.6, 0], yaw: 0, pitch: 0, fieldOfView: 1 } },
    controller: { left: new Emitter() },
    departing: new Emitter(),
    played,
  });
  const interrupted = vi.fn();
  const hand = new GentleClicks('');
  new Gathering(world, null as never).begin({ hand, at: [0, 0, 1], up: 0, done: () => {}, interrupted });
  played.emit(0.1);
  // The tick before the change shows that an ordinary tick does not interrupt, so the later call
  // must come from the transformation.
  expect(interrupted).not.toHaveBeenCalled();
  createLycanthropyCurse(player, 'werewolf', 0);
  morphSelf(player, 0, true);
  played.emit(0.1);
  expect(interrupted).toHaveBeenCalledOnce();
});

function atWork() {
  const world = testWorld({
    player: testCharacter(),
    clock: { worldMinutes: 0 },
    controller: { entered: new Emitter(), left: new Emitter() },
    departing: new Emitter(),
    played: new Emitter(),
    lookedAt: () => null,
  });
  return { world, work: new Work(world, null as never) };
}

test.each([true, false])(
  'gathered wood burns and herbs go into the cauldron, carried or not: %s',
  (carries) => {
    writeSetting('Gameplay', 'CarryGoods', carries);
    // Registered before the expectations, so the setting is restored even if one of them fails.
    onTestFinished(() => writeSetting('Gameplay', 'CarryGoods', true));
    const { world, work } = atWork();
    const [log, sage] = ['Pine Log', 'Sage'].map((name) => templateNamed(name).index) as [number, number];
    for (const index of [log, sage]) work.gain('herbalism', [{ index, count: 1, fine: 0 }], 1);
    // Only one log was gained: the first call burns it and the second finds none. The sage must
    // remain, whether gathered() answers with the bag or the Stores.
    expect([work.burnGathered([log]), work.burnGathered([log])]).toEqual([true, false]);
    expect([...world.crafts.gathered().keys()]).toEqual([sage]);
  },
);

test('pressing the quick key of a tool again does not start the work from the beginning', () => {
  const { world, work } = atWork();
  const begin = vi.fn(() => {
    work.gathering.begin({ hand: new GentleClicks(''), at: [0, 0, 0], up: 0, done: () => {} });
    return 'begun';
  });
  work.registerToolUse('fishing', begin);
  const press = () => world.crafts.useTool.first(makeByName('Fishing-Net'));
  // The empty string differs from null: the press was handled, but there is nothing to say because
  // work is under way.
  expect([press(), press()]).toEqual(['begun', '']);
  expect(begin).toHaveBeenCalledTimes(1);
});
