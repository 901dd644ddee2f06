/** Colours of cloth, metal and wood. */

import { withIndices } from '../../assets/bitmaps';
import { type Bitmap, MASK_INDEX } from '../../assets/records';
import type { Dye, Finish } from '../../assets/tarnwick/body';
import { CLOTH_RAMP, METAL_RAMP, RAMP, type Ramp, SHADES } from '../../core/codes/ramps';

export const DYES = {
  Red: 0,
  Blue: 1,
  Green: 2,
  Yellow: 3,
  Purple: 4,
  White: 5,
  Black: 6,
  Brown: 7,
  Grey: 8,
  Teal: 9,
  Leather: 10,
  Chain: 11,
  Iron: 12,
  Steel: 13,
  Silver: 14,
  Elven: 15,
  Dwarven: 16,
  Mithril: 17,
  Adamantium: 18,
  Ebony: 19,
  Orcish: 20,
  Daedric: 21,
  /** For staffs, which have neither cloth nor metal. */
  BlackWood: 22,
  WhiteWood: 23,
  /** The sprite's own colours. */
  Unchanged: 99,
} as const;
export type DyeName = keyof typeof DYES;
export const DYE_NAMES = Object.keys(DYES) as readonly DyeName[];

/** The colours in which clothes are sold. */
export const CLOTH_DYES: readonly number[] = [0, 1, 2, 3, 4, 5, 6, 7, 8, 9];

/** The colour ramp of each dye, and how many shades lighter it is. */
const DYE_RAMPS: Readonly<Record<number, readonly [ramp: Ramp, lighter: number]>> = {
  [DYES.Red]: [RAMP.red, 0],
  [DYES.Blue]: [RAMP.blue, 0],
  [DYES.Green]: [RAMP.grass, 0],
  [DYES.Yellow]: [RAMP.gold, 1],
  [DYES.Purple]: [RAMP.plum, 0],
  [DYES.White]: [RAMP.cream, 4],
  [DYES.Black]: [RAMP.dark, 1],
  [DYES.Brown]: [RAMP.wood, 1],
  [DYES.Grey]: [RAMP.stone, 1],
  [DYES.Teal]: [RAMP.teal, 0],
  [DYES.Leather]: [RAMP.wood, -1],
  [DYES.Chain]: [RAMP.steel, -2],
  [DYES.Iron]: [RAMP.stone, -2],
  [DYES.Steel]: [RAMP.steel, 0],
  [DYES.Silver]: [RAMP.steel, 3],
  [DYES.Elven]: [RAMP.olive, 2],
  [DYES.Dwarven]: [RAMP.gold, -1],
  [DYES.Mithril]: [RAMP.teal, 2],
  [DYES.Adamantium]: [RAMP.plum, 0],
  [DYES.Ebony]: [RAMP.dark, 2],
  [DYES.Orcish]: [RAMP.grass, -1],
  [DYES.Daedric]: [RAMP.red, -6],
  [DYES.BlackWood]: [RAMP.dark, 1],
  [DYES.WhiteWood]: [RAMP.cream, 6],
};

/** Metals that are also told by their surface: rough iron, polished silver. */
const FINISHES: Readonly<Record<number, Finish>> = {
  [DYES.Iron]: { grain: 'stone', shine: 0.9 },
  [DYES.Silver]: { grain: 'smooth', shine: 1.7 },
};

/** The same for renderers that recolour by ramps; null if the dye changes nothing. */
export function dyeOf(dye: number): Dye | null {
  const [to, lighter] = DYE_RAMPS[dye] ?? [];
  if (to === undefined || lighter === undefined) return null;
  return { from: replacedBy(dye), to, lighter, finish: FINISHES[dye] };
}
function replacedBy(dye: number): Ramp {
  if (dye >= DYES.BlackWood) return RAMP.wood;
  return dye >= DYES.Leather ? METAL_RAMP : CLOTH_RAMP;
}

/** Recolours an item's picture. Only its cloth, metal or wood changes. */
export function dyePicture(picture: Bitmap, dye: number): Bitmap {
  const [ramp, lighter] = DYE_RAMPS[dye] ?? [];
  if (ramp === undefined || lighter === undefined || !picture.data) return picture;
  const replaced = replacedBy(dye);
  const data = picture.data.map((index) => {
    if (index === MASK_INDEX || Math.floor(index / SHADES) !== replaced) return index;
    const shade = Math.min(SHADES - 2, Math.max(0, (index % SHADES) + lighter));
    return ramp * SHADES + shade;
  });
  return withIndices(picture, data);
}
