/** The combat rules that the player has chosen. */

import { useCombatModules } from '../rules/combat/overhaul';
import { modEnabled, readModSetting, watchMod } from '../systems/settings/modSettings';

const OVERHAUL = 'pcaao';

/** Puts the chosen rules in force, now and after every change, until the answer is called. */
export function watchCombatRules(): () => void {
  const choose = () =>
    useCombatModules((module) => modEnabled(OVERHAUL) && readModSetting<boolean>(OVERHAUL, module, true));
  choose();
  return watchMod(OVERHAUL, choose);
}
