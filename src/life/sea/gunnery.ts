/** Guns along a ship's sides: whom they bear on, how far they carry, and where the balls come down. */

import { clamp, mix, yawBetween } from '../../core/maths/scalar';
import type { RandomSource } from '../../core/random';

/** Metres that a ball flies, with the guns level and raised as far as they go. */
export const RANGE = { least: 45, most: 340 } as const;
/** Where one looks for them, as the slope of the look: a little under the horizon, and up towards a mast's head. */
const LOOK = { least: -0.1, most: 0.3 } as const;
/** Seconds to load a side again with all hands. */
export const RELOAD = 8;
/** Radians that a gun turns to either side of straight out. */
const TRAVERSE = 0.75;
const BALL_SPEED = 105;
/** Metres that a ball rises at the middle of its way, for each square metre of range: near by it flies flat. */
const ARC = 0.00011;
/** Spread of a broadside: radians to the side, and a share of the range. */
const [WIDE, SHORT] = [0.035, 0.07];

export type Side = 1 | -1;

/** The side whose guns bear on a direction: 1 for the right one; null ahead and astern. */
export function sideTowards(yaw: number, aim: number): Side | null {
  const off = yawBetween(yaw, aim);
  const side = off > 0 ? 1 : -1;
  return Math.abs(Math.abs(off) - Math.PI / 2) < TRAVERSE ? side : null;
}

/** The range that a look asks for. */
export function rangeOfLook(pitch: number): number {
  const raised = clamp((pitch - LOOK.least) / (LOOK.most - LOOK.least), 0, 1);
  return Math.round(mix(RANGE.least, RANGE.most, raised));
}

/** Where the guns of a side stand, as shares of her length from her middle: none where one comes aboard. */
export const gunPlaces = (guns: number): readonly number[] =>
  Array.from({ length: guns }, (_, gun) => (0.1 + 0.06 * Math.floor(gun / 2)) * (gun % 2 === 0 ? 1 : -1));

export interface Ball {
  /** Metres along the hull from where it leaves, ahead of her middle. */
  readonly along: number;
  readonly yaw: number;
  readonly range: number;
  /** Seconds until it leaves, and until it comes down after that. */
  readonly delay: number;
  readonly flight: number;
}

export const flightSeconds = (range: number): number => range / BALL_SPEED;

/** The balls of one side; `practice` from 0 to 1 narrows the spread. */
export function broadside(
  guns: number,
  length: number,
  aim: { readonly yaw: number; readonly range: number },
  practice: number,
  random: RandomSource,
): readonly Ball[] {
  const spread = () => (random() + random() - 1) * mix(1.6, 0.6, practice);
  return gunPlaces(guns).map((place, gun) => {
    const range = clamp(aim.range * (1 + spread() * SHORT), RANGE.least * 0.6, RANGE.most * 1.1);
    return {
      along: place * length,
      yaw: aim.yaw + spread() * WIDE,
      range,
      delay: gun * 0.09 + random() * 0.07,
      flight: flightSeconds(range),
    };
  });
}

/** Metres over the straight way between gun and target, so far into the flight. */
export const rise = (range: number, share: number): number => range ** 2 * ARC * 4 * share * (1 - share);
