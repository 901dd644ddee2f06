/** Applies the player's settings for combat and loot rules. */

import { conditionFraction, inForce, useCombatModules } from '../../rules/combat/overhaul';
import { registerSilverDoubleVeto, resetCombatRegistry } from '../../rules/combat/registry';
import type { Entity } from '../../rules/entity';
import { reapplyHeldEnchantments } from '../../rules/magic/wornEffects';
import { switches } from '../../rules/switches';
import { isModSwitchOn, watchMod } from '../../systems/settings/modSettings';
import { watchSetting } from '../../systems/settings/settings';
import { watchLevelingMod } from '../character/levelingMod';
import { watchMeanerMonsters } from './meanerMonsters';
import { watchRealism } from './realism';
import { watchUnleveledLoot } from './unleveledLoot';

const OVERHAUL = 'pcaao';
/** Fraction of its condition below which a silver weapon loses its effect. */
const SILVER_GONE = 0.2;

/** Applies the settings now and after every change. Returns the unsubscribe function. */
export function watchCombatRules(player: () => Entity): () => void {
  const undo = [
    watchSetting('Gameplay', 'TorchLight', (on) => {
      switches.torches = on;
    }),
    watchSetting('Gameplay', 'BowsInLeftHand', (on) => {
      switches.bowsLeft = on;
    }),
  ];
  const choose = () => useCombatModules((module) => isModSwitchOn(OVERHAUL, module));
  choose();
  // The silver wears off with the blade's condition.
  registerSilverDoubleVeto(
    (_attacker, _target, weapon) =>
      inForce('conditionBasedEffectiveness') && conditionFraction(weapon) < SILVER_GONE,
  );
  undo.push(
    watchMod(OVERHAUL, choose),
    watchRealism(),
    watchMeanerMonsters(),
    watchUnleveledLoot(),
    watchLevelingMod(),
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
