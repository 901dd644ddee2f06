/**
 * The palette has 16 ramps of 16 shades, dark to light; a colour's index is ramp * 16 + shade. Dyeing replaces one ramp
 * with another and keeps the shades.
 */

export const SHADES = 16;

export const RAMP = {
  stone: 0,
  steel: 1,
  skin: 2,
  tan: 3,
  red: 4,
  brick: 5,
  straw: 6,
  gold: 7,
  olive: 8,
  grass: 9,
  teal: 10,
  blue: 11,
  plum: 12,
  wood: 13,
  cream: 14,
  /** Nearly black; its lightest colour marks transparent texels. */
  dark: 15,
} as const;
export type Ramp = (typeof RAMP)[keyof typeof RAMP];

/** Ramps that dyes replace: cloth of garments, metal of weapons and armour. */
export const CLOTH_RAMP = RAMP.blue;
export const METAL_RAMP = RAMP.steel;
