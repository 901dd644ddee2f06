/** Rounding and blending that come out alike on every machine, each step in single precision. */

import { clamp } from './scalar';

const single = Math.fround;

/** The nearest whole number; an exact half goes to the even neighbour. */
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

/** Blends four components; here the share itself is rounded first. */
export function lerp4Float32(a: Four, b: Four, share: number): [number, number, number, number] {
  const rounded = single(clamp(share, 0, 1));
  const blend = (from: number, to: number) => single(from + single(single(to - from) * rounded));
  return [blend(a[0], b[0]), blend(a[1], b[1]), blend(a[2], b[2]), blend(a[3], b[3])];
}
