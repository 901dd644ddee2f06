/**
 * Lighting for all flat textures. A recipe gives the height, colour ramp and shade of each point. Light from the upper
 * left is then added in the same way for all.
 */

import { type Bitmap, MASK_INDEX } from '../../../src/assets/records';
import { colour, type Ramp, SHADES } from './palette';

/** A transparent point. */
export const TRANSPARENT = -1;

/** Result of a recipe for one point. */
export interface Grain {
  /** In pixels, so that slopes look the same in all sizes. */
  height: number;
  ramp: Ramp | typeof TRANSPARENT;
  /** 0 (black) to 15 (white) on a flat surface. */
  shade: number;
}

/** u and v are relative to the texture's width and height, with v downwards. */
export type Recipe = (u: number, v: number, grain: Grain) => void;

/** The texture before lighting, one value per pixel. */
export interface Field {
  readonly width: number;
  readonly height: number;
  /** Tiles seamlessly. Not used for doors and signs. */
  readonly wraps: boolean;
  readonly ground: Float32Array;
  readonly shades: Float32Array;
  readonly ramps: Int8Array;
}

export interface LightStyle {
  /** Strength of the light on slopes; 1 is stone in sunlight. */
  readonly relief?: number;
  /** How much hollows are darkened. */
  readonly hollows?: number;
  /** Removes brightness differences wider than a quarter of the texture, which would make the repetition visible. */
  readonly even?: number;
}

const LIGHT = { x: -0.46, y: -0.58, z: 0.67 };
/** Length of the short shadows, in steps towards the light. */
const SHADOW_STEPS = 4;

export function computeField(width: number, height: number, wraps: boolean, recipe: Recipe): Field {
  const field: Field = {
    width,
    height,
    wraps,
    ground: new Float32Array(width * height),
    shades: new Float32Array(width * height),
    ramps: new Int8Array(width * height),
  };
  const grain: Grain = { height: 0, ramp: 0, shade: 8 };
  for (let y = 0, at = 0; y < height; y++) {
    for (let x = 0; x < width; x++, at++) {
      grain.height = 0;
      recipe((x + 0.5) / width, (y + 0.5) / height, grain);
      field.ground[at] = grain.height;
      field.shades[at] = grain.shade;
      field.ramps[at] = grain.ramp;
    }
  }
  return field;
}

/** Lights the field and picks a palette colour for each pixel. Overwrites the field. */
export function lightField(field: Field, style: LightStyle): Bitmap {
  const { width, height, shades, ramps } = field;
  light(field, style.relief ?? 1, style.hollows ?? 1);
  if (style.even) evenOut(field, style.even);

  const data = new Uint8Array(width * height);
  for (let at = 0; at < data.length; at++) {
    const ramp = ramps[at]!;
    // The ends of a ramp are reserved for outlines and highlights.
    const shade = Math.min(SHADES - 1.5, Math.max(0.6, shades[at]!));
    data[at] = ramp === TRANSPARENT ? MASK_INDEX : colour(ramp, shade);
  }
  return { width, height, data, palette: null };
}

function light(field: Field, relief: number, hollows: number): void {
  const { width, height, ground, shades } = field;
  const around = blur(ground, field, 3);
  for (let y = 0, at = 0; y < height; y++) {
    const above = neighbour(y - 1, height, field.wraps) * width;
    const below = neighbour(y + 1, height, field.wraps) * width;
    for (let x = 0; x < width; x++, at++) {
      const left = neighbour(x - 1, width, field.wraps);
      const right = neighbour(x + 1, width, field.wraps);
      const here = ground[at]!;
      const slopeX = (ground[y * width + right]! - ground[y * width + left]!) / 2;
      const slopeY = (ground[below + x]! - ground[above + x]!) / 2;
      const facing =
        (LIGHT.z - slopeX * LIGHT.x - slopeY * LIGHT.y) / Math.sqrt(slopeX * slopeX + slopeY * slopeY + 1);
      let shadow = 0;
      for (let step = 1; step <= SHADOW_STEPS; step++) {
        const sx = neighbour(Math.round(x + LIGHT.x * step * 1.4), width, field.wraps);
        const sy = neighbour(Math.round(y + LIGHT.y * step * 1.4), height, field.wraps);
        shadow = Math.max(shadow, ground[sy * width + sx]! - here - step * 0.9);
      }
      const sunk = Math.max(0, around[at]! - here);
      shades[at]! +=
        (facing - LIGHT.z) * 6.5 * relief -
        Math.min(3.5, sunk * 1.3) * hollows -
        Math.min(2.2, shadow) * hollows;
    }
  }
}

function evenOut(field: Field, share: number): void {
  const { shades } = field;
  const wide = blur(blur(shades, field, field.width >> 3), field, field.width >> 3);
  let mean = 0;
  for (const shade of wide) mean += shade / wide.length;
  for (let at = 0; at < shades.length; at++) shades[at]! -= (wide[at]! - mean) * share;
}

function neighbour(at: number, size: number, wraps: boolean): number {
  if (at >= 0 && at < size) return at;
  if (!wraps) return at < 0 ? 0 : size - 1;
  return at < 0 ? at + size : at - size;
}

/** Box blur: first along the rows, then along the columns. */
function blur(values: Float32Array, field: Field, radius: number): Float32Array {
  const { width, height, wraps } = field;
  const rows = new Float32Array(values.length);
  const result = new Float32Array(values.length);
  const share = 1 / (radius * 2 + 1);
  for (let y = 0; y < height; y++) {
    let sum = 0;
    for (let i = -radius; i <= radius; i++) sum += values[y * width + neighbour(i, width, wraps)]!;
    for (let x = 0; x < width; x++) {
      rows[y * width + x] = sum * share;
      sum += values[y * width + neighbour(x + radius + 1, width, wraps)]!;
      sum -= values[y * width + neighbour(x - radius, width, wraps)]!;
    }
  }
  for (let x = 0; x < width; x++) {
    let sum = 0;
    for (let i = -radius; i <= radius; i++) sum += rows[neighbour(i, height, wraps) * width + x]!;
    for (let y = 0; y < height; y++) {
      result[y * width + x] = sum * share;
      sum += rows[neighbour(y + radius + 1, height, wraps) * width + x]!;
      sum -= rows[neighbour(y - radius, height, wraps) * width + x]!;
    }
  }
  return result;
}
