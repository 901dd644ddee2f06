/** Fighting: guard and every blow, from the guard and back to it. */

import type { Clip } from '../../../../src/assets/tarnwick/body';
import { keyed, type Part } from './clips';

/** Left foot forward with bent knees. Every blow starts here. */
const GUARD: Part = {
  place: [0, -0.07, 0],
  hips: [0.06, -0.35, 0],
  waist: [0.08, 0, 0],
  chest: [0.08, 0, 0],
  neck: [-0.1, 0.15, 0],
  head: [-0.08, 0.2, 0],
  leftFoot: [0.02, 0, 0.2],
  rightFoot: [-0.05, 0, -0.22],
  leftSole: [0, 0.1, 0.05],
  rightSole: [0.1, 0.65, 0],
};
/**
 * Arm angles are forward swing, distance from the body and elbow bend, so both elbows are bent
 * past a right angle (1.75 and 1.95 radians). The turns taken over from the guard cancel out: hips
 * -0.35, neck 0.15 and head 0.2 add up to 0, which keeps the face towards the target.
 */
const FISTS: Part = {
  ...GUARD,
  leftArm: [0.75, 0.22, 1.75],
  rightArm: [0.5, 0.25, 1.95],
  leftTwist: [0.25, 0, 0],
  rightTwist: [0.25, 0, 0],
};
/**
 * The third number of `grips` is 0, so the left hand stays free and follows `leftArm`. No
 * `leftTwist` is given, so `keyed` takes the one from `STANDING`, which is zero.
 */
const BLADE: Part = {
  ...GUARD,
  leftArm: [0.6, 0.35, 1.35],
  rightArm: [0.35, 0.35, 1.35],
  rightTwist: [0.15, 0, 0],
  grips: [0.35, 0.6, 0],
};
/**
 * There is no `leftArm` here because the 1 at the end of `grips` makes `reachFor` work out the
 * left upper arm, forearm and hand from the weapon. To move the left hand, change the right arm or
 * the tilt of the weapon. Each pose of a two-handed blow that sets `grips` has to repeat the 1, or
 * the left hand lets go.
 */
const GREAT: Part = {
  ...GUARD,
  rightArm: [0.55, 0.2, 1.15],
  rightTwist: [0.65, 0, 0],
  grips: [0.35, 0.6, 1],
};
/**
 * A spread replaces whole joints and not single numbers, so `grips` repeats 0.6 and 1 just to
 * lower the weapon's tilt from 0.35 to 0.1. The twist of the right arm still comes from `GREAT`.
 */
const STAFF: Part = { ...GREAT, rightArm: [0.5, 0.3, 1.35], grips: [0.1, 0.6, 1] };
/**
 * The left hand is free of the right one's weapon (third number 0) and has almost no tilt of its
 * own. Feet are placed independently of the hips, so they keep their guard position when `DRAWN`
 * turns the hips by -1. There the neck and head turn back by 0.4 and 0.9 against -1 and -0.35,
 * which leaves the face only about 0.05 off the target.
 */
const BOW: Part = {
  ...GUARD,
  leftArm: [0.7, 0.15, 0.75],
  rightArm: [0.45, 0.2, 1.35],
  grips: [0.4, 0.05, 0],
};

/** Sideways to the target, with the string at the chin. */
const DRAWN: Part = {
  hips: [0, -1, 0],
  waist: [0.02, 0, 0],
  chest: [0, -0.35, 0],
  neck: [0, 0.4, 0],
  head: [0, 0.9, 0],
  leftArm: [0.05, 1.46, 0.04],
  leftTwist: [-1.5, 0, 0],
  rightArm: [0.05, 1.4, 2.5],
  rightTwist: [0.1, 0, 0],
  grips: [0.4, 0, 0],
};

/**
 * Needs a stance with both `place` and `chest`, which those built on `GUARD` have. Only the height
 * and the chest's nod are read, and the other numbers of these two joints are overwritten. With
 * the guard's values the height goes from -0.07 to -0.084 and the nod from 0.08 to 0.03. The feet
 * do not move, so the knees take up the difference.
 */
const swaying = (stance: Part): Part => ({
  ...stance,
  place: [0, stance.place![1] - 0.014, 0.01],
  chest: [stance.chest![0] - 0.05, 0, 0],
});
/**
 * The last pose must be the first one again, because a loop takes its speed at the seam from the
 * keys on both sides of it. Here the movement reverses at the seam and at 1.1 seconds, so the
 * speed is zero at both and the sway has no jerk.
 */
const ready = (name: string, stance: Part): Clip =>
  keyed(
    name,
    [
      [0, stance],
      [1.1, swaying(stance)],
      [2.2, stance],
    ],
    true,
  );

