/** The rules of fights and of what foes leave behind, as the player has chosen them. */

import { useCombatModules } from '../../rules/combat/overhaul';
import { resetCombatRegistry } from '../../rules/combat/registry';
import type { Entity } from '../../rules/entity';
import { reapplyHeldEnchantments } from '../../rules/magic/wornEffects';
import { switches } from '../../rules/switches';
import { modEnabled, readModSetting, watchMod } from '../../systems/settings/modSettings';
import { watchSetting } from '../../systems/settings/settings';
import { watchRealism } from './realism';

const OVERHAUL = 'pcaao';

/** Puts the chosen rules in force, now and after every change, until the answer is called. */
export function watchCombatRules(player: () => Entity): () => void {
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
    watchRealism(),
    watchSetting('Gameplay', 'LootRarity', (on) => {
      switches.lootRarity = on;
      reapplyHeldEnchantments(player());
    }),
  );
  return () => {
    for (const stop of undo) stop();
    resetCombatRegistry();
  };
}
