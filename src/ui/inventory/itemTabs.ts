/** The filter tabs for items. */

import type { ItemGroup, ItemRecord } from '../../rules/items/item';
import { drinkable } from '../../rules/magic/potions';
import { compareNames } from '../../text/textManager';
import { itemName } from './itemWords';

export const ITEM_TABS = [
  'weapons',
  'armor',
  'clothing',
  'magic',
  'potions',
  'ingredients',
  'books',
  'valuables',
  'misc',
] as const;
export type ItemTab = (typeof ITEM_TABS)[number];

/** An item whose picture stands for each tab. */
export const TAB_PICTURES: Readonly<Record<ItemTab, string>> = {
  weapons: 'Steel:Broadsword',
  armor: 'Steel:Helm',
  clothing: 'Tunic',
  magic: 'Ring',
  potions: 'Potion',
  ingredients: 'Red Flowers',
  books: 'Heavy Tome',
  valuables: 'Ruby',
  misc: 'Torch',
};

const VALUABLES: readonly ItemGroup[] = ['Gems', 'Jewellery', 'Currency', 'Paintings', 'Deeds', 'Artifacts'];
const CLOTHING: readonly ItemGroup[] = ['MensClothing', 'WomensClothing'];
const INGREDIENTS: readonly ItemGroup[] = [
  'Herbs',
  'SmallPlants',
  'LargePlants',
  'Organs',
  'Skins',
  'MythicParts',
  'HolyThings',
  'Metals',
  'Minerals',
];

export function tabOf(item: ItemRecord): ItemTab {
  const { group } = item;
  if (group === 'Weapons') return 'weapons';
  if (group === 'Armor') return 'armor';
  if (CLOTHING.includes(group)) return 'clothing';
  if (group === 'MagicItems') return 'magic';
  if (drinkable(item)) return 'potions';
  if (group === 'Books' || group === 'Maps') return 'books';
  if (VALUABLES.includes(group)) return 'valuables';
  return INGREDIENTS.includes(group) ? 'ingredients' : 'misc';
}

/** The chosen tab, or all items once the player has none for it: its tab is gone, for example with the last potion. */
export const shownTab = (items: readonly ItemRecord[], chosen: ItemTab | 'all'): ItemTab | 'all' =>
  items.some((item) => tabOf(item) === chosen) ? chosen : 'all';

/** Sorted for display: by kind, worn items first, then by the name that the player reads. */
export function sorted(items: readonly ItemRecord[]): ItemRecord[] {
  const names = new Map(items.map((item) => [item, itemName(item)]));
  const worn = (item: ItemRecord) => (typeof item.equipSlot === 'number' ? 0 : 1);
  return [...items].sort(
    (a, b) =>
      ITEM_TABS.indexOf(tabOf(a)) - ITEM_TABS.indexOf(tabOf(b)) ||
      worn(a) - worn(b) ||
      compareNames(names.get(a)!, names.get(b)!),
  );
}
