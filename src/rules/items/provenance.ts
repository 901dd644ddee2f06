/** Whether an item is unchanged since it left its place of origin. */

import type { ItemRecord } from './item';

/** Whether an item was reforged, honed or imprinted, or has a gem. */
export const isReworked = ({ reforged, honed, imprint, affixes = [] }: ItemRecord): boolean =>
  Boolean(reforged || honed || imprint) || affixes.some(({ gem }) => typeof gem === 'number');

/** Rare items are found with `affixes`. Enchantments were added later. */
export function isProvenanceIntact(item: ItemRecord): boolean {
  const { provenance, legendary, customEnchantments = [], foodStage = 0, enchantments = [] } = item;
  if (!provenance || legendary || isReworked(item)) return false;
  return customEnchantments.length === 0 && enchantments.length === 0 && foodStage === 0;
}
