/*
 * Projects one point of a wall with the matrices of two updates and compares its place within a
 * texel, with and without steady shadows.
 */
import { expect, it } from 'vitest';
import type { Vec3 } from '../../core/units';
import type { FrameUniforms } from '../frameBlock';
import type { Gpu } from '../gl/gpu';
import { SunShadow } from './sunShadow';

it.each([
  [true, 0],
  [false, 1],
])('a wall keeps its texels while eye and sun move only if shadows are steady (%s)', (steady, moves) => {
  const gl = new Proxy({}, { get: () => () => ({}) });
  const gpu = new Proxy({ gl }, { get: (own, key) => (key === 'gl' ? own.gl : () => {}) });
  const shadow = new SunShadow(gpu as unknown as Gpu);
  shadow.steady = steady;
  const wall = [31, 4, -12];
  /** Position of the wall within its texel, for this eye and sun. */
  const texelOf = (eye: Vec3, sun: Vec3) => {
    let matrix: Float32Array = new Float32Array(16);
    const setShadow = (told: Float32Array) => {
      matrix = told;
    };
    // Three seconds exceed the maximum age, so each call draws the map again. The steady one keeps
    // the first sun, as a turn of about 0.006 is below 0.02.
    shadow.update({ setShadow } as unknown as FrameUniforms, eye, sun, 3, () => {});
    const place = [0, 1].map((row) =>
      wall.reduce((sum, at, axis) => sum + matrix[axis * 4 + row]! * (at - eye[axis]!), matrix[12 + row]!),
    );
    return place.map((at) => (at * 1536) % 1);
  };
  const before = texelOf([0, 2, 0], [0.6, 0.8, 0]);
  const after = texelOf([17.3, 2.1, 5.7], [0.605, 0.796, 0]);
  // Places wrap at a texel's edge: 0.99 and 0.01 are 0.02 apart, not 0.98.
  const moved = before.map((at, axis) => Math.abs(at - after[axis]!)).map((by) => Math.min(by, 1 - by));
  expect(Number(Math.max(...moved) > 0.01)).toBe(moves);
});
