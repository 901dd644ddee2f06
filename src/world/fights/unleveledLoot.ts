/**
 * Mod Unleveled Loot: loot depends on luck and on the danger of the place, not on the player's level. The player can
 * exchange single materials for others.
 */

import { registerFormulaOverride } from '../../rules/combat/registry';
import { MATERIALS, type Material } from '../../rules/items/materials';
import type { Find } from '../../rules/loot/drawItems';
import { isActive, readModSetting, watchMod } from '../../systems/settings/modSettings';

const MOD = 'unleveledLoot';
/** Level of loot in an ordinary place with average luck, and how danger and luck change it. */
const USUAL = { level: 4, danger: 3, luck: 50, luckPerLevel: 8 } as const;

const levelOfFind = ({ danger = 0, luck = USUAL.luck }: Find): number =>
  Math.max(1, Math.round(USUAL.level + danger * USUAL.danger + (luck - USUAL.luck) / USUAL.luckPerLevel));

/** What the player can exchange. Leather and chain, of which there are no weapons, stay as they are. */
const METALS = [
  'iron',
  'steel',
  'silver',
  'elven',
  'dwarven',
  'mithril',
  'adamantium',
  'ebony',
  'orcish',
  'daedric',
] as const;
const isNamed = (name: string) => (material: Material) => material.name.toLowerCase() === name;

function foundMaterial(material: Material): Material {
  const metal = METALS.find((name) => isNamed(name)(material));
  const wanted = metal && readModSetting<string>(MOD, `MaterialSwitching.${metal}`, 'same');
  return MATERIALS.find(isNamed(wanted ?? 'same')) ?? material;
}

/** Applies the mod now and after every settings change. Returns the unsubscribe function. */
export function watchUnleveledLoot(): () => void {
  const choose = () => {
    const isOn = isActive(MOD);
    registerFormulaOverride('levelOfFind', isOn ? levelOfFind : null);
    registerFormulaOverride('foundMaterial', isOn ? foundMaterial : null);
  };
  choose();
  return watchMod(MOD, choose);
}
