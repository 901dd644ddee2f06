/** Standing, walking, swimming, climbing, sitting and falling. */

import type { Clip } from '../../../../src/assets/tarnwick/body';
import { SEAT_BEHIND_FEET } from '../../../../src/core/codes/textures';
import { BLOWS } from './blows';
import { gait, keyed, type Part } from './clips';
import { mirrored, STANDING } from './stance';

/**
 * As the first pose of a clip, this makes each joint that later poses leave out fall back to
 * `STANDING`.
 */
const still: Part = {};
/**
 * The nods of waist, chest and neck (0.015, -0.045 and 0.03) add up to 0, so the head stays level
 * while the chest moves.
 */
const breathing: Part = {
  place: [0, -0.017, 0],
  waist: [0.015, 0, 0],
  chest: [-0.045, 0, 0],
  neck: [0.03, 0, 0],
  leftArm: [0.05, 0.2, 0.3],
  rightArm: [0.05, 0.2, 0.3],
};

/**
 * The functions called below can be declared further down, but `still` and `breathing` must stay
 * above, since `falling` reads `still` while this array is built. The length of a step follows
 * from the numbers of a gait: a walking foot lands 2.4 * 0.84 * 0.44 / 2 = 0.44 metres ahead and
 * leaves as far behind. Below 0.42, `grounded` also turns the bounce around, so that running is
 * highest in flight. `jump` ends in the air, without a landing.
 */
export const CLIPS: readonly Clip[] = [
  keyed(
    'idle',
    [
      [0, still],
      [1.4, breathing],
      [2.8, { place: [0.012, -0.013, 0], hips: [0, 0, 0.015], head: [0, 0.12, 0] }],
      [4.2, { ...breathing, place: [0.014, -0.018, 0], hips: [0, 0, 0.018], head: [0.02, 0.14, 0] }],
      [5.6, still],
    ],
    true,
  ),
  gait('walk', {
    seconds: 0.84,
    pace: 2.4,
    grounded: 0.44,
    lift: 0.1,
    low: 0.055,
    bounce: 0.016,
    lean: 0.09,
    swing: 0.5,
    elbow: 0.5,
    toes: 0.28,
    heel: 0.75,
    turn: 0.12,
  }),
  gait('run', {
    seconds: 0.62,
    pace: 5.2,
    grounded: 0.28,
    lift: 0.24,
    low: 0.075,
    bounce: 0.035,
    lean: 0.26,
    swing: 0.85,
    elbow: 1.35,
    toes: 0.1,
    heel: 0.85,
    turn: 0.2,
  }),
  gait('back', {
    seconds: 0.8,
    pace: 1.7,
    grounded: 0.52,
    lift: 0.07,
    low: 0.06,
    bounce: 0.012,
    lean: 0.03,
    swing: 0.28,
    elbow: 0.55,
    toes: 0.12,
    heel: 0.5,
    turn: 0.07,
    backwards: true,
  }),
  gait('sneak', {
    seconds: 1.05,
    pace: 1.5,
    grounded: 0.56,
    lift: 0.12,
    low: 0.27,
    bounce: 0.012,
    lean: 0.62,
    swing: 0.2,
    elbow: 1.15,
    toes: 0.05,
    heel: 0.55,
    turn: 0.1,
  }),
  keyed('jump', [
    [0, { place: [0, -0.16, 0], waist: [0.3, 0, 0], leftArm: [-0.5, 0.2, 0.4], rightArm: [-0.5, 0.2, 0.4] }],
    [
      0.16,
      {
        place: [0, 0.02, 0.02],
        waist: [0.02, 0, 0],
        leftArm: [1.1, 0.35, 0.7],
        rightArm: [1.1, 0.35, 0.7],
        leftFoot: [0, 0.06, -0.04],
        rightFoot: [0, 0.06, -0.08],
        leftSole: [0.8, 0.1, 0],
        rightSole: [0.9, 0.1, 0],
      },
    ],
    [
      0.5,
      {
        place: [0, -0.02, 0],
        waist: [0.16, 0, 0],
        leftArm: [0.7, 0.65, 0.8],
        rightArm: [0.5, 0.75, 0.8],
        leftFoot: [0.02, 0.26, 0.16],
        rightFoot: [-0.02, 0.16, -0.16],
        leftSole: [0.2, 0.1, 0.1],
        rightSole: [0.75, 0.1, 0.1],
      },
    ],
  ]),
  crouching(),
  swimming(),
  floating(),
  climbing(),
  sitting(),
  riding(),
  falling(),
  ...BLOWS,
];

