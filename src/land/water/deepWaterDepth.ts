/** Depth of the open sea: a shelf along the coasts, then slopes, plains, ridges and trenches. */

import { clamp, mix, smoothstep } from '../../core/maths/scalar';
import { noiseAt } from '../ground/noise';

/** Metres from the nearest land. */
export interface Shore {
  readonly distance: number;
}

export interface SeaCountry {
  /** Roughness of the bed, from 0 to 1. */
  readonly roughness: number;
  /** Weight of small details. */
  readonly detail: number;
}

const SHELF_METRES = 24;
/** Metres from the shore at which the shelf ends, and at which the plain begins. */
const SHELF_ENDS = 900;
const PLAIN_BEGINS = 6500;

/** Smooth noise from -1 to 1 with a wavelength in metres. */
function swell(x: number, z: number, wavelength: number, ox: number, oz: number): number {
  return noiseAt((x + ox) / wavelength, (z + oz) / wavelength, 61) * 2 - 1;
}

/** Adds a mountain where a wide noise has its maximum. */
function seamount(x: number, z: number, height: number): number {
  return height * smoothstep(0.86, 0.99, noiseAt(x / 3100, z / 3100, 62));
}

/** Depth in metres below the surface; `depthSetting` is the depth of the deepest plain. */
export function deepWaterDepth(
  x: number,
  z: number,
  shore: Shore,
  country: SeaCountry,
  depthSetting: number,
): number {
  const deepest = Math.max(SHELF_METRES, depthSetting);
  const shelf = Math.min(SHELF_METRES, deepest) * (0.7 + 0.3 * country.roughness);
  const scale = deepest / 200;
  const profile =
    smoothstep(SHELF_ENDS, PLAIN_BEGINS, shore.distance) * (200 - shelf / scale) + shelf / scale;
  const rolling = profile + swell(x, z, 4200, 1000, -7000) * 0.3 * mix(1, 0.55, country.roughness) * profile;
  const detailed =
    rolling +
    swell(x, z, 330, -3300, 4400) * 24 * country.detail +
    swell(x, z, 80, 5500, -2200) * 6 * country.detail +
    swell(x, z, 900, 0, 0) * 18 * country.roughness;
  const room = shelf / Math.max(0.0001, scale);
  // Mountains and ridges stay far below the surface.
  const mount = seamount(x, z, (detailed - room) * 0.82);
  const ridge = seamount(z, -x, (detailed - room) * 0.88 * 0.4);
  const depth = (detailed - Math.max(0, mount) - Math.max(0, ridge)) * scale;
  return clamp(depth, shelf, deepest);
}
