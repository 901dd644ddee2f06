/** Keyframes of the first-person arms for blows, shots, spells and shields. */

import { mix } from '../../core/maths/scalar';
import type { Swing } from '../../rules/combat/blow';
import type { HandHold } from './fpArm';

/** Position of the hand, direction of the weapon's tip, and the elbow relative to the hand. */
export type ArmKeyframe = readonly [
  right: number,
  above: number,
  ahead: number,
  tipRight: number,
  tipUp: number,
  tipAhead: number,
  elbowRight: number,
  elbowUp: number,
  elbowAhead: number,
];

/** The ready pose, and four keyframes for each blow: raised, moving, hitting, finished. */
export interface ArmMoves extends Readonly<Record<Swing, readonly ArmKeyframe[]>> {
  readonly ready: ArmKeyframe;
}

export const BLADE: ArmMoves = {
  ready: [0.25, -0.25, 0.53, -0.24, 0.86, 0.46, 0.13, -0.18, -0.16],
  side: [
    [0.42, -0.06, 0.46, 0.5, 0.8, 0.05, 0.1, -0.18, -0.16],
    [0.32, -0.05, 0.6, 0.15, 0.62, 0.7, 0.12, -0.14, -0.2],
    [-0.06, -0.12, 0.66, -0.82, 0.3, 0.5, 0.18, -0.1, -0.18],
    [-0.3, -0.26, 0.5, -0.95, -0.12, 0.05, 0.22, -0.08, -0.12],
  ],
  down: [
    [0.22, 0.16, 0.42, 0.16, 0.9, -0.3, 0.1, -0.2, -0.14],
    [0.17, 0.1, 0.56, -0.06, 0.8, 0.55, 0.1, -0.18, -0.18],
    [0.06, -0.12, 0.68, -0.22, 0.36, 0.9, 0.1, -0.12, -0.22],
    [0, -0.34, 0.56, -0.32, -0.4, 0.8, 0.12, -0.06, -0.22],
  ],
  up: [
    [0.36, -0.36, 0.44, 0.62, -0.3, 0.5, 0.06, 0.04, -0.24],
    [0.24, -0.26, 0.58, 0.1, 0.3, 0.9, 0.1, -0.06, -0.22],
    [0.04, -0.02, 0.66, -0.42, 0.8, 0.45, 0.14, -0.16, -0.16],
    [-0.14, 0.08, 0.6, -0.6, 0.8, -0.05, 0.22, -0.16, -0.06],
  ],
  thrust: [
    [0.34, -0.24, 0.36, -0.12, 0.3, 0.92, 0.08, -0.12, -0.2],
    [0.27, -0.22, 0.52, -0.16, 0.22, 0.95, 0.08, -0.12, -0.22],
    [0.12, -0.13, 0.8, -0.2, 0.24, 0.95, 0.08, -0.13, -0.24],
    [0.18, -0.2, 0.6, -0.2, 0.4, 0.86, 0.08, -0.12, -0.24],
  ],
};

/** The backs of the hands face the player. */
export const FISTS: ArmMoves = {
  ready: [0.17, -0.17, 0.46, -0.98, 0.12, 0.05, 0.09, -0.24, -0.05],
  side: [
    [0.32, -0.14, 0.4, -0.7, 0.6, -0.2, 0.16, -0.16, -0.1],
    [0.28, -0.1, 0.55, -0.4, 0.9, 0.1, 0.2, -0.1, -0.12],
    [-0.02, -0.08, 0.66, -0.2, 0.95, 0.2, 0.2, -0.06, -0.14],
    [-0.12, -0.16, 0.5, -0.4, 0.9, 0, 0.2, -0.1, -0.12],
  ],
  down: [
    [0.2, 0.06, 0.42, -0.98, 0.1, 0, 0.1, -0.24, -0.04],
    [0.16, 0.05, 0.54, -0.9, 0.3, -0.1, 0.12, -0.2, -0.12],
    [0.05, -0.1, 0.66, -0.8, 0.5, 0.1, 0.14, -0.14, -0.16],
    [0.04, -0.22, 0.54, -0.8, 0.5, 0.1, 0.14, -0.14, -0.16],
  ],
  up: [
    [0.2, -0.32, 0.4, -0.95, 0.2, -0.1, 0.06, -0.1, -0.22],
    [0.15, -0.24, 0.54, -0.95, 0.2, 0, 0.08, -0.16, -0.18],
    [0.04, -0.02, 0.58, -1, 0.05, 0.1, 0.1, -0.24, -0.06],
    [0.02, 0.05, 0.5, -1, 0.05, 0, 0.1, -0.24, -0.04],
  ],
  thrust: [
    [0.2, -0.17, 0.36, -0.98, 0.15, 0, 0.1, -0.22, -0.08],
    [0.16, -0.12, 0.52, -0.95, 0.15, -0.1, 0.13, -0.17, -0.14],
    [0.03, -0.06, 0.72, -1, 0.15, 0, 0.15, -0.14, -0.17],
    [0.1, -0.12, 0.54, -0.95, 0.15, -0.1, 0.13, -0.19, -0.12],
  ],
};
export const LEFT_FIST: ArmKeyframe = [-0.18, -0.19, 0.49, 0.98, 0.12, 0.05, -0.09, -0.24, -0.05];

