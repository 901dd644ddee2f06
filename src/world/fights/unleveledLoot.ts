/** Mod Unleveled Loot: loot depends on luck and on the danger of the place, not on the player's level. */

import { registerFormulaOverride } from '../../rules/combat/registry';
import type { Find } from '../../rules/loot/drawItems';
import { modEnabled, watchMod } from '../../systems/settings/modSettings';

const MOD = 'unleveledLoot';
/** Level of loot in an ordinary place with average luck, and how danger and luck change it. */
const USUAL = { level: 4, danger: 3, luck: 50, luckPerLevel: 8 } as const;

const levelOfFind = ({ danger = 0, luck = USUAL.luck }: Find): number =>
  Math.max(1, Math.round(USUAL.level + danger * USUAL.danger + (luck - USUAL.luck) / USUAL.luckPerLevel));

/** Applies the mod now and after every settings change. Returns the unsubscribe function. */
export function watchUnleveledLoot(): () => void {
  const choose = () => registerFormulaOverride('levelOfFind', modEnabled(MOD) ? levelOfFind : null);
  choose();
  return watchMod(MOD, choose);
}
