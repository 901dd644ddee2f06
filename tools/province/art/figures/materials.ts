/** Common materials of figures and items. */

import { RAMP, type Ramp } from '../palette';
import type { Material } from '../solids/solid';

/**
 * These helpers leave fields out on purpose: a material carries a grain, shading or shine only
 * when its helper sets one.
 */
export const cloth = (ramp: Ramp, tone: number): Material => ({ ramp, tone, grain: 'cloth' });
export const skin = (ramp: Ramp, tone: number): Material => ({ ramp, tone, shading: 0.72 });
export const hide = (ramp: Ramp, tone: number): Material => ({ ramp, tone, grain: 'hide' });
export const fur = (ramp: Ramp, tone: number): Material => ({ ramp, tone, grain: 'fur' });
export const hairOf = (ramp: Ramp, tone: number): Material => ({ ramp, tone, grain: 'hair', shading: 0.8 });
export const plateOf = (ramp: Ramp, tone: number): Material => ({ ramp, tone, grain: 'metal', shine: 0.8 });
/**
 * Its shading of 0.15 is far below the 0.72 of skin and the 0.8 of hair.
 */
export const glowing = (ramp: Ramp, tone: number): Material => ({ ramp, tone, shading: 0.15 });

export const STEEL = plateOf(RAMP.steel, 8.5);
export const DARK_STEEL = plateOf(RAMP.steel, 5);
/**
 * Written out instead of using plateOf, because a blade has shine but no metal grain.
 */
export const BLADE: Material = { ramp: RAMP.steel, tone: 10.5, shine: 0.9 };
export const GOLD = plateOf(RAMP.gold, 8.5);
export const BRONZE = plateOf(RAMP.tan, 7);
export const LEATHER = hide(RAMP.wood, 6);
export const DARK_LEATHER = hide(RAMP.wood, 4);
export const PALE_LEATHER = hide(RAMP.tan, 8);
export const WOOD: Material = { ramp: RAMP.wood, tone: 7.5, grain: 'wood' };
export const DARK_WOOD: Material = { ramp: RAMP.wood, tone: 4.8, grain: 'wood' };
export const BONE: Material = { ramp: RAMP.cream, tone: 10.5, grain: 'hide' };
export const HOOF: Material = { ramp: RAMP.dark, tone: 6 };
export const STONE: Material = { ramp: RAMP.stone, tone: 8, grain: 'stone' };
export const LINEN = cloth(RAMP.cream, 10.5);

/** Chain mail. */
export const MAIL: Material = {
  ramp: RAMP.steel,
  tone: 6.6,
  grain: 'scales',
  shine: 0.35,
};

/** The same material with another colour wherever `where` is true, in the solid's own coordinates. */
export function trimmed(
  base: Material,
  ramp: Ramp,
  tone: number,
  where: (x: number, y: number, z: number) => boolean,
): Material {
  // Built once, so each point that `where` accepts gets the same object.
  const colour = { ramp, tone };
  // Grain, shading and shine come from the base; only ramp and tone change. Where `where` is
  // false, the paint of the base decides, so trims can be nested and the outermost wins. A base
  // without paint yields undefined there, which leaves the material's own colour.
  return { ...base, paint: (x, y, z) => (where(x, y, z) ? colour : base.paint?.(x, y, z)) };
}
