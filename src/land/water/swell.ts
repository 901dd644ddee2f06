/**
 * The long waves of the sea. The picture and whatever floats on it take them from here, so that a boat rises with the
 * water that one sees.
 */

import { smoothstep } from '../../core/maths/scalar';
import { MAP_PIXEL_METRES } from '../../core/units';

/** Two trains of waves, one across the other: crests in a map pixel, and radians a second. */
export const SWELL = {
  east: { crests: 8, pace: 0.9, begins: 0 },
  north: { crests: 10, pace: 0.63, begins: 1 },
  /** Metres that the water rises at the shore in still air, and more for each metre a second of wind. */
  still: 0.05,
  byWind: 0.02,
  /** The same for the open sea, which begins and ends to grow at these depths. */
  openByWind: 0.055,
  shallow: 2,
  deep: 9,
  /** Metres from the edge of a map pixel within which the waves die down. */
  calmBorder: 45,
} as const;

const wave = ({ crests, pace, begins }: (typeof SWELL)['east' | 'north'], metres: number, seconds: number) =>
  Math.sin(seconds * pace + (metres / MAP_PIXEL_METRES) * crests * Math.PI * 2 + begins);

/** Metres to the nearer edge of the map pixel. */
function inward(metres: number): number {
  const within = ((metres % MAP_PIXEL_METRES) + MAP_PIXEL_METRES) % MAP_PIXEL_METRES;
  return Math.min(within, MAP_PIXEL_METRES - within);
}

/** How far the sea has risen over its level; metres east and north count from any map pixel's corner. */
export function swellAt(east: number, north: number, depth: number, wind: number, seconds: number): number {
  const open = smoothstep(SWELL.shallow, SWELL.deep, depth) * SWELL.openByWind;
  const calm = smoothstep(0, SWELL.calmBorder, Math.min(inward(east), inward(north)));
  const height = (SWELL.still + wind * (SWELL.byWind + open)) * calm;
  return (height * (wave(SWELL.east, east, seconds) + wave(SWELL.north, north, seconds))) / 2;
}
