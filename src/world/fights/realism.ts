/**
 * Rules of the Roleplay & Realism mods. Most of them are part of the game already, and turning a setting off
 * removes them. Each entry overrides one formula.
 */

import { type AnyFormula, registerFormulaOverride } from '../../rules/combat/registry';
import type { Entity } from '../../rules/entity';
import type { ItemRecord } from '../../rules/items/item';
import { templateOf } from '../../rules/items/templates';
import { BARE_HANDS, weaponKind } from '../../rules/items/weapons';
import { burden } from '../../rules/items/weight';
import type { LessonTerms } from '../../rules/shops/services';
import { switches } from '../../rules/switches';
import { isActive, readModSetting, watchMod } from '../../systems/settings/modSettings';
import { isTogether } from '../../systems/settings/sharedRules';

const REALISM = 'roleplayRealism';
const REALISM_ITEMS = 'roleplayRealismItems';

/** Points of strength per point of damage in the classic rules. */
const CLASSIC_STRENGTH = 5;
/** Price factor of training, whatever the skill. Equals the usual price at a skill of 25. */
const FLAT_LESSON_RATE = 2.5;
/** Fraction of the maximum load above which fatigue costs rise. */
const HEAVY_LOAD = 0.6;

/** Increases the difference from the usual value by half, so that weapon types differ more. */
const exaggerated = (value: number, usual: number) => usual + (value - usual) * 1.5;
const USUAL = { reach: 2.2, weight: 3, damage: 7 } as const;
const damageBound = (end: 'min' | 'max') => (weapon: ItemRecord) => {
  const { damage } = weaponKind(weapon) ?? BARE_HANDS;
  const middle = (damage.min + damage.max) / 2;
  return Math.max(1, Math.round(damage[end] + exaggerated(middle, USUAL.damage) - middle));
};
const CHEST = 3;
/** Levels per additional piece of armour that a human foe wears. */
const LEVELS_PER_PIECE = 4;
const MAX_PIECES = 5;

interface Change {
  readonly mod: typeof REALISM | typeof REALISM_ITEMS;
  readonly setting: string;
  /** Value of the setting for which the formula is overridden. */
  readonly when: boolean;
  readonly formula: string;
  readonly by: AnyFormula;
}

const CHANGES: readonly Change[] = [
  { mod: REALISM, setting: 'advancedArchery', when: false, formula: 'drawnForce', by: () => 1 },
  {
    mod: REALISM,
    setting: 'classicStrengthDamageBonus',
    when: true,
    formula: 'damageModifier',
    by: (strength: number) => Math.trunc((strength - 50) / CLASSIC_STRENGTH),
  },
  {
    mod: REALISM,
    setting: 'encumbranceEffects',
    when: true,
    formula: 'strain',
    by: (entity: Entity) => 1 + Math.max(0, burden(entity) - HEAVY_LOAD),
  },
  { mod: REALISM, setting: 'encumbranceEffects', when: false, formula: 'loadedPace', by: () => 1 },
  { mod: REALISM, setting: 'equipDamage', when: false, formula: 'partThatWears', by: () => CHEST },
  { mod: REALISM, setting: 'enemyAppearance', when: false, formula: 'armsOfPerson', by: () => 'Broadsword' },
  { mod: REALISM, setting: 'weaponMaterials', when: false, formula: 'foeMetalLevel', by: () => 1 },
  {
    mod: REALISM,
    setting: 'RefinedTraining.variableTrainingPrice',
    when: false,
    formula: 'lessonRate',
    by: () => FLAT_LESSON_RATE,
  },
  {
    mod: REALISM,
    setting: 'RefinedTraining.refinedTraining',
    when: true,
    formula: 'lessonTerms',
    by: (known: number, quality: number): LessonTerms => ({
      hours: 2 + Math.floor(known / 12),
      ceiling: 36 + Math.round(quality * 1.5),
    }),
  },
  { mod: REALISM_ITEMS, setting: 'conditionBasedPrices', when: false, formula: 'wornWorth', by: () => 1 },
  { mod: REALISM_ITEMS, setting: 'lootRebalance', when: false, formula: 'lootRowOf', by: () => 'heap' },
  {
    mod: REALISM_ITEMS,
    setting: 'realisticEnemyEquipment',
    when: true,
    formula: 'piecesWorn',
    by: (level: number) => Math.min(MAX_PIECES, 1 + Math.floor(level / LEVELS_PER_PIECE)),
  },
  {
    mod: REALISM_ITEMS,
    setting: 'storeQualityItemCondition',
    when: true,
    formula: 'wareCondition',
    by: (quality: number) => Math.min(1, 0.4 + quality * 0.05),
  },
  ...[
    { formula: 'baseDamageMin', by: damageBound('min') },
    { formula: 'baseDamageMax', by: damageBound('max') },
    {
      formula: 'weaponReach',
      by: (weapon: ItemRecord | null) => exaggerated((weaponKind(weapon) ?? BARE_HANDS).reach, USUAL.reach),
    },
    {
      formula: 'kindWeight',
      by: (item: ItemRecord) => {
        const weight = templateOf(item.templateIndex)?.weight ?? 0;
        return weaponKind(item) ? Math.max(weight / 2, exaggerated(weight, USUAL.weight)) : weight;
      },
    },
  ].map((change) => ({ mod: REALISM_ITEMS, setting: 'weaponBalance', when: true, ...change }) as const),
];

function choose(): void {
  const isOn = isActive(REALISM);
  const keeps = (mod: Change['mod'], setting: string) =>
    !isActive(mod) || readModSetting<boolean>(mod, setting, true);
  for (const { mod, setting, when, formula, by } of CHANGES) {
    const holds = isActive(mod) && readModSetting<boolean>(mod, setting, !when) === when;
    registerFormulaOverride(formula, holds ? by : null);
  }
  const lent = readModSetting(REALISM, 'loanAmountPerLevel', 1000);
  registerFormulaOverride('loanPerLevel', isOn ? () => lent : null);
  // Together the mod is off for all players, but this is still each player's own.
  switches.variedKeepers = isTogether()
    ? readModSetting(REALISM, 'variantNpcs', true)
    : keeps(REALISM, 'variantNpcs');
  switches.peopleAtHome = keeps(REALISM, 'variantResidents');
  switches.sleepsInBeds = keeps(REALISM, 'bedSleeping');
  switches.bandaging = keeps(REALISM, 'bandaging') && keeps(REALISM_ITEMS, 'bandaging');
  switches.alchemistPotions = keeps(REALISM_ITEMS, 'alchemistPotions');
  switches.swingSpeed = keeps(REALISM, 'weaponSpeed');
  switches.sparesLight = keeps(REALISM, 'autoExtinguishLight');
  switches.climbsArmed = !isOn || !readModSetting<boolean>(REALISM, 'climbingRestriction', true);
}

/** Applies the settings now and after every change. Returns the unsubscribe function. */
export function watchRealism(): () => void {
  choose();
  const undo = [watchMod(REALISM, choose), watchMod(REALISM_ITEMS, choose)];
  return () => {
    for (const stop of undo) stop();
  };
}
