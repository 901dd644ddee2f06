import { expect, it } from 'vitest';
import { readSaved } from '../../core/schema';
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
  expect(found(other!, iron!, broken(steel!))).toEqual([null, iron]);
});

it('reads quick slots from any save', () => {
  const saved = readSaved(
    SAVED_QUICK_SLOTS,
    [{ spell: 'Light' }, { item: 'x' }, 7, { item: 83, name: 'Cure' }],
    [],
  );
  const slots = quickSlotsOf(saved ?? []);
  expect(slots).toEqual([{ spell: 'Light' }, null, null, { item: 83, name: 'Cure' }, ...Array(6).fill(null)]);
});
