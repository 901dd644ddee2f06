/*
 * Checks how a wagon settles on uneven ground: a fake renderer records each matrix drawn, the body
 * first and then the wheels, to compare with the ground function.
 */
import { expect, it } from 'vitest';
import type { MeshExtras } from '../../render/types';
import { WHEELS } from '../../rules/travel/wagonModels';
import type { SceneArt } from '../sceneArt';
import { WagonBody } from './wagonBody';

function draw(ground: (x: number, z: number) => number) {
  const drawn: { matrix: Float32Array; extras: MeshExtras | null }[] = [];
  const renderer = {
    createMesh: () => ({}),
    // The wagon reuses one array for its wheels, so without the copy all of them would show the
    // last one.
    drawMesh: (_: unknown, matrix: Float32Array, extras: MeshExtras | null) =>
      drawn.push({ matrix: matrix.slice(), extras }),
  };
  const art = { data: { mesh: () => ({}) }, gpuMesh: () => ({}), renderer } as unknown as SceneArt;
  const wagon = new WagonBody(art, ground, null);
  wagon.stand(5, 3, 0.7);
  wagon.draw(null);
  const [body, ...wheels] = drawn;
  return { up: [...body!.matrix.subarray(4, 7)], slope: body!.extras?.ground?.slope, wheels };
}

it('on a slope, all wheels of a wagon stand on the ground, which gets its shadow', () => {
  const ground = (x: number, z: number) => 0.2 * x + 0.1 * z;
  const { up, slope, wheels } = draw(ground);
  // One radius down from the hub, along the wagon's up axis, is the point that touches the ground.
  const gaps = wheels.map(({ matrix }, at) => {
    const [x, y, z] = [0, 1, 2].map((axis) => matrix[12 + axis]! - up[axis]! * WHEELS[at]!.radius);
    return Math.abs(y! - ground(x!, z!));
  });
  expect(gaps).toHaveLength(4);
  expect(Math.max(...gaps)).toBeLessThan(0.01);
  expect(slope).toEqual([expect.closeTo(0.2), expect.closeTo(0.1)]);
});

it('a wagon at the edge of a bridge does not tip over', () => {
  // The bridge ends 0.5 m to the right of the centre. The ground 0.85 m to the right is thus 3 m
  // lower than on the left, which exceeds the 1 m limit, so the tilt stays 0.
  const isOnBridge = (x: number, z: number) => Math.cos(0.7) * (x - 5) - Math.sin(0.7) * (z - 3) < 0.5;
  expect(draw((x, z) => (isOnBridge(x, z) ? 0 : -3)).up[1]).toBe(1);
});
