/** Rounding and interpolation with the same result on every machine: each step in single precision. */

import { clamp } from './scalar';

const single = Math.fround;

/** Nearest integer; a half rounds to the even neighbour. */
export function roundHalfToEven(x: number): number {
  const below = Math.floor(x);
  const rest = x - below;
  if (rest < 0.5) return below;
  if (rest > 0.5) return below + 1;
  return below % 2 === 0 ? below : below + 1;
}

export function lerpFloat32(a: number, b: number, share: number): number {
  return single(a + single(single(b - a) * clamp(share, 0, 1)));
}

type Four = readonly [number, number, number, number];

/** Interpolates four components. Unlike `lerpFloat32` it rounds the fraction to single precision first. */
export function lerp4Float32(a: Four, b: Four, share: number): [number, number, number, number] {
  const rounded = single(clamp(share, 0, 1));
  const blend = (from: number, to: number) => single(from + single(single(to - from) * rounded));
  return [blend(a[0], b[0]), blend(a[1], b[1]), blend(a[2], b[2]), blend(a[3], b[3])];
}