/** As low as sneaking, but not moving. */
function crouching(): Clip {
  // Neck and head turn by 0.08 and 0.12 against the -0.2 of the hips, so the face looks straight
  // ahead.
  const low: Part = {
    place: [0, -0.31, -0.03],
    hips: [0.28, -0.2, 0],
    waist: [0.22, 0, 0],
    chest: [0.14, 0, 0],
    neck: [-0.28, 0.08, 0],
    head: [-0.26, 0.12, 0],
    leftArm: [0.55, 0.22, 1.05],
    rightArm: [0.4, 0.25, 1.1],
    leftFoot: [0.01, 0, 0.2],
    rightFoot: [-0.03, 0, -0.2],
    leftSole: [0, 0.15, 0.12],
    rightSole: [0.5, 0.35, 0.12],
  };
  // Later poses name only what differs from `low`. The hips sink by 12 millimetres twice, and the
  // head looks to one side at 2.4 and to the other at 3.4.
  return keyed(
    'crouch',
    [
      [0, low],
      [1.2, { place: [0, -0.322, -0.03], chest: [0.1, 0, 0] }],
      [2.4, { head: [-0.24, 0.4, 0] }],
      [3.4, { place: [0, -0.322, -0.03], chest: [0.1, 0, 0], head: [-0.26, -0.15, 0] }],
      [4.4, low],
    ],
    true,
  );
}

/** Treading water. */
function floating(): Clip {
  // Both arms have the same numbers and the trunk neither turns nor tilts, so mirroring this pose
  // exchanges only the legs.
  const open: Part = {
    place: [0, 0.02, -0.04],
    hips: [0.16, 0, 0],
    waist: [0.05, 0, 0],
    neck: [-0.12, 0, 0],
    head: [-0.12, 0, 0],
    leftArm: [0.5, 0.95, 0.75],
    rightArm: [0.5, 0.95, 0.75],
    leftTwist: [-0.35, 0, 0],
    rightTwist: [-0.35, 0, 0],
    leftFoot: [0.02, 0.34, 0.1],
    rightFoot: [-0.02, 0.06, -0.3],
    leftSole: [0.5, 0.1, 0.2],
    rightSole: [1.1, 0.1, 0.1],
  };
  // Takes the trunk from `open`. The arms come forwards and inwards while the hips sink by 35
  // millimetres.
  const closed: Part = {
    ...open,
    place: [0, -0.015, -0.04],
    leftArm: [0.95, 0.55, 0.8],
    rightArm: [0.95, 0.55, 0.8],
    leftTwist: [0.3, 0, 0],
    rightTwist: [0.3, 0, 0],
    leftFoot: [0.02, 0.08, 0.02],
    rightFoot: [-0.02, 0.24, -0.08],
    leftSole: [0.8, 0.1, 0.1],
    rightSole: [0.8, 0.1, 0.2],
  };
  // `mirrored` reads nearly every joint, so a partial pose has to be completed first.
  const mirror = (stance: Part): Part => mirrored({ ...STANDING, ...stance });
  // The arms open and close twice in a loop, the legs need the whole loop for one round.
  return keyed(
    'float',
    [
      [0, open],
      [0.35, closed],
      [0.7, mirror(open)],
      [1.05, mirror(closed)],
      [1.4, open],
    ],
    true,
  );
}

