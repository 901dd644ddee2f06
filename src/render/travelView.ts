/** The camera that follows a traveller from behind and above. */

import type { Vec3 } from '../core/units';

/** `height` is in metres above the target. A positive `pitch` looks down. */
export function chaseEye(target: Vec3, yaw: number, pitch: number, height: number): Vec3 {
  const back = height / Math.tan(pitch);
  return [target[0] - Math.sin(yaw) * back, target[1] + height, target[2] - Math.cos(yaw) * back];
}

/** The direction to the right of a yaw. */
export function sideOf(yaw: number): Vec3 {
  return [Math.cos(yaw), 0, -Math.sin(yaw)];
}

const TILT_STEP = 0.08;
const STEEPEST = 1.35;

/** Raises the camera until it sees the traveller, or looks straight down. */
export function clearTilt(tilt: number, isClear: (tilt: number) => boolean): number {
  let raised = tilt;
  while (raised < STEEPEST && !isClear(raised)) raised = Math.min(STEEPEST, raised + TILT_STEP);
  return raised;
}

const FINEST = 0.25;

/** The smallest of 0.25, 0.5, 1, 2 ... whose product with `a` is at least `b`: so the distance changes in steps. */
export function quantise(a: number, b: number): number {
  return FINEST * 2 ** Math.max(0, Math.ceil(Math.log2(b / (a * FINEST))));
}
