import { expect, test, vi } from 'vitest';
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

test('what a player wants of a shared chest waits until the host has allowed to open it', () => {
  writeSetting('Gameplay', 'QuickLoot', true);
  const pressed = new Map<string, () => void>();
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
  const pile = { items: ['Dagger', 'Torch', 'Bandage'].map(makeByName) } as never;
  const fights = { stage: { piles: { pileOf: () => pile } } } as unknown as Fights;
  const loot = new QuickLoot(world, fights, null as never, () => {});
  // The chest is only asked for: the answer comes later.
  aimed.emit({ thing: { kind: 'loot', use: () => {} } }, true);
  expect(loot.openWindow()).toBe(true);
  expect(loot.take(pile, () => {})).toBe(false);
  pressed.get('takeAll')!();
  expect(loot.take(pile, () => {})).toBe(true);
  expect(player.items.map(({ name }) => name)).toEqual(['Iron Dagger', 'Torch', 'Bandage']);
  writeSetting('Gameplay', 'QuickLoot', false);
  vi.restoreAllMocks();
});
