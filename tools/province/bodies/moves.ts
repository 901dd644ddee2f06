/** How bodies move: each movement as a few stances and the way between them. */

import type { Clip } from '../../../src/assets/tarnwick/body';
import { SEAT_BEHIND_FEET } from '../../../src/core/codes/textures';
import { type Gait, going } from './gait';
import { framesOf, JOINTS, mirrored, STANDING, type Stance, turnsOf } from './stance';

/**
 * Builds the list of clips for a body from two sources: gaits, computed by going at any share of a
 * stride, and keyed movements, written as a few partial stances with times. Keyed ones are first
 * completed to whole stances and then blended by a smooth curve through the keys. Both end in
 * clip, which samples the movement at even moments and stores turns and hip places as flat arrays.
 * The guard stances are shared between the ready clips and the blows, so that a blow starts in the
 * stance its ready clip starts in. Everything is computed once, when the module loads.
 */
type Part = Partial<Stance>;
/** Stances at their seconds; what one leaves out is as in the first. */
type Keys = readonly (readonly [seconds: number, stance: Part])[];

/** Moments a second that are kept; between them, whoever shows a movement goes straight on. */
const MOMENTS = 20;

/**
 * Samples a movement from 0 up to and including its last second, and asks at for a whole stance
 * each time. A keyed movement stands still by itself, so its pace stays 0; gaits pass their own.
 */
function clip(
  name: string,
  seconds: number,
  at: (seconds: number) => Stance,
  { repeats = false, pace = 0 }: { readonly repeats?: boolean; readonly pace?: number } = {},
): Clip {
  // One more than the number of steps, because both ends are kept: a walk of 0.84 s gives 16.8,
  // rounded to 17 steps and 18 moments. At least two are needed, or the division by moments - 1
  // below would be by zero.
  const moments = Math.max(2, Math.round(seconds * MOMENTS) + 1);
  // The steps stretch to fit the duration, so the last moment falls exactly on the end. Keys need
  // not fall on a moment: in 'block' the moments are 0.05 s apart, and the key at 0.16 s lies
  // between two of them.
  const frames = Array.from({ length: moments }, (_, moment) =>
    framesOf(at((moment / (moments - 1)) * seconds)),
  );
  // Both arrays run moment by moment. Places hold three numbers a moment, 54 for the 18 moments of
  // the walk, and come from the hips alone; the other joints contribute no place of their own,
  // just what turnsOf gives.
  return {
    name,
    seconds,
    repeats,
    pace,
    moments,
    turns: Float32Array.from(frames.flatMap(turnsOf)),
    places: Float32Array.from(frames.flatMap(({ hips }) => [...hips.origin])),
  };
}

/**
 * Turns seconds into a share of the stride. At the last moment the share is 1, which the remainder
 * brings back to 0, so the last frame equals the first and the loop closes without a jump.
 */
const gait = (name: string, how: Gait): Clip =>
  clip(name, how.seconds, (seconds) => going(how, (seconds / how.seconds) % 1), {
    repeats: true,
    pace: how.pace,
  });

/** Goes smoothly through all stances, and rests where it turns back. */
function keyed(name: string, keys: Keys, repeats = false): Clip {
  // Needs at least two keys, the first at second 0, since sampling starts there and through looks
  // for a key on either side. A repeating movement must also end in the stance it begins with.
  const [, first] = keys[0]!;
  // Later spreads win, joint by joint: a key replaces all three numbers of a joint or none. What
  // it leaves out comes from the first key, not from the one before. In 'block' the second key
  // sets the neck and the third does not, so the neck returns to that of BLADE.
  const whole = keys.map(([at, stance]) => [at, { ...STANDING, ...first, ...stance }] as const);
  // The last key's time is the length of the whole clip, so the keys have to be in order of time.
  const seconds = keys.at(-1)![0];
  return clip(name, seconds, (at) => through(whole, at, repeats), { repeats });
}

/**
 * Blends the two keys around a moment with a cubic Hermite curve for each number of each joint.
 * The curve passes exactly through the keys, and neighbouring stretches share the slope at their
 * common key, so speed does not jump there. Times must strictly increase, because two equal ones
 * would make the share a division by zero.
 */
