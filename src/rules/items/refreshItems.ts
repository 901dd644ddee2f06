/** Brings things of older saves up to date with their kinds, and keeps what is their own. */

import type { ItemRecord, ItemTemplate } from './item';
import { ITEM_TEMPLATES } from './templates';

/** A thing that is like all others of its kind: no metal, no magic, no story. A deed names its house. */
function isPlain(item: ItemRecord): boolean {
  return (
    item.group !== 'Deeds' &&
    item.material === undefined &&
    item.rarity === undefined &&
    item.message === undefined &&
    !item.artifact &&
    !item.enchantments?.length &&
    !item.customEnchantments?.length
  );
}

function fromTemplate(item: ItemRecord, template: ItemTemplate): Partial<ItemRecord> {
  const { group, name, value } = template;
  return isPlain(item) ? { group, name, value: item.lent ? 0 : value } : { group };
}

/** Refreshes a list in place; answers how many things were refreshed. */
export function refreshItems(items: readonly (ItemRecord | null | undefined)[] | null | undefined): number {
  let refreshed = 0;
  for (const item of items ?? []) {
    const template = item && ITEM_TEMPLATES[item.templateIndex];
    if (!template || item.group === 'UselessItems2') continue;
    Object.assign(item, fromTemplate(item, template));
    refreshed += 1;
  }
  return refreshed;
}
