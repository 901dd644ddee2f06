/** The second set of combat rules, module by module. With all of them off the classic rules stand. */

import type { ItemRecord } from '../items/item';
import { armorMaterialValue } from '../items/materials';
import { COMBAT_MODULES, type CombatModule, switches } from '../switches';

const NEEDS: Readonly<Partial<Record<CombatModule, CombatModule>>> = {
  conditionBasedEffectiveness: 'armorHitFormulaRedone',
  criticalStrikesIncreaseDamage: 'armorHitFormulaRedone',
  softMaterialRequirements: 'armorHitFormulaRedone',
  fadingEnchantedItems: 'equipmentDamageEnhanced',
};

/** Puts the wanted modules in force; one whose foundation is not wanted stays off. */
export function useCombatModules(wanted: (module: CombatModule) => boolean): void {
  switches.combat = new Set(
    COMBAT_MODULES.filter((module) => wanted(module) && wanted(NEEDS[module] ?? module)),
  );
}

export const inForce = (module: CombatModule): boolean => switches.combat.has(module);

/** Part of its strength that a thing keeps in its last moments. */
const WORN_OUT = 0.6;

/** What is left of a thing: 1 when it is new. */
export function conditionShare({ currentCondition, maxCondition }: ItemRecord): number {
  const full = maxCondition ?? 0;
  return full > 0 ? Math.min(1, (currentCondition ?? 0) / full) : 1;
}

/** How well a weapon or a piece of armour does its work in its present state: 1 when it is new. */
export function effectiveness(item: ItemRecord): number {
  if (!inForce('conditionBasedEffectiveness')) return 1;
  return WORN_OUT + (1 - WORN_OUT) * conditionShare(item);
}

/** Part of their strength that the powers of an enchanted thing have left, in tenths. */
export const powerLeft = (item: ItemRecord): number =>
  inForce('fadingEnchantedItems') ? Math.max(0.1, Math.ceil(conditionShare(item) * 10) / 10) : 1;

/** The best shield stops everything; the poorest lets nearly half of a blow through. */
const POOREST_SHIELD = 0.5;
const BEST_ARMOUR_VALUE = 18;

/** Part of a blow that a raised shield stops. */
export function shieldStops(shield: ItemRecord): number {
  if (!inForce('armorHitFormulaRedone')) return 1;
  const hardness = Math.min(1, armorMaterialValue(shield.material) / BEST_ARMOUR_VALUE);
  return (POOREST_SHIELD + (1 - POOREST_SHIELD) * hardness) * effectiveness(shield);
}
