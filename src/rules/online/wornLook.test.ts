/*
 * Checks that worn items find the layer that draws them. The first test walks the template table,
 * so a wearable weapon or armour piece without a layer fails by name.
 */
import { expect, it } from 'vitest';
import { makeArtifact, makeByName } from '../items/makeItem';
import { registerModItems } from '../items/modItems';
import { ITEM_TEMPLATES } from '../items/templates';
import { layerOf, wornLayers } from './wornLook';

it('shows every weapon and piece of armour on a body, and each weapon in its own shape', () => {
  const worn = ITEM_TEMPLATES.filter(({ group, worn }) => worn && (group === 'Weapons' || group === 'Armor'));
  expect(worn.filter(({ name }) => layerOf(makeByName(name)) === null)).toEqual([]);
  const weapons = worn
    .filter(({ group }) => group === 'Weapons')
    .map(({ name }) => layerOf(makeByName(name)));
  // Two weapons sharing a layer would make the set smaller than the list.
  expect(new Set(weapons).size).toBe(weapons.length);
});

it('shows artifacts and items of mods as what they are like', () => {
  registerModItems(() => true);
  const named = (name: string) => ITEM_TEMPLATES.findIndex((template) => template.name === name);
  const [blade, ironSword] = [makeArtifact(named('Ebony Blade')), makeByName('Iron:Longsword')];
  expect(layerOf(blade)).toBe('longsword');
  // The comparison covers dye as well as layer, so swords of one shape can still differ.
  expect(wornLayers([blade])).not.toEqual(wornLayers([ironSword]));
  expect(layerOf(makeByName('Light Cuirass'))).toBe('cuirass');
});
