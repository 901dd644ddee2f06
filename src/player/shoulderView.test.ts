/*
 * Checks camera placement against fake raycasts instead of real colliders. Most cases go through
 * `look`, which runs one `place` step from a fresh eye position, so only the view passed in
 * carries its shoulder, glide and timer between calls.
 */
import { expect, test } from 'vitest';
import type { MutableVec3, Vec3 } from '../core/units';
import { ShoulderView, type ShoulderWishes } from './shoulderView';

const wishes: ShoulderWishes = {
  distance: 3,
  aside: 0.5,
  up: 0.2,
  speed: 0,
  nearest: 0.1,
  switches: true,
  comesBack: 2,
};

/** Looks along z with walls at these distances. */
function look(
  view: ShoulderView,
  walls: { right?: number; left?: number; behind?: number },
  seconds = 0.1,
  speed = 0,
) {
  const at: MutableVec3 = [0, 1.7, 0];
  // The origin is ignored, so a wall stays equally far away even after the camera has moved.
  const raycast = (_: Vec3, [x, , z]: Vec3, reach: number) => {
    const wall = x > 0.5 ? walls.right : x < -0.5 ? walls.left : z < -0.5 ? walls.behind : undefined;
    return wall !== undefined && wall <= reach ? wall : Infinity;
  };
  view.place(at, 0, 0, seconds, { ...wishes, speed }, { raycast });
  return at.map((value) => Math.round(value * 100) / 100);
}

test('the camera is behind the right shoulder, and never in a wall', () => {
  expect(look(new ShoulderView(), {})).toEqual([0.5, 1.9, -3]);
  expect(look(new ShoulderView(), { behind: 1.25 })).toEqual([0.5, 1.9, -1]);
  // The gap shrinks here: 0.3 - 0.25 leaves 0.05, but the minimum is min(3 * 0.1, 0.3 - 0.1) =
  // 0.2.
  expect(look(new ShoulderView(), { behind: 0.3 })).toEqual([0.5, 1.9, -0.2]);
});

test('the camera changes shoulders if there is no room, and returns after a while', () => {
  const view = new ShoulderView();
  // Only 0.3 - 0.25 = 0.05 is free, less than half of 0.5.
  expect(look(view, { right: 0.3 })[0]).toBe(-0.5);
  expect(look(view, {}, 1)[0]).toBe(-0.5);
  expect(look(view, {}, 1.5)[0]).toBe(0.5);
});

test('the camera keeps the other shoulder for as long as the wall is there', () => {
  const view = new ShoulderView();
  // Ten seconds in all, well past `comesBack`; the blocked home shoulder keeps resetting the
  // timer.
  const seen = Array.from({ length: 100 }, () => look(view, { right: 0.3 })[0]);
  expect(new Set(seen)).toEqual(new Set([-0.5]));
});

test.each([
  ['a narrow door', { right: 0.33, left: 0.33 }],
  ['a turn beside a wall', { right: 0.33 }],
])('a camera that glides does not pass through the wall at %s', (_, walls) => {
  const view = new ShoulderView();
  // Ten seconds at speed 10 settle the camera on the right before the walls appear.
  look(view, {}, 10, 10);
  const seen = Array.from({ length: 20 }, () => look(view, walls, 1 / 60, 10)[0]!);
  expect(Math.max(...seen)).toBeLessThan(0.33);
});

test.each([-15, -9, 27])('a wall beside the camera is not cut open, %i degrees off a corridor', (degrees) => {
  const halfWidth = 0.8;
  const raycast = ([x]: Vec3, [east]: Vec3) => (halfWidth - x * Math.sign(east)) / Math.abs(east);
  const at: MutableVec3 = [0, 1.7, 0];
  new ShoulderView().place(at, (degrees * Math.PI) / 180, 0, 0.1, wishes, { raycast });
  // The 0.25 gap is measured along the slanted ray, so at 27 degrees about 0.22 remains square to
  // the wall.
  expect(halfWidth - Math.abs(at[0])).toBeGreaterThan(0.2);
});
