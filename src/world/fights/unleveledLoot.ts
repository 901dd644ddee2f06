/** Unleveled Loot: what one finds follows from one's luck and from the place, never from how strong one has become. */

import { registerFormulaOverride } from '../../rules/combat/registry';
import type { Find } from '../../rules/loot/drawItems';
import { modEnabled, watchMod } from '../../systems/settings/modSettings';

const MOD = 'unleveledLoot';
/** What an average finder finds in an ordinary place, and what danger and luck add to it. */
const USUAL = { level: 4, danger: 3, luck: 50, luckPerLevel: 8 } as const;

const levelOfFind = ({ danger = 0, luck = USUAL.luck }: Find): number =>
  Math.max(1, Math.round(USUAL.level + danger * USUAL.danger + (luck - USUAL.luck) / USUAL.luckPerLevel));

/** Puts the rule in force, now and after every change, until the answer is called. */
export function watchUnleveledLoot(): () => void {
  const choose = () => registerFormulaOverride('levelOfFind', modEnabled(MOD) ? levelOfFind : null);
  choose();
  return watchMod(MOD, choose);
}
