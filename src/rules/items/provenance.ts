/** Whether an item is unchanged since it left its place of origin. */

import type { ItemRecord } from './item';

/** Whether an item has enchantments or a gem, or was reforged, honed or imprinted. Affixes alone are as it was found. */
export const isReworked = ({
  reforged,
  honed,
  imprint,
  affixes = [],
  enchantments = [],
  customEnchantments = [],
}: ItemRecord): boolean =>
  Boolean(reforged || honed || imprint) ||
  affixes.some(({ gem }) => typeof gem === 'number') ||
  enchantments.length + customEnchantments.length > 0;

export function isProvenanceIntact(item: ItemRecord): boolean {
  const { provenance, legendary, foodStage = 0 } = item;
  return Boolean(provenance) && !legendary && foodStage === 0 && !isReworked(item);
}
