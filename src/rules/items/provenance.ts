/** Whether an item is unchanged since it left its place of origin. */

import { powerType } from './artifacts';
import type { Enchantment, ItemGroup, ItemRecord } from './item';

const power = (key: string, param: number): Enchantment => ({ type: powerType(key), param });
const JEWELS = [power('ExtraSpellPoints', 20), power('Luck', 6)];
/** The only enchantment that such a rare item is made with; any other was added later. */
const STANDARD: Readonly<Partial<Record<ItemGroup, readonly Enchantment[]>>> = {
  Weapons: [power('Sharp', 2)],
  Armor: [power('Strengthens', 1)],
  Jewellery: JEWELS,
};

export function isProvenanceIntact(item: ItemRecord): boolean {
  const { provenance, legendary, customEnchantments, foodStage = 0, enchantments = [], rarity, group } = item;
  if (item.reforged || item.imprint || item.honed) return false;
  if (!provenance || legendary || (customEnchantments?.length ?? 0) > 0 || foodStage > 0) return false;
  if (rarity !== 'rare') return enchantments.length === 0;
  const [only] = enchantments;
  const standard = STANDARD[group] ?? JEWELS;
  return (
    enchantments.length === 1 &&
    standard.some(({ type, param }) => type === only?.type && param === only.param)
  );
}