/** A light in the left hand, held low to leave the view free: only the fist and what burns above it show. */
export const LIGHT: ArmKeyframe = [-0.33, -0.3, 0.5, 0.06, 1, 0.02, -0.14, -0.18, -0.12];
/** It hangs below the hand. */
export const LANTERN: ArmKeyframe = [-0.27, -0.02, 0.52, 0, 1, 0, -0.16, -0.2, -0.06];
/** The right hand while casting: gathering and releasing. */
export const GATHERS: ArmKeyframe = [0.13, -0.24, 0.46, -0.95, 0.3, 0.1, 0.12, -0.2, -0.1];
export const LETS_GO: ArmKeyframe = [0.12, -0.11, 0.56, -0.9, 0.45, 0.1, 0.12, -0.18, -0.16];

/**
 * The left hand with the bow at rest and aiming. Below: distance of the string from the hand, and how far it
 * is drawn, in metres.
 */
export const BOW_LOW: ArmKeyframe = [-0.06, -0.25, 0.62, 0.6, 0.78, 0, -0.2, -0.08, -0.16];
export const BOW_AIMS: ArmKeyframe = [0.05, -0.18, 0.74, 0.4, 0.9, 0, -0.22, -0.06, -0.18];
/** Its position follows the string. */
export const STRING_HAND: ArmKeyframe = [0, 0, 0, -0.5, 0.85, 0, 0.19, -0.2, -0.06];
export const [STRING_AT, STRING_DRAWN] = [0.16, 0.27] as const;

/** The right hand on a ledge above eye level. */
export const LEDGE: ArmKeyframe = [0.2, 0.12, 0.45, -1, 0.05, 0, 0.05, -0.26, 0.02];

/** The left arm with a shield, carried and raised. It only covers the lower left of the view. */
export const SHIELD_CARRIED: ArmKeyframe = [-0.2, -0.37, 0.56, 0, 1, 0, -0.24, -0.07, 0.02];
export const SHIELD_RAISED: ArmKeyframe = [-0.06, -0.19, 0.56, 0, 1, 0, -0.25, -0.03, 0.01];

export function setHold(hold: HandHold, at: (number: number) => number): void {
  for (let axis = 0; axis < 3; axis++) {
    hold.place[axis] = at(axis);
    hold.tip[axis] = at(axis + 3);
    hold.elbow[axis] = at(axis + 6);
  }
}

export const blendKeyframes = (from: ArmKeyframe, to: ArmKeyframe, share: number) => (number: number) =>
  mix(from[number]!, to[number]!, share);

/** Poses a hand at a point of a blow: `at` goes from 0 (ready) over the four keyframes to 5 (ready again). */
export function strikeAt(hold: HandHold, moves: ArmMoves, swing: Swing, at: number): void {
  const points = moves[swing];
  const step = Math.floor(at);
  const share = at - step;
  const point = (place: number): ArmKeyframe => points[place - 1] ?? moves.ready;
  const [before, from, to, after] = [point(step - 1), point(step), point(step + 1), point(step + 2)];
  setHold(hold, (number) => {
    const [a, b, c, d] = [before[number]!, from[number]!, to[number]!, after[number]!];
    // Catmull-Rom spline through the keyframes.
    return b + 0.5 * share * (c - a + share * (2 * a - 5 * b + 4 * c - d + share * (3 * (b - c) + d - a)));
  });
}
