/** The rules of fights and of what foes leave behind, as the player has chosen them. */

import { useCombatModules } from '../../rules/combat/overhaul';
import { switches } from '../../rules/switches';
import { modEnabled, readModSetting, watchMod } from '../../systems/settings/modSettings';
import { watchSetting } from '../../systems/settings/settings';

const OVERHAUL = 'pcaao';

/** Puts the chosen rules in force, now and after every change, until the answer is called. */
export function watchCombatRules(): () => void {
  const undo = [
    watchSetting('Gameplay', 'TorchLight', (on) => {
      switches.torches = on;
    }),
    watchSetting('Gameplay', 'BowsInLeftHand', (on) => {
      switches.bowsLeft = on;
    }),
  ];
  const choose = () =>
    useCombatModules((module) => modEnabled(OVERHAUL) && readModSetting<boolean>(OVERHAUL, module, true));
  choose();
  undo.push(
    watchMod(OVERHAUL, choose),
    watchSetting('Gameplay', 'LootRarity', (on) => {
      switches.lootRarity = on;
    }),
  );
  return () => {
    for (const stop of undo) stop();
  };
}
