/** The rules of fights and of what foes leave behind, as the player has chosen them. */

import { conditionShare, inForce, useCombatModules } from '../../rules/combat/overhaul';
import { registerSilverDoubleVeto, resetCombatRegistry } from '../../rules/combat/registry';
import type { Entity } from '../../rules/entity';
import { reapplyHeldEnchantments } from '../../rules/magic/wornEffects';
import { switches } from '../../rules/switches';
import { modWants, watchMod } from '../../systems/settings/modSettings';
import { watchSetting } from '../../systems/settings/settings';
import { watchWaysToGrow } from '../character/waysToGrow';
import { watchMeanerMonsters } from './meanerMonsters';
import { watchRealism } from './realism';
import { watchUnleveledLoot } from './unleveledLoot';

const OVERHAUL = 'pcaao';
/** Part of its condition below which a blade has no silver left. */
const SILVER_GONE = 0.2;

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
  const choose = () => useCombatModules((module) => modWants(OVERHAUL, module));
  choose();
  // A silver blade that is worn to its core has lost its silver.
  registerSilverDoubleVeto(
    (_attacker, _target, weapon) =>
      inForce('conditionBasedEffectiveness') && conditionShare(weapon) < SILVER_GONE,
  );
  undo.push(
    watchMod(OVERHAUL, choose),
    watchRealism(),
    watchMeanerMonsters(),
    watchUnleveledLoot(),
    watchWaysToGrow(),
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
