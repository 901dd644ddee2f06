/** Paints the map's ground: colours on vellum, shading on slopes, and lines along the shore. */

import type { Steps } from '../../core/steps';
import { WORLD_HEIGHT, WORLD_WIDTH } from '../../core/units';
import type { Atlas } from './atlas';

/** A section of the map, in map pixels. */
export interface LandView {
  readonly x: number;
  readonly y: number;
  /** Width from west to east. */
  readonly across: number;
}

const NOISE_SIDE = 256;
let noise: Float32Array | undefined;

/** Smooth tileable noise from -1 to 1, cached; each step is one row. */
export function* paperGrain(): Steps<Float32Array> {
  if (noise) return noise;
  const grain = new Float32Array(NOISE_SIDE * NOISE_SIDE);
  let seed = 7;
  const rough = Float32Array.from({ length: grain.length }, () => {
    seed = (seed * 1664525 + 1013904223) >>> 0;
    return seed / 0x80000000 - 1;
  });
  for (const [cell, share] of [
    [16, 0.55],
    [6, 0.3],
    [2, 0.15],
  ] as const) {
    for (let y = 0; y < NOISE_SIDE; y++) {
      yield;
      for (let x = 0; x < NOISE_SIDE; x++) {
        const [gx, gy] = [Math.floor(x / cell), Math.floor(y / cell)];
        const [fx, fy] = [ease((x % cell) / cell), ease((y % cell) / cell)];
        const side = Math.ceil(NOISE_SIDE / cell);
        const at = (ix: number, iy: number) =>
          rough[((iy % side) * NOISE_SIDE + (ix % side)) % rough.length]!;
        const top = at(gx, gy) * (1 - fx) + at(gx + 1, gy) * fx;
        const low = at(gx, gy + 1) * (1 - fx) + at(gx + 1, gy + 1) * fx;
        grain[y * NOISE_SIDE + x]! += (top * (1 - fy) + low * fy) * share;
      }
    }
  }
  noise = grain;
  return grain;
}
const ease = (t: number) => t * t * (3 - 2 * t);

const VELLUM = [236, 222, 188] as const;
const SEA = [176, 192, 184] as const;
const INK = [74, 48, 28] as const;
/** Distances from the shore in map pixels at which lines are drawn on the sea. */
const WAVES = [0.55, 1.15, 1.9, 2.8] as const;
const RELIEF = 1.5;

/**
 * Paints a section of the map; each step is one row. Values are interpolated between map pixels, so that
 * shores are smooth.
 */
export function* paintLand(atlas: Atlas, view: LandView, width: number, height: number): Steps<ImageData> {
  const image = new ImageData(width, height);
  const pixels = image.data;
  const { shore, light, wash } = atlas;
  const grain = yield* paperGrain();
  const step = view.across / width;
  const left = view.x - view.across / 2;
  const top = view.y - (step * height) / 2;
  /** Width of ink lines in map pixels. */
  const line = step * 1.4;
  for (let row = 0; row < height; row++) {
    const south = top + (row + 0.5) * step - 0.5;
    const v = Math.max(0, Math.min(WORLD_HEIGHT - 1.001, south));
    const y = Math.floor(v);
    const fy = v - y;
    for (let column = 0; column < width; column++) {
      const east = left + (column + 0.5) * step - 0.5;
      const u = Math.max(0, Math.min(WORLD_WIDTH - 1.001, east));
      const x = Math.floor(u);
      const fx = u - x;
      const a = y * WORLD_WIDTH + x;
      const c = Math.min(a + WORLD_WIDTH, shore.length - 2);
      const wa = (1 - fx) * (1 - fy);
      const wb = fx * (1 - fy);
      const wc = (1 - fx) * fy;
      const wd = fx * fy;
      const wobble = grain[((v * 24) & 255) * NOISE_SIDE + ((u * 24) & 255)]!;
      const paper = grain[((row * 0.7) & 255) * NOISE_SIDE + ((column * 0.7) & 255)]!;
      // Beyond the world there is only sea.
      const beyond = Math.abs(east - u) + Math.abs(south - v);
      const inland = shore[a]! * wa + shore[a + 1]! * wb + shore[c]! * wc + shore[c + 1]! * wd;
      const away = inland + wobble * 0.28 - beyond;
      const out = (row * width + column) * 4;
      let shade = paper * 7;
      let r: number;
      let g: number;
      let b: number;
      if (away > 0) {
        const mix = 0.52 + wobble * 0.18;
        const dye = (channel: number) => {
          const own =
            wash[a * 3 + channel]! * wa +
            wash[a * 3 + 3 + channel]! * wb +
            wash[c * 3 + channel]! * wc +
            wash[c * 3 + 3 + channel]! * wd;
          return VELLUM[channel]! * (1 - mix) + own * mix;
        };
        r = dye(0);
        g = dye(1);
        b = dye(2);
        const slope = light[a]! * wa + light[a + 1]! * wb + light[c]! * wc + light[c + 1]! * wd;
        shade += Math.max(-40, Math.min(14, slope * -RELIEF));
        // The colour is darker at the shore.
        shade -= 20 * Math.max(0, 1 - away / 0.9);
      } else {
        const open = Math.min(1, -away / 6);
        r = SEA[0] + 16 * open;
        g = SEA[1] + 12 * open;
        b = SEA[2] + 6 * open;
        for (const wave of WAVES) {
          const off = Math.abs(-away - wave) / line;
          if (off < 1) shade -= (1 - off) * (30 - wave * 8);
        }
      }
      const edge = Math.max(0, 1 - Math.abs(away) / (line * 1.1));
      pixels[out] = (r + shade) * (1 - edge) + INK[0] * edge;
      pixels[out + 1] = (g + shade) * (1 - edge) + INK[1] * edge;
      pixels[out + 2] = (b + shade) * (1 - edge) + INK[2] * edge;
      pixels[out + 3] = 255;
    }
    yield;
  }
  return image;
}
