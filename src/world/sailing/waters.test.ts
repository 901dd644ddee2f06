/*
 * Drops a ray from the water level at three places and checks whether it meets a floor from the
 * front. Level 0 is a number, so isOpen really casts the ray.
 */
import { expect, it } from 'vitest';
import { SolidWorld } from '../../physics/solidWorld';
import { testWorld } from '../testWorld';
import { Waters } from './waters';

const SQUARE = [-1, 0, -1, 1, 0, -1, -1, 0, 1, 1, 0, 1];
/**
 * The opposite winding lets a ray tell front from back.
 */
const [FLOOR, CEILING] = [
  [0, 1, 2, 1, 3, 2],
  [0, 2, 1, 1, 2, 3],
] as const;
const AT_ORIGIN = [1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1];

it('a boat in a flooded dungeon floats above a floor, not in the rock beside or above a room', () => {
  const collider = new SolidWorld();
  const lay = (faces: readonly number[], x: number, y: number) =>
    collider.addMesh(`${x} ${y}`, SQUARE, faces, AT_ORIGIN, [x, y, 0]);
  lay(FLOOR, 0, -2);
  // At x = 10 this ceiling is hit from behind before the floor at -6.
  lay(CEILING, 10, -3);
  lay(FLOOR, 10, -6);
  const controller = { inner: { waterAt: () => 0 }, scene: { stage: { collider } } };
  const waters = new Waters(testWorld({ controller }));
  expect([0, 10, 20].map((x) => waters.isOpen(x, 0))).toEqual([true, false, false]);
});
