/** Materials of weapons and armour, and their effects. */

import materialsSource from '../../../data/tables/materials.csv?raw';
import { number, oneOf, optional, type Row, readTable, text, whole } from '../../core/table';
import { DYE_NAMES } from './dyes';
import type { ItemRecord } from './item';

/**
 * Only `weapon` may be empty: Leather and both kinds of chain have no weapon code.
 */
const columns = {
  armour: whole,
  weapon: optional(whole),
  name: text,
  protection: whole,
  damage: whole,
  hit: whole,
  condition: whole,
  price: number,
  weight: number,
  enchant: number,
  level: whole,
  odds: whole,
  dye: oneOf(DYE_NAMES),
};
export type Material = Row<typeof columns>;

export const MATERIALS: readonly Material[] = readTable('materials', materialsSource, columns);

/**
 * From Iron on, each code is 3 higher than the weapon code of the same material: Steel is 4 here
 * and 1 there. A bare code therefore means nothing without the item's group.
 */
export const ARMOR_MATERIAL = {
  Leather: 0,
  Chain: 1,
  Chain2: 2,
  Iron: 3,
  Steel: 4,
  Silver: 5,
  Elven: 6,
  Dwarven: 7,
  Mithril: 8,
  Adamantium: 9,
  Ebony: 10,
  Orcish: 11,
  Daedric: 12,
} as const;

export const WEAPON_MATERIAL = {
  Iron: 0,
  Steel: 1,
  Silver: 2,
  Elven: 3,
  Dwarven: 4,
  Mithril: 5,
  Adamantium: 6,
  Ebony: 7,
  Orcish: 8,
  Daedric: 9,
} as const;

export function armourMaterial(code: number | undefined): Material | undefined {
  return MATERIALS.find((material) => material.armour === code);
}

/**
 * Searches another column than armourMaterial, so code 3 finds Elven here and Iron there.
 */
export function weaponMaterial(code: number | undefined): Material | undefined {
  return MATERIALS.find((material) => material.weapon === code);
}

/** The material of a weapon or armour; undefined for other items. */
export function materialOf(item: ItemRecord): Material | undefined {
  // `material` wins over the native value. Artifacts from makeArtifact carry their code only
  // there, while madeOf fills both.
  const code = item.material ?? item.nativeMaterialValue;
  // Compares with undefined because 0 is a valid code: Iron for weapons, Leather for armour.
  if (code === undefined) return undefined;
  if (item.group === 'Weapons') return weaponMaterial(code);
  // Artifacts use the armour codes, which include every material.
  return item.group === 'Armor' || item.group === 'Artifacts' ? armourMaterial(code) : undefined;
}

/** Armour value of a material; 0 for none. */
export function armorMaterialValue(code: number | undefined): number {
  return armourMaterial(code)?.protection ?? 0;
}
