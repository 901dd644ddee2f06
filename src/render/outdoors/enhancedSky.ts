/** Shooting stars, moonlight and the slow change of the clouds. */

import { clamp, mix } from '../../core/maths/scalar';
import { seededRandom } from '../../core/random';
import type { Vec3 } from '../../core/units';

/** Shooting stars per hour where `rateCurve` is 1. */
const METEORS_AN_HOUR = 7;

function hashText(text: string): number {
  let hash = 0x811c9dc5;
  for (let index = 0; index < text.length; index++) {
    hash = Math.imul(hash ^ text.charCodeAt(index), 0x01000193);
  }
  return hash >>> 0;
}

/**
 * Times of shooting stars after t0 and up to t1, in hours. The same seed and hour always give the same times, so that
 * all players see them together.
 */
export function meteorTimes(
  seed: string,
  t0: number,
  t1: number,
  rateCurve: (hour: number) => number = () => 1,
): number[] {
  const times: number[] = [];
  if (t1 <= t0) return times;
  for (let bucket = Math.floor(t0); bucket <= Math.floor(t1); bucket++) {
    const random = seededRandom((hashText(seed) ^ Math.imul(bucket, 2654435761)) >>> 0);
    const rate = METEORS_AN_HOUR * Math.max(0, rateCurve(bucket + 0.5));
    const limit = Math.exp(-rate);
    let count = 0;
    for (let product = random(); product > limit; product *= random()) count++;
    const falls = Array.from({ length: count }, () => bucket + random()).sort((a, b) => a - b);
    for (const time of falls) if (time > t0 && time <= t1) times.push(time);
  }
  return times;
}

export interface MoonState {
  readonly dir: Vec3;
  readonly color: Vec3;
  /** 0 new moon, 0.5 full. */
  readonly phase: number;
  /** The fraction that neither the horizon nor clouds hide. */
  readonly visibility: number;
}

export interface Moonlight {
  readonly dir: Vec3;
  readonly scale: number;
  readonly color: Vec3;
  readonly ambient: Vec3;
}

/** Daylight from which on the moons give no light. */
const DAY_FADE = 0.2;
const MASSER_SCALE = 0.3;
const SECUNDA_SCALE = 0.16;

/** The fraction of a moon's face that is lit. */
export function phaseCurve(phase: number): number {
  return 0.5 - 0.5 * Math.cos(phase * Math.PI * 2);
}

/** Light of both moons: the larger one gives the direction and colour, the smaller one ambient light. */
export function moonlightOf(
  masser: MoonState,
  secunda: MoonState,
  night: boolean,
  daylight: number | null,
): Moonlight | null {
  const fade = daylight === null ? Number(night) : clamp(1 - daylight / DAY_FADE, 0, 1);
  if (fade === 0) return null;
  const large = MASSER_SCALE * phaseCurve(masser.phase) * masser.visibility * fade;
  const small = SECUNDA_SCALE * phaseCurve(secunda.phase) * secunda.visibility * fade;
  if (large <= 0 && small <= 0) return null;
  const [r, g, b] = secunda.color;
  return { dir: masser.dir, scale: large, color: masser.color, ambient: [r * small, g * small, b * small] };
}

export interface CloudState {
  cover: number;
  soft: number;
  grey: number;
  wind: [number, number];
  lit: [number, number, number];
  shade: [number, number, number];
}

export const noClouds = (): CloudState => ({
  cover: 0,
  soft: 0,
  grey: 0,
  wind: [0, 0],
  lit: [0, 0, 0],
  shade: [0, 0, 0],
});

/**
 * Blends clouds from their last state towards the target; most of the way in `tau` seconds. Writes into `into`, which
 * may be `previous`.
 */
export function smoothCloudState(
  previous: CloudState | null,
  target: CloudState,
  dt: number,
  tau = 12,
  into: CloudState = noClouds(),
): CloudState {
  const k = !previous || tau <= 0 ? 1 : 1 - Math.exp(-Math.max(0, dt) / tau);
  const from = previous ?? target;
  into.cover = blend(from.cover, target.cover, k);
  into.soft = blend(from.soft, target.soft, k);
  into.grey = blend(from.grey, target.grey, k);
  blendAll(into.wind, from.wind, target.wind, k);
  blendAll(into.lit, from.lit, target.lit, k);
  blendAll(into.shade, from.shade, target.shade, k);
  return into;
}

/** Returns exactly `b` at the end. */
function blend(a: number, b: number, k: number): number {
  return k === 1 ? b : mix(a, b, k);
}

function blendAll(into: number[], from: readonly number[], to: readonly number[], k: number): void {
  for (let i = 0; i < to.length; i++) into[i] = blend(from[i]!, to[i]!, k);
}