function through(keys: readonly (readonly [number, Stance])[], at: number, repeats: boolean): Stance {
  const last = keys.length - 1;
  let from = 0;
  // Stops one short of the last key, so that a following key exists even at the very end. For
  // 'jump', with keys at 0, 0.16 and 0.5, second 0.16 starts the second stretch with share 0, and
  // second 0.5 stays in it with share 1.
  while (from < last - 1 && keys[from + 1]![0] <= at) from++;
  const [start, before] = keys[from]!;
  const [end, after] = keys[from + 1]!;
  const share = (at - start) / (end - start);
  // Change per second of one number of a joint as the movement passes a key, found from the
  // straight slopes into and out of that key.
  const slope = (key: number, joint: keyof Stance, axis: number): number => {
    // A repeating movement ends where it begins, so its first stance is the neighbour of the one before its last.
    const [earlier, later] = [key - 1, key + 1];
    // A movement that does not repeat has no neighbour beyond its ends, so it starts and stops at
    // rest.
    if ((earlier < 0 || later > last) && !repeats) return 0;
    const value = (one: number) => keys[one]![1][joint][axis]!;
    // For the first key of a loop this is the slope of the last stretch, and below, the last key
    // takes the slope of the first stretch. Both ends thus get the same result, which keeps the
    // speed even across the join.
    const into =
      earlier < 0
        ? (value(last) - value(last - 1)) / (keys[last]![0] - keys[last - 1]![0])
        : (value(key) - value(earlier)) / (keys[key]![0] - keys[earlier]![0]);
    const out =
      later > last
        ? (value(1) - value(0)) / (keys[1]![0] - keys[0]![0])
        : (value(later) - value(key)) / (keys[later]![0] - keys[key]![0]);
    // The harmonic mean stays near the gentler slope, so the curve does not overshoot a key. In
    // 'attack1h' the first number of grips is -0.35, 1.05, 1.25 and 0.35 at 0.2, 0.36, 0.5 and
    // 0.85 s. At 0.36 the slopes 8.75 and 1.43 give about 2.46; at 0.5 the direction turns, so the
    // slope is 0. The test also catches two flat slopes, which would divide zero by zero.
    return into * out <= 0 ? 0 : (2 * into * out) / (into + out);
  };
  const mixed = (joint: keyof Stance) =>
    before[joint].map((value, axis) => {
      // Slopes are per second while the share runs from 0 to 1, so they are scaled by the length
      // of the stretch.
      const long = end - start;
      const [t, t2, t3] = [share, share * share, share ** 3];
      // The four weights are 1, 0, 0, 0 at share 0 and 0, 0, 1, 0 at share 1, which gives exactly
      // the two stances. Halfway they are 0.5, 0.125, 0.5 and -0.125. The weights of the two
      // stances add up to 1, so a number that is equal in both keys and has no slope stays
      // constant.
      return (
        value * (2 * t3 - 3 * t2 + 1) +
        slope(from, joint, axis) * long * (t3 - 2 * t2 + t) +
        after[joint][axis]! * (3 * t2 - 2 * t3) +
        slope(from + 1, joint, axis) * long * (t3 - t2)
      );
    });
  // The result holds the joints listed in JOINTS and nothing else. The cast is needed because
  // Object.fromEntries forgets which keys it was given.
  return Object.fromEntries(JOINTS.map((joint) => [joint, mixed(joint)])) as unknown as Stance;
}

/**
 * Empty on purpose: as the first key it resolves to STANDING, and a later key that uses it returns
 * there.
 */
const still: Part = {};
const breathing: Part = {
  place: [0, -0.017, 0],
  waist: [0.015, 0, 0],
  chest: [-0.045, 0, 0],
  neck: [0.03, 0, 0],
  leftArm: [0.05, 0.2, 0.3],
  rightArm: [0.05, 0.2, 0.3],
};

/** Left foot ahead, knees soft: from here every blow begins. */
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
 * Start and end of both 'attack' and 'cast', and the base of 'ready'. A change here moves all
 * three, and also every joint that a key in them leaves out.
 */
const FISTS: Part = {
  ...GUARD,
  leftArm: [0.75, 0.22, 1.75],
  rightArm: [0.5, 0.25, 1.95],
  leftTwist: [0.25, 0, 0],
  rightTwist: [0.25, 0, 0],
};
const BLADE: Part = {
  ...GUARD,
  leftArm: [0.6, 0.35, 1.35],
  rightArm: [0.35, 0.35, 1.35],
  rightTwist: [0.15, 0, 0],
  grips: [0.35, 0.6, 0],
};
/**
 * Sets no leftArm, unlike FISTS and BLADE, and has 1 as the third number of grips. The keys of
 * 'attack2h' and 'attackstaff' do the same, so that number stays 1 through the whole blow. A new
 * key that gives grips has to repeat it.
 */
const GREAT: Part = {
  ...GUARD,
  rightArm: [0.55, 0.2, 1.15],
  rightTwist: [0.65, 0, 0],
  grips: [0.35, 0.6, 1],
};
const STAFF: Part = { ...GREAT, rightArm: [0.5, 0.3, 1.35], grips: [0.1, 0.6, 1] };
/**
 * DRAWN gives no place, feet or soles, and neither do the other keys of 'attackbow'. They all come
 * from this stance, its first key, so the feet stay planted through the whole shot.
 */
