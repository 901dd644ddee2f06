/*
 * Checks that switching a mod off removes its items from random finds but leaves those a player
 * already has in working order. Each step calls registerModItems with a different answer for the
 * settings, which replaces the templates registered before, and then draws loot or uses an item.
 * The registry is shared module state, so the result of a draw depends on the latest registration.
 */
import { expect, it } from 'vitest';
import { seededRandom } from '../../core/random';
import { meanArmourValue } from '../combat/body';
import { drawArmour, drawPotion, drawWeapon } from '../loot/drawItems';
import { drink, makePotion } from '../magic/potions';
import { testCharacter } from '../testCharacter';
import { equipItem, restoreEquipment } from './equip';
import { SLOT } from './equipSlots';
import { makeArmour } from './makeItem';
import { registerModItems } from './modItems';
import { drawnAs, templateNamed } from './templates';
import { itemWeight } from './weight';

const LIGHT_CUIRASS = 1010;

it('items that the player has of an inactive mod are still worn and drunk', () => {
  // Must come before makeArmour, which throws for an index that is not registered. Inactive kinds
  // are registered too, only with the rarity NEVER_FOUND.
  registerModItems(() => false);
  const cuirass = makeArmour(LIGHT_CUIRASS, 0);
  const potion = makePotion('purification');
  const owner = testCharacter({ items: [{ ...cuirass, equipSlot: SLOT.ChestArmor }, potion] });
  restoreEquipment(owner);
  expect(meanArmourValue(owner)).toBeGreaterThan(0);
  expect(itemWeight(cuirass)).toBeGreaterThan(0);
  expect(drink(owner, potion)).not.toBeNull();
});

it("items of an active mod are found, worn and drunk like the game's own", () => {
  const random = seededRandom(2);
  // Collects the distinct names from 3000 draws without their first word, so that `Steel Light
  // Flail` counts as `Light Flail` and the potion as `of Purification`.
  const finds = (draw: typeof drawArmour) =>
    new Set(
      Array.from({ length: 3000 }, () => draw({ level: 9 }, random).name.split(' ').slice(1).join(' ')),
    );
  expect(finds(drawWeapon)).not.toContain('Light Flail');
  // Turns on every setting but the armour, to show that settings of one mod work separately.
  registerModItems((_, setting) => setting !== 'newArmor');
  expect(finds(drawWeapon)).toContain('Light Flail');
  expect(finds(drawArmour)).not.toContain('Light Cuirass');
  registerModItems(() => true);
  expect(finds(drawArmour)).toContain('Light Cuirass');
  expect(finds(drawPotion)).toContain('of Purification');
  // Registering again replaces the kind within its group, so it drops out of the loot once more.
  registerModItems(() => false);
  expect(finds(drawArmour)).not.toContain('Light Cuirass');

  const wearer = testCharacter();
  const { index } = templateNamed('Cuirass');
  const armour = [index, LIGHT_CUIRASS].map((kind) => {
    // Both cuirasses get material 3, so only their kind can explain the difference in armour
    // value.
    const item = makeArmour(kind, makeArmour(index, 3).material!);
    wearer.items.push(item);
    equipItem(wearer, item);
    expect(drawnAs(item)).toBe(index);
    return meanArmourValue(wearer);
  });
  expect(armour[1]).toBeLessThan(armour[0]!);

  const potion = makePotion('purification');
  wearer.items.push(potion);
  wearer.activeEffects.push({
    kind: 'disease',
    source: 'disease:x',
    name: 'Plague',
    magnitude: 1,
    minutesLeft: null,
  });
  // The mods are off again by now, and the potion must still cure.
  drink(wearer, potion, random);
  expect(wearer.activeEffects.filter(({ kind }) => kind === 'disease')).toEqual([]);
});