/** Crawl stroke. */
function swimming(): Clip {
  // The hips nod forward by 1.15, and neck and head take back 0.5 each, so the face looks ahead.
  const flat: Part = {
    place: [0, 0.32, -0.35],
    hips: [1.15, 0, 0],
    waist: [0.02, 0, 0],
    chest: [-0.08, 0, 0],
    neck: [-0.5, 0, 0],
    head: [-0.5, 0, 0],
  };
  // Feet are offsets from where they stand at rest and do not follow the hips. Whoever changes
  // `place` in `flat` has to move them too. With `up` at 1 the left foot is at 0.93 and the right
  // one at 0.77.
  const legs = (up: number): Part => ({
    leftFoot: [-0.04, 0.85 + up * 0.08, -1.02],
    rightFoot: [0.04, 0.85 - up * 0.08, -1.02],
    leftSole: [2.3, 0, 0],
    rightSole: [2.3, 0, 0],
  });
  // `waist` must come after `flat`, whose own waist it replaces to roll the body towards the
  // stroke.
  const reach: Part = {
    ...flat,
    ...legs(1),
    waist: [0.02, 0.12, 0.12],
    leftArm: [2.9, 0.15, 0.15],
    rightArm: [0.3, 0.25, 0.3],
  };
  const pull: Part = { ...flat, ...legs(-1), leftArm: [1.6, 0.35, 0.9], rightArm: [-0.3, 0.9, 1.3] };
  // The mirrored poses let each arm do the other's work half a loop later. The swing of the left
  // arm runs through 2.9, 1.6, 0.3 and -0.3 and back to 2.9.
  return keyed(
    'swim',
    [
      [0, reach],
      [0.35, pull],
      [0.7, mirrored({ ...STANDING, ...reach })],
      [1.05, mirrored({ ...STANDING, ...pull })],
      [1.4, reach],
    ],
    true,
  );
}

/** Climbing a wall, hand over hand. */
function climbing(): Clip {
  // The left hand reaches high while the right foot is drawn up, 0.42 against 0.1 for the left
  // one.
  const up: Part = {
    place: [0.02, -0.1, -0.02],
    hips: [0.05, 0, 0.08],
    waist: [0.02, 0, 0.05],
    neck: [-0.25, 0, 0],
    head: [-0.1, 0, 0],
    leftArm: [2.75, 0.2, 0.25],
    rightArm: [1.85, 0.3, 1.3],
    leftFoot: [0.03, 0.1, 0.14],
    rightFoot: [-0.06, 0.42, 0.18],
    leftSole: [0.35, 0.3, 0],
    rightSole: [0.15, 0.4, 0.4],
  };
  const other = mirrored({ ...STANDING, ...up });
  // One loop is two reaches. `keyed` stores a pace of 0, so the clip itself says nothing about the
  // speed of the climb.
  return keyed(
    'climb',
    [
      [0, up],
      [0.5, other],
      [1, up],
    ],
    true,
  );
}

/** Sits on a stool at a table and looks around now and then. */
function sitting(): Clip {
  // The hips move down and back, while the feet stay on the floor because their offsets do not
  // depend on the hips.
  const seated: Part = {
    place: [0, -0.385, -SEAT_BEHIND_FEET],
    hips: [-0.04, 0, 0],
    waist: [0.07, 0, 0],
    chest: [0.06, 0, 0],
    leftArm: [0.5, 0.14, 1.05],
    rightArm: [0.5, 0.14, 1.05],
    leftTwist: [0.3, 0, 0],
    rightTwist: [0.3, 0, 0],
    leftFoot: [0.01, 0, 0.2],
    rightFoot: [-0.01, 0, 0.15],
    leftSole: [0, 0.15, 0.06],
    rightSole: [0, 0.15, 0.06],
  };
  // No pose changes `place`, so the hips rest on the seat throughout. The head turns to 0.45,
  // lingers near it until 4.2 and then returns.
  return keyed(
    'sit',
    [
      [0, seated],
      [1.5, { chest: [0.02, 0, 0], neck: [0.03, 0, 0] }],
      [3, { head: [0, 0.45, 0] }],
      [4.2, { chest: [0.02, 0, 0], head: [0.05, 0.4, 0] }],
      [6, seated],
    ],
    true,
  );
}

