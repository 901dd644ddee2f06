/*
 * Runs `Decals` against a fake GL that keeps the vertex data it uploads, then compares the side of
 * each corner with its texture coordinate. The picture's left edge must lie to the west for a
 * viewer who looks north.
 */
import { expect, it } from 'vitest';
import type { Gpu } from '../gl/gpu';
import type { Atlas } from '../textures/atlas';
import type { View } from '../view';
import { Decals } from './decals';

const POSITION = 0;
/**
 * Four floats of point and three of normal come before `u`.
 */
const TEXTURE_U = 7;
const FLOATS = 10;

it('a picture on a wall is not mirrored', () => {
  let written: Float32Array = new Float32Array();
  const bufferSubData = (...[, , data]: readonly [unknown, unknown, Float32Array]) => {
    written = data;
  };
  const gl = new Proxy({}, { get: (_, name) => (name === 'bufferSubData' ? bufferSubData : () => ({})) });
  const gpu = { gl, bindVertexArray: () => {}, setDrawState: () => {}, drawIndexed32: () => {} };
  // With the frame at x = 0, `u` is exactly 0 at its left edge and positive at its right.
  const frame = { x: 0, y: 0, width: 64, height: 64, layer: 0, page: {} };
  const atlas = { record: () => ({ frames: [frame] }), bind: () => {} };
  const decals = new Decals(gpu as unknown as Gpu, atlas as unknown as Atlas, () => ({}) as WebGLBuffer);
  // A wall that faces south. The viewer looks north, with the east on their right.
  const mark = { position: [0, 0, 0], normal: [0, 0, -1], size: 1, turn: 0, opacity: 1 } as const;
  decals.add([mark], 1, 1);
  decals.draw({ eye: [0, 0, 0] } as unknown as View);
  for (let corner = 0; corner < 4; corner++) {
    const isEast = written[corner * FLOATS + POSITION]! > 0;
    expect(written[corner * FLOATS + TEXTURE_U]! > 0).toBe(isEast);
  }
});
