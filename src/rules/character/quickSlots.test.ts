/*
 * Checks that quick keys keep finding a fitting item while the pack changes. `quickThing` reduces
 * an item to template and name, and `findQuick` looks that up in the player's current items.
 */
import { expect, it } from 'vitest';
import { readSaved } from '../../core/schema';
import { equipItem } from '../items/equip';
import type { ItemRecord } from '../items/item';
import { makeByName } from '../items/makeItem';
import { makePotion, POTIONS } from '../magic/potions';
import { testCharacter } from '../testCharacter';
import { findQuick, quickSlotsOf, quickThing, SAVED_QUICK_SLOTS } from './quickSlots';

const broken = (item: ItemRecord): ItemRecord => ({ ...item, currentCondition: 0, maxCondition: 100 });

it('a quick key finds another blade of the kind once its own is gone, but never another potion', () => {
  const player = testCharacter();
  const [heal, other] = POTIONS.map(({ key }) => makePotion(key));
  const [steel, iron] = ['Steel:Dagger', 'Iron:Dagger'].map((name) => makeByName(name));
  const laid = [heal!, steel!].map(quickThing);
  const found = (...items: ItemRecord[]) => {
    player.items = items;
    return laid.map((thing) => findQuick(player, thing));
  };
  expect(found(other!, heal!, iron!, steel!)).toEqual([heal, steel]);
  // Both daggers share a template and can be worn, so the iron one replaces the broken steel one.
  // A potion fits no equipment slot and needs its exact name, hence null.
  expect(found(other!, iron!, broken(steel!))).toEqual([null, iron]);
});

it('of several blades with the same name, a quick key finds the one that is worn, or else the best', () => {
  const player = testCharacter();
  const [battered, good, used] = [20, 90, 50].map((currentCondition) => ({
    ...makeByName('Steel:Dagger'),
    currentCondition,
  }));
  // The best blade lies in the middle, so taking simply the first or last match would fail.
  player.items = [battered!, good!, used!];
  const key = quickThing(good!);
  expect(findQuick(player, key)).toBe(good);
  // Being worn outranks condition: 50 now beats 90.
  equipItem(player, used!);
  expect(findQuick(player, key)).toBe(used);
});

it('reads quick slots from any save', () => {
  const saved = readSaved(
    SAVED_QUICK_SLOTS,
    [{ spell: 'Light' }, { item: 'x' }, 7, { item: 83, name: 'Cure' }],
    [],
  );
  const slots = quickSlotsOf(saved ?? []);
  // Unreadable entries become null in place, so Cure keeps the fourth slot; six more nulls make
  // ten.
  expect(slots).toEqual([{ spell: 'Light' }, null, null, { item: 83, name: 'Cure' }, ...Array(6).fill(null)]);
});
