/**
 * Texture for the border between two climates: patches that become denser towards the other side. All map pixels use
 * the same texture, so that patches of neighbours fit together.
 */

import { clamp, mix } from '../../core/maths/scalar';
import { MAP_PIXEL_METRES } from '../../core/units';
import type { Gpu } from '../gl/gpu';
import { TEXTURE_UNIT } from '../gl/program';
import { NOISE_SIDE } from './noiseTexture';

const SIDE = 512;
const HALF_WIDTH_METRES = 95;
/** Width of the transition in metres, before patches break it up. */
const BAND_METRES = 70;
/** Noise that moves the border (weights in metres), and noise for the patches (weights as fractions). */
const WARP = [
  { repeats: 1, weight: 34 },
  { repeats: 2, weight: 12 },
] as const;
const PATCH = [
  { repeats: 3, weight: 0.62 },
  { repeats: 7, weight: 0.38 },
] as const;
const STRETCH = 1.5;
const SOFT_EDGE = 0.16;
/** Different noise for borders to the east and west, and for those to the south and north. */
const SALTS = [11, 31] as const;

/**
 * Two bytes for each point of a map pixel: how much of the ground has its own climate, beside its neighbours along x
 * and along z.
 */
export function paintClimateEdges(noise: Uint8Array): Uint8Array {
  const shares = new Uint8Array(SIDE * SIDE * 2).fill(255);
  const width = Math.ceil((HALF_WIDTH_METRES / MAP_PIXEL_METRES) * SIDE);
  for (let along = 0; along < SIDE; along++) {
    if (along >= width && along < SIDE - width) continue;
    for (let across = 0; across < SIDE; across++) {
      shares[(across * SIDE + along) * 2] = shareAt(noise, along, along, across, SALTS[0]) * 255;
      shares[(along * SIDE + across) * 2 + 1] = shareAt(noise, along, across, along, SALTS[1]) * 255;
    }
  }
  return shares;
}

function shareAt(noise: Uint8Array, along: number, x: number, z: number, salt: number): number {
  const share = (along + 0.5) / SIDE;
  const isLow = share < 0.5;
  const metres = (isLow ? share : share - 1) * MAP_PIXEL_METRES;
  const sum = (octaves: readonly { repeats: number; weight: number }[], first: number) =>
    octaves.reduce((total, { repeats, weight }, octave) => {
      const shift = salt + first + octave;
      const u = ((x + 0.5) / SIDE) * repeats + shift * 0.371;
      const v = ((z + 0.5) / SIDE) * repeats + shift * 0.713;
      return total + weight * noiseAt(noise, u, v);
    }, 0);
  const warped = metres + 2 * sum(WARP, 0) - WARP[0].weight - WARP[1].weight;
  const own = clamp(0.5 + warped / (2 * BAND_METRES), 0, 1);
  const patch = clamp((sum(PATCH, WARP.length) - 0.5) * STRETCH + 0.5, 0, 1);
  const edge = clamp(((1 + 2 * SOFT_EDGE) * own - patch) / (2 * SOFT_EDGE), 0, 1);
  const soft = edge * edge * (3 - 2 * edge);
  return isLow ? soft : 1 - soft;
}

/** First channel of the noise, interpolated. The noise repeats at whole numbers. */
function noiseAt(noise: Uint8Array, u: number, v: number): number {
  const x = u * NOISE_SIDE - 0.5;
  const y = v * NOISE_SIDE - 0.5;
  const column = Math.floor(x);
  const row = Math.floor(y);
  const at = (east: number, north: number) =>
    noise[(((row + north) & (NOISE_SIDE - 1)) * NOISE_SIDE + ((column + east) & (NOISE_SIDE - 1))) * 4]!;
  const south = mix(at(0, 0), at(1, 0), x - column);
  return mix(south, mix(at(0, 1), at(1, 1), x - column), y - row) / 255;
}

export function createClimateEdges(gpu: Gpu, shares: Uint8Array): void {
  const { gl } = gpu;
  gpu.activate(TEXTURE_UNIT.climateEdges);
  gl.bindTexture(gl.TEXTURE_2D, gl.createTexture());
  gl.texStorage2D(gl.TEXTURE_2D, 1, gl.RG8, SIDE, SIDE);
  gl.texSubImage2D(gl.TEXTURE_2D, 0, 0, 0, SIDE, SIDE, gl.RG, gl.UNSIGNED_BYTE, shares);
  gl.texParameteri(gl.TEXTURE_2D, gl.TEXTURE_MIN_FILTER, gl.LINEAR);
  gl.texParameteri(gl.TEXTURE_2D, gl.TEXTURE_WRAP_S, gl.CLAMP_TO_EDGE);
  gl.texParameteri(gl.TEXTURE_2D, gl.TEXTURE_WRAP_T, gl.CLAMP_TO_EDGE);
}
