/*
 * Checks that an item can be put on only while the pack still holds it.
 */
import { expect, test } from 'vitest';
import { makeByName } from '../../rules/items/makeItem';
import { removeItems } from '../../rules/online/trade';
import { testCharacter } from '../../rules/testCharacter';
import { wearItem } from './wearItem';

test('what another player has claimed cannot be taken in hand again', () => {
  const sword = makeByName('Broadsword');
  const loser = testCharacter({ items: [sword] });
  expect(wearItem(loser, sword)).toBe(true);
  // The claim names the sword by a copy without a slot, so object identity cannot find it.
  removeItems(loser, [{ ...sword, equipSlot: null }]);
  expect(wearItem(loser, sword)).toBe(false);
  expect(loser.equip.slots).not.toContain(sword);
});
