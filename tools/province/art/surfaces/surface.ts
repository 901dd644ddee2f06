/** Common parts of the recipes for building surfaces. */

import { fractal, hash, noise } from '../noise';
import { RAMP, type Ramp } from '../palette';
import { woodGrain } from '../patterns';
import type { Grain, LightStyle, Recipe, TRANSPARENT } from '../relief';

/** Size of one repetition of a texture in metres, if it has no `metres` of its own. */
export const REPEAT_METRES = 3.2;
export const PIXELS_PER_METRE = 40;
const REPEAT_PIXELS = REPEAT_METRES * PIXELS_PER_METRE;

export interface SurfacePicture extends LightStyle {
  readonly recipe: Recipe;
  /** Size that the texture covers. */
  readonly metres?: readonly [width: number, height: number];
  /** Follows from `metres` if absent. Textures of one size are drawn together. */
  readonly pixels?: readonly [width: number, height: number];
  readonly wraps?: boolean;
  readonly glows?: boolean;
  /** Animated surfaces: `at` returns the recipe for a time from 0 to 1. */
  readonly motion?: {
    readonly frames: number;
    readonly perSecond: number;
    readonly at: (time: number) => Recipe;
  };
}

export function put(grain: Grain, ramp: Ramp | typeof TRANSPARENT, shade: number, height: number): void {
  grain.ramp = ramp;
  grain.shade = shade;
  grain.height = height;
}

/** Wood with its fibres along v. `tone` is the shade of the plain board. */
export function putWood(
  grain: Grain,
  u: number,
  v: number,
  tone: number,
  height: number,
  seed: number,
): void {
  const fibre = woodGrain(u, v, seed);
  put(grain, RAMP.wood, tone + fibre * 1.5, height + fibre * 0.35);
}

/** Beaten or cast metal: small dents and a soft shine. */
export function putMetal(
  grain: Grain,
  ramp: Ramp,
  u: number,
  v: number,
  tone: number,
  height: number,
  seed: number,
): void {
  const dents = noise(u, v, 24, 24, seed) * 0.5;
  put(grain, ramp, tone + fractal(u, v, 3, 3, seed + 1) * 2, height + dents);
}

/** Woven cloth. Folds are left to the recipe. */
export function putCloth(grain: Grain, ramp: Ramp, u: number, v: number, tone: number, height: number): void {
  const x = Math.floor(u * REPEAT_PIXELS);
  const y = Math.floor(v * REPEAT_PIXELS);
  const thread = ((x + y) & 1) * 0.5 + hash(x, y, 71) * 0.5;
  put(grain, ramp, tone + thread, height);
}
