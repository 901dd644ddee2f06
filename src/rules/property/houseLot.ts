/** The ground plan of a house and its yard. */

import type { Vec3 } from '../../core/units';

/** A rectangle on the ground: west, south, east and north edge. */
export type Rect = readonly [x0: number, z0: number, x1: number, z1: number];

export interface HouseLot {
  /** Including the eaves. */
  readonly house: Rect;
  readonly walls: readonly Rect[];
  readonly lot: Rect;
  /** Height of the floor. */
  readonly y: number;
}

/** Metres of yard on each side. */
const YARD = 6;

/** Relative to the origin of the house's block; null for an invalid box. */
export function houseLotRect(
  origin: Vec3,
  bounds: readonly number[],
  margin = YARD,
  walls: readonly Rect[] = [],
): HouseLot | null {
  const [x0 = Number.NaN, y0 = Number.NaN, z0 = Number.NaN, x1 = Number.NaN, , z1 = Number.NaN] = bounds;
  const [ox, oy, oz] = origin;
  const counted = ([west, south, east, north]: Rect): Rect => [west - ox, south - oz, east - ox, north - oz];
  const house = counted([x0, z0, x1, z1]);
  const [west, south, east, north] = house;
  if (!(east > west && north > south)) return null;
  return {
    house,
    walls: walls.length > 0 ? walls.map(counted) : [house],
    lot: [west - margin, south - margin, east + margin, north + margin],
    y: y0 - oy,
  };
}

export const isWithin = ([x0, z0, x1, z1]: Rect, x: number, z: number, beyond = 0): boolean =>
  x >= x0 - beyond && x <= x1 + beyond && z >= z0 - beyond && z <= z1 + beyond;
