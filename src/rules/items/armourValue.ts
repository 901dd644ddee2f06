/** What a piece of armour keeps off: its metal's worth, and what its kind is better or worse than others. */

import type { ItemRecord } from './item';
import { armorMaterialValue } from './materials';
import { templateOf } from './templates';

export function armourValueOf(item: ItemRecord): number {
  const metal = armorMaterialValue(item.material);
  return metal === 0 ? 0 : Math.max(1, metal + (templateOf(item.templateIndex)?.armour ?? 0));
}
