/*
 * Plays ten seconds of a steady walk through HandSway at 60 frames per second and compares the
 * extremes the hand reaches under different styles. Snapping is checked separately, without any
 * update.
 */
import { expect, it } from 'vitest';
import { HandSway, type SwayStyle, USUAL_SWAY } from './handSway';

/**
 * Yaw and pitch stay at 0, so turning adds no lag and only the bob moves the hand.
 */
const walk = { bobRight: 0.01, bobUp: 0.02, yaw: 0, pitch: 0, speed: 4 };
const bob = {
  shape: 'u',
  length: 1,
  sizeX: 1,
  sizeY: 1,
  offset: 0,
  speedMove: 1,
  speedState: 1,
  idle: true,
} as const;

/** How far a hand moves in ten seconds: left, right, down and up. */
function reach(style: SwayStyle, view = walk) {
  const hand = new HandSway();
  hand.style = style;
  const far = { left: 0, right: 0, down: 0, up: 0 };
  for (let at = 0; at < 10; at += 1 / 60) {
    hand.update(1 / 60, view, 0.5);
    far.left = Math.min(far.left, hand.x);
    far.right = Math.max(far.right, hand.x);
    far.down = Math.min(far.down, hand.y);
    far.up = Math.max(far.up, hand.y);
  }
  return far;
}

it('follows the head, or moves in its own figure of any size', () => {
  expect(reach(USUAL_SWAY)).toEqual({ left: 0, right: 0.005, down: 0, up: 0.01 });
  const own = reach({ ...USUAL_SWAY, bob });
  expect(own.left).toBeCloseTo(-own.right, 2);
  // The height of a 'u' is the square of the sideways position, so it never drops below rest. At
  // speed 4 its peak nears 0.016 * 4 / 5 = 0.0128.
  expect([own.up > 0.005, own.down]).toEqual([true, 0]);
  expect(reach({ ...USUAL_SWAY, bob: { ...bob, sizeX: 3 } }).right).toBeCloseTo(own.right * 3, 2);
  expect(reach({ ...USUAL_SWAY, bob: { ...bob, shape: 'invertedU' } }).down).toBeCloseTo(-own.up, 3);
  const still = { ...walk, speed: 0 };
  expect(reach({ ...USUAL_SWAY, bob }, still).right).toBeGreaterThan(0);
  // Without idle the strength stays at 0 from the start, so the result is exactly 0.
  expect(reach({ ...USUAL_SWAY, bob: { ...bob, idle: false } }, still).right).toBe(0);
});

it('moves in steps only while the arm is busy, if its style says so', () => {
  const hand = new HandSway();
  hand.style = { ...USUAL_SWAY, step: 0.1, stepsBusy: true };
  // 0.17 / 0.1 = 1.7 rounds to 2 steps, which gives 0.2.
  expect([hand.snap(0.17, false), hand.snap(0.17, true)]).toEqual([0.17, 0.2]);
});
