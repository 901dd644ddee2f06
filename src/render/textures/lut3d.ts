/** A 3D lookup texture that replaces each colour of the frame by the nearest one of the palette. */

import type { Palette } from '../../assets/records';
import type { Gpu } from '../gl/gpu';
import { TEXTURE_UNIT } from '../gl/program';

/**
 * Matches a grid of 32 × 32 × 32 colours against a palette on the CPU, then uploads the result.
 * `nearestColours` needs no GPU; its bytes go to `createLut3d`, which relies on their order: red
 * along x, green along y, blue along z.
 */
export interface Lut3dTexture {
  readonly size: number;
  readonly tex: WebGLTexture;
}

const SIZE = 32;
/** Slices per upload. */
const SLICES_PER_UPLOAD = 8;

/** Weights of red, green and blue: the eye distinguishes greens best and blues worst. */
const WEIGHTS = [3, 4, 2] as const;

export function nearestColours(palette: Palette): Uint8Array {
  const colours = palette.rgb;
  const cube = new Uint8Array(SIZE * SIZE * SIZE * 4);
  // Steps 0 to 31 span 0 to 255, both ends included.
  const scale = 255 / (SIZE - 1);
  for (let at = 0; at < SIZE * SIZE * SIZE; at++) {
    // Red changes fastest: `at` 1058 is red step 2, green step 1, blue step 1.
    const red = (at % SIZE) * scale;
    const green = (Math.floor(at / SIZE) % SIZE) * scale;
    const blue = Math.floor(at / (SIZE * SIZE)) * scale;
    let best = 0;
    let least = Infinity;
    // The last index is transparent.
    for (let index = 0; index < 255; index++) {
      const r = colours[index * 3]! - red;
      const g = colours[index * 3 + 1]! - green;
      const b = colours[index * 3 + 2]! - blue;
      const far = r * r * WEIGHTS[0] + g * g * WEIGHTS[1] + b * b * WEIGHTS[2];
      // On a tie the lower index stays.
      if (far >= least) continue;
      least = far;
      best = index;
    }
    cube.set([colours[best * 3]!, colours[best * 3 + 1]!, colours[best * 3 + 2]!, 255], at * 4);
  }
  return cube;
}

export function createLut3d(gpu: Gpu, data: Uint8Array): Lut3dTexture {
  const { gl } = gpu;
  const tex = gl.createTexture();
  gpu.activate(TEXTURE_UNIT.lookup);
  gl.bindTexture(gl.TEXTURE_3D, tex);
  gl.texStorage3D(gl.TEXTURE_3D, 1, gl.RGBA8, SIZE, SIZE, SIZE);
  // Linear filtering would mix neighbouring entries into colours that the palette lacks.
  gl.texParameteri(gl.TEXTURE_3D, gl.TEXTURE_MIN_FILTER, gl.NEAREST);
  gl.texParameteri(gl.TEXTURE_3D, gl.TEXTURE_MAG_FILTER, gl.NEAREST);
  const slice = SIZE * SIZE * 4;
  // `SIZE` must be a multiple of `SLICES_PER_UPLOAD`, or the last upload would reach past the
  // texture.
  for (let z = 0; z < SIZE; z += SLICES_PER_UPLOAD) {
    gl.texSubImage3D(
      gl.TEXTURE_3D,
      0,
      0,
      0,
      z,
      SIZE,
      SIZE,
      SLICES_PER_UPLOAD,
      gl.RGBA,
      gl.UNSIGNED_BYTE,
      data.subarray(z * slice, (z + SLICES_PER_UPLOAD) * slice),
    );
  }
  return { size: SIZE, tex };
}
