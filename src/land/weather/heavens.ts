/** Directions of sun and moons, and phases of the moons, at a time of the game's calendar. */

import { MINUTES_PER_DAY } from '../../core/clock';
import type { MutableVec3 } from '../../core/units';

/** Days from one full moon to the next. */
export const MASSER_MONTH = 32;
export const SECUNDA_MONTH = 24;

const SUN_TILT = 0.62;
const MASSER_TILT = 0.44;
const SECUNDA_TILT = 0.86;

/**
 * Direction of a body that crosses the sky from east over south to west; `turn` is 0 at its rise, 0.25 at its highest
 * point, 0.5 when it sets.
 */
function onItsWay(turn: number, tilt: number, out: MutableVec3): void {
  const angle = turn * Math.PI * 2;
  out[0] = Math.cos(angle);
  out[1] = Math.sin(angle) * Math.cos(tilt);
  out[2] = -Math.sin(angle) * Math.sin(tilt);
}

/** The sun rises at 6:00 and sets at 18:00. */
export function sunDirection(minutes: number, out: MutableVec3): void {
  onItsWay((minutes % MINUTES_PER_DAY) / MINUTES_PER_DAY - 0.25, SUN_TILT, out);
}

/** 0 new, 0.5 full, up to 1. */
export function moonPhase(minutes: number, month: number): number {
  return (minutes / MINUTES_PER_DAY / month + 0.5) % 1;
}

/** Whether one of the moons is full, which each is for one night of its month. */
export const isFullMoon = (minutes: number): boolean =>
  [MASSER_MONTH, SECUNDA_MONTH].some((month) => Math.abs(moonPhase(minutes, month) - 0.5) < 0.5 / month);

/** A moon follows the sun by its phase: the full moon rises at sunset. */
function moonDirection(minutes: number, month: number, tilt: number, out: MutableVec3): void {
  const day = (minutes % MINUTES_PER_DAY) / MINUTES_PER_DAY;
  onItsWay(day - 0.25 - moonPhase(minutes, month), tilt, out);
}

export function masserDirection(minutes: number, out: MutableVec3): void {
  moonDirection(minutes, MASSER_MONTH, MASSER_TILT, out);
}

export function secundaDirection(minutes: number, out: MutableVec3): void {
  moonDirection(minutes, SECUNDA_MONTH, SECUNDA_TILT, out);
}
