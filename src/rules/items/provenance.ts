/** Whether an item is unchanged since it left its place of origin. */

import type { ItemRecord } from './item';

/** Rare items are found with `affixes`. A gem in one, or an enchantment, has changed them. */
export function isProvenanceIntact(item: ItemRecord): boolean {
  const {
    provenance,
    legendary,
    customEnchantments = [],
    foodStage = 0,
    enchantments = [],
    affixes = [],
  } = item;
  if (!provenance || legendary || item.reforged || item.imprint || item.honed) return false;
  if (affixes.some(({ gem }) => typeof gem === 'number')) return false;
  return customEnchantments.length === 0 && enchantments.length === 0 && foodStage === 0;
}
