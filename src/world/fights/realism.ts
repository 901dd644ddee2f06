/**
 * What the mods Roleplay & Realism change of the rules. Most of what they bring is the game's own already: there a
 * setting only takes it away again. Each puts another formula in the place of the game's, for as long as it is so.
 */

import { type AnyFormula, registerFormulaOverride } from '../../rules/combat/registry';
import type { Entity } from '../../rules/entity';
import { burden } from '../../rules/items/weight';
import { switches } from '../../rules/switches';
import { modEnabled, readModSetting, watchMod } from '../../systems/settings/modSettings';

const REALISM = 'roleplayRealism';
const REALISM_ITEMS = 'roleplayRealismItems';

/** Points of strength that the classic game counts for one of damage. */
const CLASSIC_STRENGTH = 5;
/** What a lesson costs whoever learns, whatever they know: as much as at a skill of 25. */
const EVEN_LESSON = 2.5;
/** Part of what one can bear from which a load takes one's breath, too. */
const HEAVY = 0.6;

interface Change {
  readonly mod: string;
  readonly setting: string;
  /** The choice by which the other formula holds. */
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
    by: (entity: Entity) => 1 + Math.max(0, burden(entity) - HEAVY),
  },
  { mod: REALISM, setting: 'encumbranceEffects', when: false, formula: 'loadedPace', by: () => 1 },
  { mod: REALISM, setting: 'weaponMaterials', when: false, formula: 'foeMetalLevel', by: () => 1 },
  {
    mod: REALISM,
    setting: 'RefinedTraining.variableTrainingPrice',
    when: false,
    formula: 'lessonRate',
    by: () => EVEN_LESSON,
  },
  { mod: REALISM_ITEMS, setting: 'conditionBasedPrices', when: false, formula: 'wornWorth', by: () => 1 },
];

function choose(): void {
  const isOn = modEnabled(REALISM);
  const keeps = (mod: string, setting: string) =>
    !modEnabled(mod) || readModSetting<boolean>(mod, setting, true);
  for (const { mod, setting, when, formula, by } of CHANGES) {
    const holds = modEnabled(mod) && readModSetting<boolean>(mod, setting, !when) === when;
    registerFormulaOverride(formula, holds ? by : null);
  }
  const lent = readModSetting(REALISM, 'loanAmountPerLevel', 1000);
  registerFormulaOverride('loanPerLevel', isOn ? () => lent : null);
  switches.bandaging = keeps(REALISM, 'bandaging') && keeps(REALISM_ITEMS, 'bandaging');
  switches.swingSpeed = keeps(REALISM, 'weaponSpeed');
  switches.sparesLight = keeps(REALISM, 'autoExtinguishLight');
  switches.climbsArmed = !isOn || !readModSetting<boolean>(REALISM, 'climbingRestriction', true);
}

/** Puts the chosen rules in force, now and after every change, until the answer is called. */
export function watchRealism(): () => void {
  choose();
  const undo = [watchMod(REALISM, choose), watchMod(REALISM_ITEMS, choose)];
  return () => {
    for (const stop of undo) stop();
  };
}