/**
 * A joint that a pose leaves out returns to the clip's first pose, not to the pose before it. In
 * `attack`, `leftArm` is missing at 0.42, so it is already back in the guard there, while the
 * right arm is still out. Repeat a joint in each pose that should hold it. `hurt` starts from an
 * empty pose and so from `STANDING`, without the guard. `block` has no way back: it ends at 0.3
 * with the blade still raised and comes to rest there.
 */
export const BLOWS: readonly Clip[] = [
  keyed('hurt', [
    [0, {}],
    [
      0.12,
      {
        place: [-0.02, -0.07, -0.08],
        hips: [-0.05, 0.2, 0.04],
        waist: [-0.14, 0.2, 0.05],
        chest: [-0.18, 0.15, 0.05],
        neck: [0.3, -0.2, 0],
        head: [0.2, 0.1, 0.1],
        leftArm: [0.9, 0.55, 1.5],
        rightArm: [0.25, 0.7, 1],
        rightFoot: [0, 0, -0.2],
        rightSole: [0.25, 0.4, 0],
      },
    ],
    [0.5, {}],
  ]),
  keyed('block', [
    [0, BLADE],
    [
      0.16,
      {
        place: [0, -0.11, -0.02],
        waist: [0.14, 0, 0],
        neck: [0.02, 0.15, 0],
        leftArm: [1.25, 0.1, 1.45],
        leftTwist: [0.5, 0, 0],
        rightArm: [0.75, 0.35, 1.5],
        rightTwist: [0.55, 0, 0],
        grips: [-0.1, 0.6, 0],
      },
    ],
    [
      0.3,
      {
        place: [0, -0.1, 0],
        waist: [0.12, 0, 0],
        leftArm: [1.2, 0.1, 1.5],
        leftTwist: [0.5, 0, 0],
        rightArm: [0.7, 0.35, 1.5],
        rightTwist: [0.55, 0, 0],
        grips: [-0.1, 0.6, 0],
      },
    ],
  ]),
  keyed('cast', [
    [0, FISTS],
    [
      0.35,
      {
        place: [0, -0.05, -0.05],
        waist: [-0.1, 0, 0],
        chest: [-0.16, 0, 0],
        leftArm: [0.9, 0.75, 1.7],
        rightArm: [0.9, 0.75, 1.7],
        leftTwist: [0.2, 0, 0],
        rightTwist: [0.2, 0, 0],
      },
    ],
    [
      0.55,
      {
        place: [0, -0.1, 0.08],
        waist: [0.16, 0, 0],
        chest: [0.14, 0, 0],
        leftArm: [1.5, 0.12, 0.25],
        rightArm: [1.5, 0.12, 0.25],
        leftTwist: [0, 1, -0.5],
        rightTwist: [0, 1, -0.5],
      },
    ],
    [
      0.75,
      {
        place: [0, -0.09, 0.06],
        waist: [0.14, 0, 0],
        leftArm: [1.4, 0.2, 0.35],
        rightArm: [1.4, 0.2, 0.35],
        leftTwist: [0, 1, -0.4],
        rightTwist: [0, 1, -0.4],
      },
    ],
    [1.05, FISTS],
  ]),
  ready('ready', FISTS),
  ready('ready1h', BLADE),
  ready('ready2h', GREAT),
  ready('readystaff', STAFF),
  ready('readybow', BOW),
  keyed('attack', [
    [0, FISTS],
    [
      0.16,
      {
        hips: [0.06, -0.6, 0],
        chest: [0.05, -0.25, 0],
        rightArm: [-0.2, 0.35, 2.1],
        leftArm: [0.85, 0.2, 1.8],
      },
    ],
    [
      0.32,
      {
        place: [0, -0.09, 0.1],
        hips: [0.1, 0.25, 0],
        chest: [0.1, 0.4, 0],
        head: [-0.05, -0.4, 0],
        rightArm: [1.5, 0.02, 0.12],
        rightTwist: [0, 0.9, 0],
        leftArm: [0.5, 0.3, 2],
        rightSole: [0.5, 0.4, 0],
      },
    ],
    [
      0.42,
      {
        place: [0, -0.09, 0.09],
        hips: [0.1, 0.2, 0],
        chest: [0.1, 0.35, 0],
        head: [-0.05, -0.35, 0],
        rightArm: [1.4, 0.05, 0.3],
        rightTwist: [0, 0.9, 0],
        rightSole: [0.5, 0.4, 0],
      },
    ],
    [0.7, FISTS],
  ]),
  keyed('attack1h', [
    [0, BLADE],
    [
      0.2,
      {
        place: [0, -0.05, -0.05],
        hips: [0, -0.65, 0],
        waist: [-0.06, -0.2, 0],
        chest: [-0.08, -0.25, -0.08],
        head: [0, 0.6, 0],
        rightArm: [2.35, 0.4, 1.5],
        rightTwist: [-0.2, 0, 0],
        leftArm: [0.8, 0.3, 1.1],
        grips: [-0.35, 0.6, 0],
      },
    ],
    [
      0.36,
      {
        place: [0, -0.12, 0.1],
        hips: [0.14, 0.1, 0],
        waist: [0.2, 0.25, 0],
        chest: [0.16, 0.3, 0.06],
        head: [-0.2, -0.35, 0],
        rightArm: [1.35, -0.1, 0.25],
        rightTwist: [0.3, 0.2, 0],
        leftArm: [-0.1, 0.5, 1.1],
        grips: [1.05, 0.6, 0],
        rightSole: [0.45, 0.5, 0],
      },
    ],
    [
      0.5,
      {
        place: [0, -0.13, 0.1],
        hips: [0.16, 0.3, 0],
        waist: [0.22, 0.3, 0],
        chest: [0.18, 0.35, 0.08],
        head: [-0.25, -0.5, 0],
        rightArm: [0.6, -0.45, 0.35],
        rightTwist: [0.5, 0.3, 0],
        leftArm: [-0.2, 0.5, 1],
        grips: [1.25, 0.6, 0],
        rightSole: [0.5, 0.5, 0],
      },
    ],
    [0.85, BLADE],
  ]),
  keyed('attack2h', [
    [0, GREAT],
    [
      0.3,
      {
        place: [0, -0.04, -0.06],
        hips: [0, -0.55, 0],
        waist: [-0.12, -0.15, 0],
        chest: [-0.2, -0.2, 0],
        head: [0.05, 0.5, 0],
        rightArm: [2.4, 0.1, 1.35],
        rightTwist: [0.3, 0, 0],
        grips: [-0.5, 0.6, 1],
      },
    ],
    [
      0.5,
      {
        place: [0, -0.15, 0.12],
        hips: [0.18, 0.05, 0],
        waist: [0.3, 0.15, 0],
        chest: [0.2, 0.15, 0],
        head: [-0.3, -0.1, 0],
        rightArm: [1.25, -0.15, 0.25],
        rightTwist: [0.5, 0, 0],
        grips: [1, 0.6, 1],
        rightSole: [0.45, 0.5, 0],
      },
    ],
    [
      0.66,
      {
        place: [0, -0.18, 0.12],
        hips: [0.2, 0.15, 0],
        waist: [0.36, 0.25, 0],
        chest: [0.22, 0.2, 0],
        head: [-0.35, -0.25, 0],
        rightArm: [0.75, -0.3, 0.25],
        rightTwist: [0.6, 0, 0],
        grips: [1.15, 0.6, 1],
        rightSole: [0.5, 0.5, 0],
      },
    ],
    [1.15, GREAT],
  ]),
  keyed('attackstaff', [
    [0, STAFF],
    [
      0.25,
      {
        place: [0, -0.05, -0.05],
        hips: [0, -0.6, 0],
        chest: [-0.12, -0.25, 0],
        head: [0, 0.55, 0],
        rightArm: [1.6, 0.4, 1.7],
        rightTwist: [0.2, 0, 0],
        grips: [-0.2, 0.6, 1],
      },
    ],
    [
      0.42,
      {
        place: [0, -0.12, 0.1],
        hips: [0.12, 0.1, 0],
        waist: [0.15, 0.2, 0],
        chest: [0.12, 0.25, 0],
        head: [-0.15, -0.3, 0],
        rightArm: [1.3, -0.15, 0.35],
        rightTwist: [0.5, 0, 0],
        grips: [0.7, 0.6, 1],
        rightSole: [0.45, 0.5, 0],
      },
    ],
    [
      0.56,
      {
        place: [0, -0.13, 0.1],
        hips: [0.13, 0.2, 0],
        waist: [0.16, 0.25, 0],
        chest: [0.12, 0.3, 0],
        head: [-0.15, -0.45, 0],
        rightArm: [1, -0.3, 0.4],
        rightTwist: [0.6, 0, 0],
        grips: [0.9, 0.6, 1],
        rightSole: [0.45, 0.5, 0],
      },
    ],
    [0.95, STAFF],
  ]),
  keyed('attackbow', [
    [0, BOW],
    [
      0.25,
      {
        hips: [0, -0.75, 0],
        chest: [0, -0.25, 0],
        neck: [0, 0.3, 0],
        head: [0, 0.65, 0],
        leftArm: [0.35, 1.15, 0.15],
        leftTwist: [-1.25, 0, 0],
        rightArm: [1.05, 0.1, 1.35],
        rightTwist: [0.5, 0, 0],
        grips: [0.4, 0, 0],
      },
    ],
    [0.7, DRAWN],
    [0.78, { ...DRAWN, rightArm: [-0.1, 1.45, 2.15], rightTwist: [0.1, 0, 0] }],
    [0.95, { ...DRAWN, rightArm: [-0.1, 1.3, 2], rightTwist: [0.1, 0, 0] }],
    [1.35, BOW],
  ]),
];