const BOW: Part = {
  ...GUARD,
  leftArm: [0.7, 0.15, 0.75],
  rightArm: [0.45, 0.2, 1.35],
  grips: [0.4, 0.05, 0],
};

/** Sideways to the target, the string at the chin. */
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
 * Needs a stance with both place and chest, which everything built on GUARD has. From GUARD the
 * place sinks from -0.07 to -0.084 and the chest goes from 0.08 to 0.03. The other numbers of both
 * are replaced, not added to.
 */
const swaying = (stance: Part): Part => ({
  ...stance,
  place: [0, stance.place![1] - 0.014, 0.01],
  chest: [stance.chest![0] - 0.05, 0, 0],
});
/**
 * Out and back in equal halves, so the direction turns at every key and the slopes there are 0:
 * the sway comes to rest at both extremes.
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
 * The functions called in this list stand below it, which works because function declarations are
 * hoisted. Constants are not, so any stance used here or inside those functions at load time must
 * be defined above.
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
  swimming(),
  climbing(),
  sitting(),
  riding(),
  keyed('hurt', [
    [0, still],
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
    [0.5, still],
  ]),
  falling(),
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

/** Flat in the water, one arm after the other. */
function swimming(): Clip {
  const flat: Part = {
    place: [0, 0.32, -0.35],
    hips: [1.15, 0, 0],
    waist: [0.02, 0, 0],
    chest: [-0.08, 0, 0],
    neck: [-0.5, 0, 0],
    head: [-0.5, 0, 0],
  };
  // Moves the feet in opposite directions around 0.85: with 1 the left is at 0.93 and the right at
  // 0.77, with -1 the other way round.
  const legs = (up: number): Part => ({
    leftFoot: [-0.04, 0.85 + up * 0.08, -1.02],
    rightFoot: [0.04, 0.85 - up * 0.08, -1.02],
    leftSole: [2.3, 0, 0],
    rightSole: [2.3, 0, 0],
  });
  // The waist comes after the spread of flat and so replaces its waist; pull keeps the flat one.
  const reach: Part = {
    ...flat,
    ...legs(1),
    waist: [0.02, 0.12, 0.12],
    leftArm: [2.9, 0.15, 0.15],
    rightArm: [0.3, 0.25, 0.3],
  };
  const pull: Part = { ...flat, ...legs(-1), leftArm: [1.6, 0.35, 0.9], rightArm: [-0.3, 0.9, 1.3] };
  // The second half is the first one mirrored. The stances are completed with STANDING before
  // mirroring, so that those keys are whole and take nothing unmirrored from the first key.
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

/** Close to a wall, hand over hand. */
function climbing(): Clip {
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
  // Completed first for the same reason as in swimming: a joint missing here would be filled from
  // up, on the wrong side.
  const other = mirrored({ ...STANDING, ...up });
  // With just two stances in turn, each key is a turning point, so the body pauses at each hold
  // before it moves on.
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

/** On a stool before a table: now and then the eyes go round the room. */
function sitting(): Clip {
  // The shift backwards is the shared constant rather than a number of its own, so the sitter
  // follows when that changes. The later keys give no place and inherit this one.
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
  // The keys between name just chest, neck and head; arms, legs and seat come from seated and do
  // not move.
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

/** Astride; whoever puts the rider on the horse lifts them to its back. */
function riding(): Clip {
  const seated: Part = {
    place: [0, -0.02, 0],
    hips: [0.02, 0, 0],
    waist: [0.05, 0, 0],
    leftArm: [0.5, 0.1, 0.95],
    rightArm: [0.5, 0.1, 0.95],
    leftTwist: [0.25, 0, 0],
    rightTwist: [0.25, 0, 0],
    leftFoot: [0.22, 0.27, 0.16],
    rightFoot: [-0.22, 0.27, 0.16],
    leftSole: [-0.15, 0.2, 0.75],
    rightSole: [-0.15, 0.2, 0.75],
  };
  // Leaves out hips, feet and soles, which come from seated, so the feet keep their place while
  // the body rises from -0.02 to 0.015.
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

/** Back over the heels, and there one lies. */
function falling(): Clip {
  // The hips are tipped back by almost a quarter turn, about -1.54. The keys before lead there in
  // one direction, by -0.1 and -0.75.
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
  // Does not repeat and ends in lying, so the last frame is the body at rest. After the landing at
  // 0.8 s the place rises from -0.79 to -0.77 and sinks back, a small rebound.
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
