/*
 * Compares the purpose lines of items made by name with the exact texts. The comparison covers the
 * number and order of lines, so an extra purpose fails as well as a missing one.
 */
import { expect, it, onTestFinished } from 'vitest';
import { makeByName } from '../../rules/items/makeItem';
import { makePotion } from '../../rules/magic/potions';
import { registerUpkeepItems } from '../../rules/property/upkeep';
import { purposeLines } from './itemPurpose';

// Ruby and Apple have several purposes and so pin their order: the gem line before the crafts,
// food and drink before cooking. Longsword expects no line at all.
it.each([
  ['Red Flowers', ['An ingredient for potions']],
  ['Pine Plank', ['A material for crafts']],
  ['Heartwood', ['A material for crafts']],
  ['Diamond', ['Can be set into magic items']],
  ['Ruby', ['Can be set into magic items', 'A material for crafts']],
  ['Apple', ['Keeps you going for 3 hours', 'Quenches thirst for 3 hours', 'For cooking']],
  ['Pick-Axe', ['A tool for work: Mining']],
  ['Comb', ['Good only to sell']],
  ['Letter of Credit', ['Weighs nothing, and every bank takes it.']],
  ['Soul Trap', ["Holds a foe's soul that a spell has caught, for enchanters"]],
  ['Horse', ['T opens the saddle panel.']],
  ['Cart', ['T opens the saddle panel.']],
  ['Longsword', []],
])('%s: %j', (name, lines) => expect(purposeLines(makeByName(name))).toEqual(lines));

it.each([
  [true, ['Mends your wagon']],
  [false, ['Good only to sell']],
])('a repair kit, if wagons wear (%s): %j', (wears, lines) => {
  const hooks = { reach: () => ({}), horseCare: () => true, wagonUpkeep: () => wears };
  // Registering returns its own undo function, which runs after each case, so the hooks of one
  // case cannot reach the next.
  onTestFinished(registerUpkeepItems(() => ({ text: '' }), hooks));
  expect(purposeLines(makeByName('Wagon Repair Kit'))).toEqual(lines);
});

it('a potion needs no purpose besides its effects', () =>
  expect(purposeLines(makePotion('antidote'))).toEqual([]));
