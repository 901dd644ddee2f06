/*
 * Checks quick looting from the outside: what the keys do while the player looks at a pile or a
 * wagon. `lookAt` switches the setting on, catches the key handlers in place of real input, and
 * then reports a thing as aimed at. The tests press `takeAll` through the caught handler and call
 * `openWindow` and `take` as the player's windows do.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { Emitter } from '../../core/emitter';
import { makeByName } from '../../rules/items/makeItem';
import { testCharacter } from '../../rules/testCharacter';
import { input } from '../../systems/input/input';
import { writeSetting } from '../../systems/settings/settings';
import type { Fights } from '../fights/fights';
import { testWorld } from '../testWorld';
import { QuickLoot } from './quickLoot';

vi.mock('../../ui/hud/lootList', () => ({
  LootList: class {
    show() {}
    end() {}
  },
}));

/**
 * Quick looting by a player who looks at a thing; `pile` is what lies in it, null for a wagon. Those who are `held` by a
 * spell cannot touch anything.
 */
function lookAt(use: () => void, pile: object | null, held = false) {
  writeSetting('Gameplay', 'QuickLoot', true);
  const pressed = new Map<string, () => void>();
  // Has to be in place before QuickLoot is constructed, or its handlers would be bound to the real
  // input.
  vi.spyOn(input, 'onPressed').mockImplementation((action, act) => {
    pressed.set(action, act as () => void);
    return () => {};
  });
  const player = testCharacter({ items: [] });
  const aimed = new Emitter<[unknown, boolean]>();
  const world = testWorld({
    player,
    events: { aimed: aimed as never, looted: new Emitter() },
    played: new Emitter(),
  });
  world.sea.steers.answer('helm', () => false);
  world.sea.atGuns.answer('gunDeck', () => false);
  // Stands in for the rule that decides about touching: for a held player the thing is simply
  // never used.
  world.hands.touch.answer('thieving', (thing) => {
    if (!held) thing.use();
  });
  const fights = { stage: { piles: { pileOf: () => pile } } } as unknown as Fights;
  const loot = new QuickLoot(world, fights, null as never, () => {});
  // Sent after construction, as an emitter reaches only those who already listen.
  aimed.emit({ thing: { kind: 'loot', use } }, true);
  return { loot, player, takeAll: () => pressed.get('takeAll')!() };
}

afterEach(() => {
  // The setting outlives a test, unlike the spies' own world, so it is put back by hand.
  writeSetting('Gameplay', 'QuickLoot', false);
  vi.restoreAllMocks();
});

test('what a player wants of a shared chest waits until the host has allowed to open it', () => {
  const pile = { items: ['Dagger', 'Torch', 'Bandage'].map(makeByName) } as never;
  // The chest is only asked for: the answer comes later.
  const { loot, player, takeAll } = lookAt(() => {}, pile);
  expect(loot.openWindow()).toBe(true);
  // After `openWindow` the pile is meant for the window, so `take` declines it. Once `takeAll` is
  // pressed, the same call accepts the pile and empties it into the pack.
  expect(loot.take(pile, () => {})).toBe(false);
  takeAll();
  expect(loot.take(pile, () => {})).toBe(true);
  expect(player.items.map(({ name }) => name)).toEqual(['Iron Dagger', 'Torch', 'Bandage']);
});

test.each([
  ['opens a wagon, which has no pile', null, false, 1],
  ['does not open a wagon for a paralysed player', null, true, 0],
  ['does not open a chest for a paralysed player', { items: [makeByName('Torch')] }, true, 0],
])('the key that takes everything %s', (_, pile, held, times) => {
  const open = vi.fn();
  // Only the calls of `use` are counted, as nothing here answers by opening a pile.
  lookAt(open, pile, held).takeAll();
  expect(open).toHaveBeenCalledTimes(times);
});
