import type { Vec3 } from '../../core/units';
import type { Surroundings } from '../../render/types';

/** Lit from everywhere, and beyond whoever stands in it nothing but a colour. */
export const plainRoom = (colour: Vec3): Surroundings => ({
  kind: 'indoors',
  ambient: [1, 1, 1],
  visibility: 90,
  fog: { start: 30, end: 60, colour },
});
