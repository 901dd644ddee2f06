/** Updates items of older saves from their templates, and keeps what makes them special. */

import { artifactOf } from './artifacts';
import type { ItemRecord, ItemTemplate } from './item';
import { fieldsThat } from './itemFields';
import { ITEM_TEMPLATES } from './templates';

const OWN = fieldsThat('piece');

/**
 * Whether an item is like all others of its kind. Each item of a kind without a price, such as a letter or
 * deed, has its own.
 */
export const isPlain = (item: ItemRecord): boolean =>
  (ITEM_TEMPLATES[item.templateIndex]?.value ?? 0) > 0 &&
  OWN.every((field) => {
    const own = item[field];
    return own === undefined || own === null || own === false || (Array.isArray(own) && own.length === 0);
  });

function fromTemplate(item: ItemRecord, template: ItemTemplate): Partial<ItemRecord> {
  const { group, name, value } = template;
  return isPlain(item) ? { group, name, value: item.lent ? 0 : value } : { group };
}

/** Refreshes a list in place; returns how many items were refreshed. */
export function refreshItems(items: readonly (ItemRecord | null | undefined)[] | null | undefined): number {
  let refreshed = 0;
  for (const item of items ?? []) {
    const template = item && ITEM_TEMPLATES[item.templateIndex];
    if (!template || item.group === 'UselessItems2') continue;
    Object.assign(item, fromTemplate(item, template));
    const artifact = item.artifact && artifactOf(item);
    if (artifact) item.enchantments = artifact.powers;
    refreshed += 1;
  }
  return refreshed;
}
