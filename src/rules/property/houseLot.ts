/** The ground that goes with a house: where its walls stand, and how far its yard reaches. */

import type { Vec3 } from '../../core/units';

/** Seen from above: its western, southern, eastern and northern edge. */
export type Rect = readonly [x0: number, z0: number, x1: number, z1: number];

export interface HouseLot {
  /** With its eaves. */
  readonly house: Rect;
  readonly walls: readonly Rect[];
  readonly lot: Rect;
  /** Of its floor. */
  readonly y: number;
}

/** Metres of ground around a house. */
const YARD = 6;

/** Counted from the origin of the block that the house stands in; null for a box that is none. */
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
