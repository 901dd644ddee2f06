import type { Vec3 } from '../../core/units';
import type { Surroundings } from '../../render/types';

/** Lit evenly from all sides, with a plain background colour. */
export const plainRoom = (colour: Vec3): Surroundings => ({
  kind: 'indoors',
  ambient: [1, 1, 1],
  visibility: 90,
  fog: { start: 30, end: 60, colour },
});
