/**
 * Rocks of wilderness layouts. Boulders are drawn as models. Rocks larger than a house become part of the ground, so
 * that players can walk on them and see them from afar.
 */

import type { LayoutObject } from './layout';

/** Half the size of each rock model at scale 1, in metres: the radii of an ellipsoid around its pivot. */
export const ROCK_SIZES: Readonly<Record<number, readonly [x: number, y: number, z: number]>> = {
  21810: [12, 22, 12],
  21811: [18, 26, 18],
  21812: [42, 92, 42],
  21813: [165, 450, 165],
  41719: [5, 2, 5],
  60610: [0.5, 0.5, 0.5],
  60711: [0.32, 0.5, 0.32],
  60712: [0.36, 0.42, 0.36],
  60713: [0.42, 0.4, 0.42],
  60714: [0.34, 0.46, 0.34],
  60715: [0.36, 0.48, 0.36],
  60716: [0.4, 0.44, 0.4],
  60717: [0.26, 0.46, 0.32],
  60718: [0.4, 0.45, 0.4],
  60719: [0.4, 0.4, 0.4],
  60720: [0.38, 0.5, 0.38],
};

/** Larger boulders become part of the ground. The ground's vertices are too far apart for smaller ones. */
const MAX_BOULDER_M = 17;
/** Objects placed deeper than this, in metres, are ignored. */
const MAX_DEPTH_M = 5000;

export interface RockEgg {
  readonly x: number;
  readonly y: number;
  readonly z: number;
  /**
   * Height of the upper surface at an offset from the middle: y + east * dx + north * dz + high * sqrt(1 - reach(dx,
   * dz)).
   */
  readonly east: number;
  readonly north: number;
  readonly high: number;
  readonly xx: number;
  readonly xz: number;
  readonly zz: number;
  /** Half its size eastwards, northwards and upwards. */
  readonly wide: number;
  readonly deep: number;
  readonly tall: number;
}

/** 0 in the middle of a rock, seen from above, and 1 at its edge. The offset from the middle is in metres. */
export function reachOf({ xx, xz, zz }: Pick<RockEgg, 'xx' | 'xz' | 'zz'>, dx: number, dz: number): number {
  return xx * dx * dx + 2 * xz * dx * dz + zz * dz * dz;
}

/** Height of a rock's upper side at a position in its layout; -Infinity beside it. */
export function topOf(rock: RockEgg, x: number, z: number): number {
  const [dx, dz] = [x - rock.x, z - rock.z];
  const reach = reachOf(rock, dx, dz);
  if (reach >= 1) return -Infinity;
  return rock.y + rock.east * dx + rock.north * dz + rock.high * Math.sqrt(1 - reach);
}

/** The ellipsoid of a rock in its layout; null for other objects. */
export function rockEgg(object: LayoutObject): RockEgg | null {
  const size = object.modelId === undefined ? undefined : ROCK_SIZES[object.modelId];
  if (!size || object.posY < -MAX_DEPTH_M) return null;
  const { rotW: w, rotX: x, rotY: y, rotZ: z } = object;
  // The rock's axes in the layout's frame.
  const axes = [
    [1 - 2 * (y * y + z * z), 2 * (x * y + w * z), 2 * (x * z - w * y)],
    [2 * (x * y - w * z), 1 - 2 * (x * x + z * z), 2 * (y * z + w * x)],
    [2 * (x * z + w * y), 2 * (y * z - w * x), 1 - 2 * (x * x + y * y)],
  ] as const;
  const radii = [size[0] * object.scaleX, size[1] * object.scaleY, size[2] * object.scaleZ];
  // Entry of the ellipsoid's covariance matrix.
  const spread = (i: 0 | 1 | 2, j: 0 | 1 | 2) =>
    axes.reduce((sum, axis, index) => sum + axis[i] * axis[j] * radii[index]! ** 2, 0);
  const [sxx, sxz, szz] = [spread(0, 0), spread(0, 2), spread(2, 2)];
  const [sxy, syz, syy] = [spread(0, 1), spread(1, 2), spread(1, 1)];
  const area = sxx * szz - sxz * sxz;
  const east = (sxy * szz - syz * sxz) / area;
  const north = (syz * sxx - sxy * sxz) / area;
  return {
    x: object.posX,
    y: object.posY,
    z: object.posZ,
    east,
    north,
    high: Math.sqrt(Math.max(0, syy - east * sxy - north * syz)),
    xx: szz / area,
    xz: -sxz / area,
    zz: sxx / area,
    wide: Math.sqrt(sxx),
    deep: Math.sqrt(szz),
    tall: Math.sqrt(syy),
  };
}

/** Maximum height of rocks by layout, in metres. Higher ones are reduced. */
const CEILINGS = [
  ['WOX_Mountain_', 900],
  ['WOX_Rocks_Large_', 75],
  ['WOX_Rocks_Medium_', 45],
  ['WOX_Rocks_Small_', 26],
  ['WOX_Rocks_Cave_', 34],
] as const;

/** 0 for layouts whose rocks are all drawn as models. */
export function ceilingOf(layoutName: string): number {
  return CEILINGS.find(([prefix]) => layoutName.startsWith(prefix))?.[1] ?? 0;
}

export function isPressed(layoutName: string, { wide, deep }: RockEgg): boolean {
  return ceilingOf(layoutName) > 0 && Math.min(wide, deep) * 2 > MAX_BOULDER_M;
}

/** Maximum size of a rock model in metres. Larger ones would cover the quays and the land around docks. */
const MAX_MODEL_M = 60;

/** Whether a rock is drawn as a model. */
export function isBoulder(layoutName: string, egg: RockEgg): boolean {
  return !isPressed(layoutName, egg) && Math.min(egg.wide, egg.deep) * 2 <= MAX_MODEL_M;
}