/** On a horse. The caller raises the rider to its back. */
function riding(): Clip {
  // Each foot is 0.18 metres further out and 0.2 higher than at rest, with the knees turned
  // outwards to make room for the horse.
  const seated: Part = {
    place: [0, -0.02, 0],
    hips: [0.02, 0, 0],
    waist: [0.05, 0, 0],
    leftArm: [0.5, 0.1, 0.95],
    rightArm: [0.5, 0.1, 0.95],
    leftTwist: [0.25, 0, 0],
    rightTwist: [0.25, 0, 0],
    leftFoot: [0.18, 0.2, 0.14],
    rightFoot: [-0.18, 0.2, 0.14],
    leftSole: [-0.15, 0.15, 0.4],
    rightSole: [-0.15, 0.15, 0.4],
  };
  // Names no feet, so they stay as in `seated` while the hips rise by 35 millimetres and the knees
  // stretch.
  const risen: Part = {
    place: [0, 0.015, 0.01],
    waist: [0.1, 0, 0],
    chest: [0.03, 0, 0],
    neck: [-0.06, 0, 0],
    leftArm: [0.56, 0.1, 1],
    rightArm: [0.56, 0.1, 1],
  };
  return keyed(
    'ride',
    [
      [0, seated],
      [0.4, risen],
      [0.8, seated],
    ],
    true,
  );
}

/** Falls backwards and stays there. */
function falling(): Clip {
  // The hips tip back by almost a quarter turn. The feet need their own positions, as they would
  // otherwise stay where they stand.
  const lying: Part = {
    place: [0.02, -0.79, -0.42],
    hips: [-Math.PI / 2 + 0.03, 0, 0.02],
    waist: [0.03, 0, 0],
    chest: [0.04, 0, 0],
    neck: [0.08, 0, 0],
    head: [0, 0.7, 0],
    leftArm: [0.05, 1.1, 0.5],
    rightArm: [0.02, 0.7, 0.2],
    leftTwist: [-0.3, 0, 0],
    rightTwist: [-0.4, 0, 0],
    leftFoot: [0.1, 0.02, 0.28],
    rightFoot: [-0.05, 0.02, 0.36],
    leftSole: [-1.25, 0.5, 0.35],
    rightSole: [-1.3, 0.3, 0.1],
    grips: [1.4, 1.4, 0],
  };
  // The first pose is `still`, so the pose at 0.9 must spread `lying`, or the joints it leaves out
  // would stand up again. It lifts the hips by 2 centimetres for a small bounce before the body
  // settles. The clip does not repeat and ends at zero speed.
  return keyed('dead', [
    [0, still],
    [
      0.22,
      {
        place: [0, -0.12, -0.06],
        hips: [-0.1, 0.1, 0],
        waist: [0.15, 0, 0],
        neck: [0.3, 0, 0],
        leftArm: [0.5, 0.5, 0.8],
        rightArm: [0.4, 0.6, 0.7],
      },
    ],
    [
      0.55,
      {
        place: [0, -0.5, -0.3],
        hips: [-0.75, 0.05, 0],
        waist: [0.2, 0, 0],
        neck: [0.35, 0, 0],
        leftArm: [0.7, 0.9, 0.6],
        rightArm: [0.7, 0.8, 0.5],
        leftFoot: [0.05, 0, 0.1],
        rightFoot: [0, 0, 0.12],
        leftSole: [-0.3, 0.3, 0.3],
        rightSole: [-0.2, 0.3, 0.1],
      },
    ],
    [0.8, lying],
    [0.9, { ...lying, place: [0.02, -0.77, -0.42], neck: [0.16, 0, 0] }],
    [1.05, lying],
  ]);
}
