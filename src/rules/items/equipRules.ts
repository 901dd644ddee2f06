/** Colours and total armour of worn items. */

import { numberText, t } from '../../text/textManager';
import { meanArmourValue, STRUCK_BODY_PARTS, struckBodyPartTable } from '../combat/body';
import type { Entity } from '../entity';
import { DYES } from './dyes';
import type { ItemRecord } from './item';
import { armourMaterial, weaponMaterial } from './materials';

/**
 * `DYES.Red` is 0, so a plain truth test would lose it; undefined and NaN are turned down.
 */
const isColour = (value: number | undefined): value is number => Number.isFinite(value);

/** The dye of an item's picture. */
export function itemDyeColor(item: ItemRecord | null | undefined): number {
  // `DYES.Unchanged` has no colour ramp, so `dyePicture` returns the picture as it is.
  if (!item || item.artifact) return DYES.Unchanged;
  const { group, dyeColor, dye } = item;
  const code = item.material ?? item.nativeMaterialValue;
  if (group === 'Weapons' || group === 'Armor') {
    // A dye set on the item itself goes before its material. Otherwise the material names the
    // entry: 'Steel' gives 13.
    if (isColour(dyeColor)) return dyeColor;
    const material = group === 'Weapons' ? weaponMaterial(code) : armourMaterial(code);
    return material ? DYES[material.dye] : DYES.Unchanged;
  }
  // Clothes prefer `dye` and fall back to `dyeColor`; for other groups `dye` is ignored.
  if ((group === 'MensClothing' || group === 'WomensClothing') && isColour(dye)) return dye;
  return isColour(dyeColor) ? dyeColor : DYES.Unchanged;
}

export interface WornArmour {
  /** Rounded to one decimal. */
  readonly figure: string;
  readonly title: string;
}

/** Average armour value over all hits, with an explanation for the tooltip. */
export function wornArmour(entity: Entity): WornArmour {
  const figure = numberText(meanArmourValue(entity), 1);
  const parts = STRUCK_BODY_PARTS.map((name, part) => {
    // Entries of the table are positions in STRUCK_BODY_PARTS, so the two must keep the same
    // order. A part with 3 entries shows 3, to be read against `all`, the length of the table.
    const entries = struckBodyPartTable.filter((entry) => entry === part).length;
    return `${t(`gear.struck.${name}`)} ${entries}`;
  });
  return {
    figure,
    title: t('gear.armourTip', { figure, parts, all: struckBodyPartTable.length }),
  };
}
