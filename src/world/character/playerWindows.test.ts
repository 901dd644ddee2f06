/*
 * Checks what the player's windows do with piles: things dropped on the ground, things put into a
 * chest, and the sound of a lid. `opened` builds a world from stubs, lets the test open one
 * window, and keeps the host object that the replaced `mountEnhancedInventory` was given. Through
 * that host a test plays the part of the inventory, moving an item and then reporting the change.
 * Results are read from the list of piles, the owner of a pile and the sounds recorded.
 */
import { expect, test, vi } from 'vitest';
import { SOUND } from '../../core/codes/sounds';
import { LOOT_ARCHIVE } from '../../core/codes/textures';
import { Emitter } from '../../core/emitter';
import { makeByName } from '../../rules/items/makeItem';
import { DROPPED, putAway, STORED } from '../../rules/items/pack';
import { testCharacter } from '../../rules/testCharacter';
import { CHEST_RECORD, HEAP_RECORD, IN_CHESTS, type ItemPile } from '../../scenes/foes/itemPiles';
import { mountEnhancedInventory } from '../../ui/inventory/enhancedInventory';
import type { InventoryHost } from '../../ui/inventory/useInventory';
import type { Fights } from '../fights/fights';
import { testWorld } from '../testWorld';
import { PlayerWindows } from './playerWindows';

vi.mock('../../ui/inventory/enhancedInventory', () => ({ mountEnhancedInventory: vi.fn() }));
vi.mock('../../ui/hud/lootList', () => ({
  LootList: class {
    show() {}
    end() {}
  },
}));

function opened(open: (windows: PlayerWindows) => void) {
  const player = testCharacter({ items: ['Dagger', 'Torch'].map(makeByName) });
  const piles: Pick<ItemPile, 'items' | 'position'>[] = [];
  const stage = {
    piles: {
      ofOwner: (owner: string) => (owner === DROPPED ? piles : []),
      // `push` returns the new length, so the first pile gives 1 and is read back at index 0.
      seedPile: (items: ItemPile['items']) => piles[piles.push({ items, position: [0, 0, 0] }) - 1],
      // A pile that has left the list answers false, which is how a test makes it vanish under an
      // open window.
      refresh: (pile: ItemPile) => piles.includes(pile),
    },
  };
  const fights = { stage, isBody: () => false, pileName: () => '' };
  const collider = { raycast: () => 0.1 };
  const sounds: number[] = [];
  const world = testWorld({
    player,
    body: { pos: [0, 0, 0] },
    controller: { scene: { stage: { collider }, waterAt: () => null } },
    events: { aimed: new Emitter(), looted: new Emitter() } as never,
    combat: { isPlayerDown: () => false },
    played: new Emitter(),
    sharesLand: false,
    playAt: (sound: number) => sounds.push(sound),
  });
  let host: InventoryHost | null = null;
  vi.mocked(mountEnhancedInventory).mockImplementation((given) => {
    host = given;
    return () => {};
  });
  const facts = { wagonAtHand: () => false };
  open(
    new PlayerWindows(world, fights as unknown as Fights, null!, {} as never, {} as never, facts as never),
  );
  // `open` has to mount the inventory before it returns, as the host is read straight away.
  const { other, changed } = host!;
  const put = () => {
    // Each call moves whatever is first in the pack by then: the dagger, then the torch.
    putAway(player, player.items[0]!, other.items);
    changed();
  };
  return { piles, put, sounds };
}

test('what is dropped is on the ground, even if the pile there has gone while the window was open', () => {
  const { piles, put } = opened((windows) => windows.openInventory());
  put();
  // Emptied in place, as the stage and the test share this array. The window still holds the old
  // pile, so the next change must seed one new pile with both items.
  piles.length = 0;
  put();
  expect(piles.map(({ items }) => items.length)).toEqual([2]);
});

test("a chest keeps the player's things from the moment they are in it", () => {
  const pile = { items: [], owner: IN_CHESTS, label: 'Chest', stuckDir: null } as unknown as ItemPile;
  const { put } = opened((windows) => windows.openPile(pile, () => {}));
  put();
  // The window is still open here: the owner changes with the move, not on closing.
  expect(pile.owner).toBe(STORED);
});

test.each([
  { what: 'a chest', label: 'Chest', record: null, isHeard: true },
  { what: 'the chest of raiders', label: 'Spoils', record: CHEST_RECORD, isHeard: true },
  { what: 'a heap in a dungeon', label: null, record: null, isHeard: false },
  { what: 'the letter of a quest', label: 'Letter', record: HEAP_RECORD, isHeard: false },
])('opening $what plays the sound of a lid: $isHeard', ({ label, record, isHeard }) => {
  const pile = { items: [], archive: LOOT_ARCHIVE, record, label } as unknown as ItemPile;
  const { sounds } = opened((windows) => windows.openPile(pile, () => {}));
  expect(sounds).toEqual(isHeard ? [SOUND.ChestOpen] : []);
});
