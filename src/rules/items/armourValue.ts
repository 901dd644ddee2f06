/** Armour value of an item: its material's, plus the difference of its kind. */

import { usedAs } from './artifacts';
import type { ItemRecord } from './item';
import { armorMaterialValue } from './materials';
import { templateOf } from './templates';

/** Includes artifacts that are worn like armour. */
export const isArmour = (item: ItemRecord): boolean =>
  item.group === 'Armor' || templateOf(usedAs(item))?.group === 'Armor';

export function armourValueOf(item: ItemRecord): number {
  const metal = armorMaterialValue(item.material);
  return metal === 0 ? 0 : Math.max(1, metal + (templateOf(item.templateIndex)?.armour ?? 0));
}
