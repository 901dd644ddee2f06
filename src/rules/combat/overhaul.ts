/** The second set of combat rules, in modules. With all of them off, the classic rules apply. */

import type { ItemRecord } from '../items/item';
import { armorMaterialValue } from '../items/materials';
import { COMBAT_MODULES, type CombatModule, switches } from '../switches';

const NEEDS: Readonly<Partial<Record<CombatModule, CombatModule>>> = {
  conditionBasedEffectiveness: 'armorHitFormulaRedone',
  criticalStrikesIncreaseDamage: 'armorHitFormulaRedone',
  softMaterialRequirements: 'armorHitFormulaRedone',
  fadingEnchantedItems: 'equipmentDamageEnhanced',
};

/** Activates modules. One that depends on an inactive module stays off. */
export function useCombatModules(wanted: (module: CombatModule) => boolean): void {
  switches.combat = new Set(
    COMBAT_MODULES.filter((module) => wanted(module) && wanted(NEEDS[module] ?? module)),
  );
}

export const inForce = (module: CombatModule): boolean => switches.combat.has(module);

/** Effectiveness of an item just before it breaks. */
const MIN_EFFECTIVENESS = 0.6;

/** Condition as a fraction of the maximum; 1 for items without condition. */
export function conditionFraction({ currentCondition, maxCondition }: ItemRecord): number {
  const full = maxCondition ?? 0;
  return full > 0 ? Math.min(1, (currentCondition ?? 0) / full) : 1;
}

/** Factor on the effect of a weapon or armour by its condition. */
export function effectiveness(item: ItemRecord): number {
  if (!inForce('conditionBasedEffectiveness')) return 1;
  return MIN_EFFECTIVENESS + (1 - MIN_EFFECTIVENESS) * conditionFraction(item);
}

/** Factor on an item's enchantments by its condition, in steps of 0.1. */
export const enchantmentFactor = (item: ItemRecord): number =>
  inForce('fadingEnchantedItems') ? Math.max(0.1, Math.ceil(conditionFraction(item) * 10) / 10) : 1;

/** The best shield blocks all damage, the worst about half. */
const POOREST_SHIELD = 0.5;
const BEST_ARMOUR_VALUE = 18;

/** Fraction of the damage that a raised shield blocks. */
export function blockedFraction(shield: ItemRecord): number {
  if (!inForce('armorHitFormulaRedone')) return 1;
  const hardness = Math.min(1, armorMaterialValue(shield.material) / BEST_ARMOUR_VALUE);
  return (POOREST_SHIELD + (1 - POOREST_SHIELD) * hardness) * effectiveness(shield);
}
