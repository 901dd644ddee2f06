/**
 * The long waves of the sea. Both the shader and floating objects use them, so that a boat rises with the visible
 * water.
 */

import { smoothstep } from '../../core/maths/scalar';
import { MAP_PIXEL_METRES } from '../../core/units';

/** Two wave trains, one across the other: crests per map pixel, radians per second, and phase. */
export const SWELL = {
  east: { crests: 8, pace: 0.9, begins: 0 },
  north: { crests: 10, pace: 0.63, begins: 1 },
  /** Amplitude at the shore in metres without wind, and increase for each metre per second of wind. */
  still: 0.05,
  byWind: 0.02,
  /** Additional increase on the open sea, which grows between these two depths in metres. */
  openByWind: 0.055,
  shallow: 2,
  deep: 9,
  /** Waves fade out within this distance from the edge of a map pixel, in metres. */
  calmBorder: 45,
} as const;

const wave = ({ crests, pace, begins }: (typeof SWELL)['east' | 'north'], metres: number, seconds: number) =>
  Math.sin(seconds * pace + (metres / MAP_PIXEL_METRES) * crests * Math.PI * 2 + begins);

/** Metres to the nearer edge of the map pixel. */
function inward(metres: number): number {
  const within = ((metres % MAP_PIXEL_METRES) + MAP_PIXEL_METRES) % MAP_PIXEL_METRES;
  return Math.min(within, MAP_PIXEL_METRES - within);
}

/** Height of the waves at a point in metres; `east` and `north` may count from the corner of any map pixel. */
export function swellAt(east: number, north: number, depth: number, wind: number, seconds: number): number {
  const open = smoothstep(SWELL.shallow, SWELL.deep, depth) * SWELL.openByWind;
  const calm = smoothstep(0, SWELL.calmBorder, Math.min(inward(east), inward(north)));
  const height = (SWELL.still + wind * (SWELL.byWind + open)) * calm;
  return (height * (wave(SWELL.east, east, seconds) + wave(SWELL.north, north, seconds))) / 2;
}
