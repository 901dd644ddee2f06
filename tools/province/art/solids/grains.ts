/** Surface textures such as hair, threads and dents. Each returns the shades to add. */

import { mix } from '../../../../src/core/maths/scalar';
import type { Grain } from './solid';

/**
 * Mixes three whole lattice coordinates into a repeatable value from 0 up to, but not including,
 * 1. Math.imul keeps the products in 32 bits, and the last shift leaves 24 unsigned bits, hence
 * the division by 2 ** 24.
 */
function hash3(x: number, y: number, z: number): number {
  let h = Math.imul(x, 0x27d4eb2d) ^ Math.imul(y, 0x165667b1) ^ Math.imul(z, 0x9e3779b1);
  h = Math.imul(h ^ (h >>> 15), 0x85ebca6b);
  return ((h ^ (h >>> 13)) >>> 8) / 16777216;
}

/** Smooth 3D noise from -1 to 1. */
export function noise3(x: number, y: number, z: number): number {
  // Rounding down, not towards zero, keeps the fractions from 0 to 1 for negative coordinates too.
  const x0 = Math.floor(x);
  const y0 = Math.floor(y);
  const z0 = Math.floor(z);
  const fx = x - x0;
  const fy = y - y0;
  const fz = z - z0;
  // The weights flatten out at both ends, so no creases show at cell borders: 0.25 becomes
  // 0.15625.
  const sx = fx * fx * (3 - 2 * fx);
  const sy = fy * fy * (3 - 2 * fy);
  const sz = fz * fz * (3 - 2 * fz);
  const near = mix(
    mix(hash3(x0, y0, z0), hash3(x0 + 1, y0, z0), sx),
    mix(hash3(x0, y0 + 1, z0), hash3(x0 + 1, y0 + 1, z0), sx),
    sy,
  );
  const far = mix(
    mix(hash3(x0, y0, z0 + 1), hash3(x0 + 1, y0, z0 + 1), sx),
    mix(hash3(x0, y0 + 1, z0 + 1), hash3(x0 + 1, y0 + 1, z0 + 1), sx),
    sy,
  );
  return mix(near, far, sz) * 2 - 1;
}

/**
 * A larger factor makes finer grain along that axis. Wood cells are 1/90 wide but 1/7 long in y,
 * which gives upright streaks.
 */
const GRAINS: Record<Grain, (x: number, y: number, z: number) => number> = {
  smooth: () => 0,
  // Vertical folds. Threads would be smaller than a pixel.
  cloth: (x, y, z) => noise3(x * 26, y * 6, z * 26) * 1.15,
  fur: (x, y, z) => noise3(x * 70, y * 26, z * 70) * 1.5 + noise3(x * 12, y * 9, z * 12) * 0.9,
  metal: (x, y, z) => noise3(x * 38, y * 38, z * 38) * 0.7,
  hide: (x, y, z) => noise3(x * 16, y * 16, z * 16) * 0.8 + noise3(x * 60, y * 60, z * 60) * 0.5,
  wood: (x, y, z) => noise3(x * 90, y * 7, z * 90) * 1.5,
  stone: (x, y, z) => noise3(x * 17, y * 17, z * 17) * 1.1 + noise3(x * 55, y * 55, z * 55) * 0.9,
  scales: (x, y, z) => Math.sin(x * 110) * Math.sin(y * 110 + z * 40) * 1.1,
  hair: (x, y, z) => noise3(x * 60, y * 9, z * 60) * 1.7,
  // Folding the noise at zero makes sharp dark creases; the result runs from -1 to 2.
  feathers: (x, y, z) => Math.abs(noise3(x * 34, y * 14, z * 34)) * 3 - 1,
};

export function grainShade(grain: Grain | undefined, x: number, y: number, z: number): number {
  return grain ? GRAINS[grain](x, y, z) : 0;
}
