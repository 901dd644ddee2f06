/** The combat and character formulas in one place, for whoever calls, shows or replaces them. */

import { MATERIALS } from '../items/materials';
import { WEAPONS } from '../items/weapons';

export { careerAttackModifier, ENEMY_GROUPS } from '../character/careerBits';
export { chooseEnemyWeapon } from '../foes/createFoe';
export { calculateStruckBodyPart, damageEquipment, STRUCK_BODY_PARTS, struckBodyPartTable } from './body';
export {
  damageModifier,
  entityMaxEncumbrance,
  healingRateModifier,
  hitPointsModifier,
  magicResist,
  maxEncumbrance,
  spellPointsFor,
  toHitModifier,
} from './characterValues';
export {
  adjustWeaponAttackDamage,
  backstabDamage,
  baseDamageMax,
  baseDamageMin,
  calculateAttackDamage,
  dropWeaponIfTargetImmune,
  handToHandAttackDamage,
  handToHandMaxDamage,
  handToHandMinDamage,
  materialIneffectiveText,
  SKELETAL_WARRIOR_INDEX,
  silverDoubles,
  successfulBackstabText,
  weaponAttackDamage,
} from './damageRules';
export {
  ADRENALINE_RUSH_MODIFIER,
  adjustmentsToHit,
  adjustWeaponHitChanceMod,
  adrenalineRushToHit,
  bonusOrPenaltyByEnemyType,
  calculateSuccessfulHit,
  dice100,
  enemyEntityGroup,
  IMPROVED_ADRENALINE_RUSH_MODIFIER,
  proficiencyModifiers,
  racialModifiers,
  skillsToHit,
  statsToHit,
} from './hitRules';
export {
  enemyKnockbackApplies,
  enemyWeightClassicUnits,
  KB_UNIT,
  MELEE_HIT_YAW_DEG,
  meleeHitConnects,
  weaponKnockbackApplies,
  weaponKnockbackSpeed,
} from './knockback';
export { calculateEnemyPacification, enemyLanguageSkill } from './pacify';
export {
  formulaOverride,
  registerAttackResolutionListener,
  registerFormulaOverride,
  registerPlayerStrikeListener,
  registerPlayerStruckListener,
  registerSilverDoubleVeto,
  reportPlayerAttack,
  setAttackOnPlayerHook,
  setPlayerAttackHook,
  setPlayerGuard,
  setPlayerStruckHook,
} from './registry';
export { calculatePickpocketingChance, calculateShopliftingChance } from './thievery';

/** Damage that each weapon material adds, by its number. */
export const WEAPON_MATERIAL_MODIFIER: readonly number[] = Object.freeze(
  MATERIALS.filter((material) => material.weapon !== null).map((material) => material.damage),
);
/** Least and greatest base damage of each weapon, by its template. */
export const WEAPON_MIN_DAMAGE: Readonly<Record<number, number>> = Object.freeze(
  Object.fromEntries(WEAPONS.map((weapon) => [weapon.index, weapon.damage.min])),
);
/**
 * Keyed by each weapon's `index`, not by its position in `WEAPONS`, so reordering that list
 * changes nothing here: an entry with index 7 and a greatest damage of 12 is read as
 * `WEAPON_MAX_DAMAGE[7]`, giving 12. If two weapons shared an index, the later one would win. An
 * index that no weapon has gives undefined although the type says number, so callers need a known
 * template. The table is built once, when the module loads, and frozen; later changes to `WEAPONS`
 * do not reach it.
 */
export const WEAPON_MAX_DAMAGE: Readonly<Record<number, number>> = Object.freeze(
  Object.fromEntries(WEAPONS.map((weapon) => [weapon.index, weapon.damage.max])),
);
