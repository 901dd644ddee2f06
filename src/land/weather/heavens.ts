/** Where sun and moons stand at any minute of the game's calendar. */

import { MINUTES_PER_DAY } from '../../core/clock';
import type { MutableVec3 } from '../../core/units';

/** Days from one full moon to the next. */
export const MASSER_MONTH = 32;
export const SECUNDA_MONTH = 24;

const SUN_TILT = 0.62;
const MASSER_TILT = 0.44;
const SECUNDA_TILT = 0.86;

/** Points to what crosses the sky from east over south to west; `turn` 0 rises, 0.25 stands highest, 0.5 sets. */
function onItsWay(turn: number, tilt: number, out: MutableVec3): void {
  const angle = turn * Math.PI * 2;
  out[0] = Math.cos(angle);
  out[1] = Math.sin(angle) * Math.cos(tilt);
  out[2] = -Math.sin(angle) * Math.sin(tilt);
}

/** The sun rises at six and sets at eighteen hours. */
export function sunDirection(minutes: number, out: MutableVec3): void {
  onItsWay((minutes % MINUTES_PER_DAY) / MINUTES_PER_DAY - 0.25, SUN_TILT, out);
}

/** 0 new, 0.5 full, back to 1. */
export function moonPhase(minutes: number, month: number): number {
  return (minutes / MINUTES_PER_DAY / month + 0.5) % 1;
}

/** The greater moon is full for one night of its month. */
export const isFullMoon = (minutes: number): boolean =>
  Math.abs(moonPhase(minutes, MASSER_MONTH) - 0.5) < 0.5 / MASSER_MONTH;

/** A moon lags behind the sun by its phase: the full one rises as the sun sets. */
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
