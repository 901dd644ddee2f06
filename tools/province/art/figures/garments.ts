/** Common clothes. */

import { RAMP, type Ramp } from '../palette';
import type { Material } from '../solids/solid';
import { cloth, LINEN, trimmed } from './materials';
import type { Clothes } from './person';

/**
 * Shared materials, and functions that return matching top, legs and skirt to spread into a
 * person's clothes.
 */
export const BLACK = cloth(RAMP.dark, 7);
export const RED = cloth(RAMP.red, 5);
export const BLUE = cloth(RAMP.blue, 5.4);
export const GREEN = cloth(RAMP.grass, 5);
export const FRUIT: Material = { ramp: RAMP.red, tone: 8 };
export const REED: Material = { ramp: RAMP.straw, tone: 7.5 };

/** A long dress with an apron over it. */
export function apron(dress_: Material, over: Material = LINEN): Pick<Clothes, 'top' | 'legs' | 'skirt'> {
  // The apron is painted on the skirt, not built: a strip 0.2 wide, on the front only.
  return {
    top: dress_,
    legs: dress_,
    skirt: [0.95, trimmed(dress_, over.ramp, over.tone, (x, _y, z) => z > 0 && Math.abs(x) < 0.1)],
  };
}

export function gown(stuff: Material, trim: Ramp = RAMP.gold): Pick<Clothes, 'top' | 'legs' | 'skirt'> {
  // Trim covers the top's upper front, the skirt's hem all round, and two front stripes from 0.059
  // to 0.081 either side of the middle.
  return {
    top: trimmed(stuff, trim, 8.5, (_x, y, z) => z > 0 && y > 0.11),
    legs: stuff,
    skirt: [
      1,
      trimmed(stuff, trim, 8.5, (x, y, z) => y < 0.05 || (z > 0 && Math.abs(Math.abs(x) - 0.07) < 0.011)),
    ],
  };
}
