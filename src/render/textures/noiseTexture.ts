/** Smooth noise that repeats without a seam, for patches on the ground, clouds and waves. */

import { hashPoint } from '../../land/ground/noise';
import type { Gpu } from '../gl/gpu';
import { TEXTURE_UNIT } from '../gl/program';

export const NOISE_SIDE = 256;
const OCTAVES = [
  { cells: 8, share: 0.5 },
  { cells: 16, share: 0.26 },
  { cells: 32, share: 0.14 },
  { cells: 64, share: 0.1 },
] as const;

/** Offsets at which the four channels read the same noise: far enough apart to be independent. */
const SHIFTS = [0, 83 * NOISE_SIDE + 41, 157 * NOISE_SIDE + 139, 211 * NOISE_SIDE + 201] as const;

/** Four independent noises, one in each channel. */
export function paintNoise(): Uint8Array {
  const sum = new Float32Array(NOISE_SIDE * NOISE_SIDE);
  for (const { cells, share } of OCTAVES) {
    const scale = cells / NOISE_SIDE;
    for (let y = 0; y < NOISE_SIDE; y++) {
      const row = Math.floor(y * scale);
      const v = ease(y * scale - row);
      for (let x = 0; x < NOISE_SIDE; x++) {
        const column = Math.floor(x * scale);
        const u = ease(x * scale - column);
        const value = (c: number, r: number) => hashPoint(c % cells, r % cells, cells);
        const south = value(column, row) * (1 - u) + value(column + 1, row) * u;
        const north = value(column, row + 1) * (1 - u) + value(column + 1, row + 1) * u;
        sum[y * NOISE_SIDE + x]! += (south * (1 - v) + north * v) * share;
      }
    }
  }
  // Stretched, so that all values from 0 to 1 are about equally frequent.
  const noise = Uint8Array.from(sum, (value) => Math.min(Math.max((value - 0.5) * 1.9 + 0.5, 0), 1) * 255);
  return Uint8Array.from({ length: noise.length * 4 }, (_, at) => {
    const y = Math.floor(at / 4 / NOISE_SIDE);
    const x = (at >> 2) % NOISE_SIDE;
    const shift = SHIFTS[at & 3]!;
    return noise[
      ((y + Math.floor(shift / NOISE_SIDE)) % NOISE_SIDE) * NOISE_SIDE + ((x + shift) % NOISE_SIDE)
    ]!;
  });
}

function ease(share: number): number {
  return share * share * (3 - 2 * share);
}

export function createNoiseTexture(gpu: Gpu, noise: Uint8Array): WebGLTexture {
  const { gl } = gpu;
  const texture = gl.createTexture();
  gpu.activate(TEXTURE_UNIT.noise);
  gl.bindTexture(gl.TEXTURE_2D, texture);
  gl.texStorage2D(gl.TEXTURE_2D, 9, gl.RGBA8, NOISE_SIDE, NOISE_SIDE);
  gl.texSubImage2D(gl.TEXTURE_2D, 0, 0, 0, NOISE_SIDE, NOISE_SIDE, gl.RGBA, gl.UNSIGNED_BYTE, noise);
  gl.generateMipmap(gl.TEXTURE_2D);
  gl.texParameteri(gl.TEXTURE_2D, gl.TEXTURE_MIN_FILTER, gl.LINEAR_MIPMAP_NEAREST);
  return texture;
}
