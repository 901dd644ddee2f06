/** Ship's guns: field of fire, range, and where the balls land. */

import { clamp, mix, yawBetween } from '../../core/maths/scalar';
import type { RandomSource } from '../../core/random';

/** Range in metres with level guns, and with guns raised to the maximum. */
export const RANGE = { least: 45, most: 340 } as const;
/** View pitch for the shortest and the longest range: slightly below the horizon, up to a mast's top. */
const VIEW_SLOPE = { least: -0.1, most: 0.3 } as const;
/** Seconds to reload one side with a full crew. */
export const RELOAD_S = 8;
/** Radians by which a gun can turn to either side. */
const TRAVERSE = 0.75;
const BALL_SPEED = 105;
/** Height of the ball's curve in metres per square metre of range: flat at short range. */
const ARC = 0.00011;
/** Spread of a broadside: radians to the side, and fraction of the range. */
const [SPREAD_RADIANS, SPREAD_OF_RANGE] = [0.035, 0.07];

export type Side = 1 | -1;

/** The side whose guns can fire in a direction: 1 right, -1 left; null ahead and astern. */
export function sideTowards(yaw: number, aim: number): Side | null {
  const off = yawBetween(yaw, aim);
  const side = off > 0 ? 1 : -1;
  return Math.abs(Math.abs(off) - Math.PI / 2) < TRAVERSE ? side : null;
}

/** The range for a view pitch. */
export function rangeOfLook(pitch: number): number {
  const raised = clamp((pitch - VIEW_SLOPE.least) / (VIEW_SLOPE.most - VIEW_SLOPE.least), 0, 1);
  return Math.round(mix(RANGE.least, RANGE.most, raised));
}

/** Positions of a side's guns as fractions of the ship's length from its middle. None where people board. */
export const gunPlaces = (guns: number): readonly number[] =>
  Array.from({ length: guns }, (_, gun) => (0.1 + 0.06 * Math.floor(gun / 2)) * (gun % 2 === 0 ? 1 : -1));

export interface Ball {
  /** Position along the ship in metres, ahead of its middle. */
  readonly along: number;
  readonly yaw: number;
  readonly range: number;
  /** Seconds until it is fired, and seconds of flight. */
  readonly delay: number;
  readonly flight: number;
}

export const flightSeconds = (range: number): number => range / BALL_SPEED;

/** The balls of one side. `practice` from 0 to 1 reduces the spread. */
export function broadside(
  guns: number,
  length: number,
  aim: { readonly yaw: number; readonly range: number },
  practice: number,
  random: RandomSource,
): readonly Ball[] {
  const spread = () => (random() + random() - 1) * mix(1.6, 0.6, practice);
  return gunPlaces(guns).map((place, gun) => {
    const range = clamp(aim.range * (1 + spread() * SPREAD_OF_RANGE), RANGE.least * 0.6, RANGE.most * 1.1);
    return {
      along: place * length,
      yaw: aim.yaw + spread() * SPREAD_RADIANS,
      range,
      delay: gun * 0.09 + random() * 0.07,
      flight: flightSeconds(range),
    };
  });
}

/** Height in metres above the straight line from gun to target, at a fraction of the flight. */
export const rise = (range: number, share: number): number => range ** 2 * ARC * 4 * share * (1 - share);
