/** The player's races in close-up, with ten faces for each sex. */

import type { Gender, RaceKey } from '../../../../src/core/codes/races';
import { RAMP, type Ramp } from '../palette';
import { noise3 } from '../solids/grains';
import type { Mark } from '../solids/render';
import { ball, limb, type Material, type Part } from '../solids/solid';
import { type BeastHead, beastHead, ear } from './beastHead';
import type { Body } from './body';
import { headUnit } from './body';
import type { Hair } from './hair';
import { beard, hair } from './hair';
import { BONE, hairOf, skin, trimmed } from './materials';
import { type FaceLine, faceLines, type Visage, visage } from './visage';

/**
 * What sets a race apart. People with human heads use `shape`; those with a beast's head take only
 * skin, hair and eyes from here.
 */
export interface People {
  readonly skin: Material;
  /**
   * Pairs of ramp and tone, picked by face number and wrapping around, so the list may be shorter
   * than the number of faces. An entry listed twice turns up more often. For beasts these are the
   * colours of the markings.
   */
  readonly hair: readonly (readonly [Ramp, number])[];
  readonly eyes: readonly (readonly [Ramp, number])[];
  readonly shape?: Partial<Visage>;
  readonly head?: 'lizard' | 'cat';
}

/**
 * `as const` keeps these as pairs; a plain array literal would widen and no longer fit the lists
 * of hair and eyes.
 */
const BLOND = [RAMP.gold, 7] as const;
const RED = [RAMP.brick, 6] as const;
const BROWN = [RAMP.wood, 5] as const;
const BLACK = [RAMP.dark, 6] as const;
const GREY = [RAMP.steel, 9] as const;
const WHITE = [RAMP.cream, 12] as const;
const BLUE_EYES = [RAMP.blue, 8] as const;
const GREEN_EYES = [RAMP.grass, 8] as const;
const BROWN_EYES = [RAMP.wood, 6] as const;

/**
 * Values in `shape` replace the defaults of headOf entirely. Jaw and brow are the exception: a
 * female factor is still applied to them.
 */
export const PEOPLES: Readonly<Record<RaceKey, People>> = {
  breton: {
    skin: skin(RAMP.skin, 10),
    hair: [BROWN, RED, BLOND, BLACK, GREY],
    eyes: [BLUE_EYES, BROWN_EYES, GREEN_EYES],
  },
  nord: {
    skin: skin(RAMP.skin, 11),
    hair: [BLOND, RED, BLOND, BROWN, WHITE],
    eyes: [BLUE_EYES, [RAMP.steel, 8]],
    shape: { jaw: 1.14, brow: 1.2 },
  },
  alikri: {
    skin: skin(RAMP.tan, 6.4),
    hair: [BLACK, BLACK, [RAMP.dark, 8], GREY],
    eyes: [BROWN_EYES, [RAMP.gold, 7]],
    shape: { lips: [RAMP.brick, 6], nose: 1.12 },
  },
  sunelf: {
    skin: skin(RAMP.straw, 11),
    hair: [WHITE, BLOND, [RAMP.straw, 10], [RAMP.gold, 9]],
    eyes: [[RAMP.gold, 9], GREEN_EYES],
    shape: { ears: 'pointed', long: 1.12, jaw: 0.86, slant: 0.36, nose: 0.95 },
  },
  duskelf: {
    skin: skin(RAMP.steel, 7),
    hair: [BLACK, WHITE, [RAMP.plum, 4], [RAMP.red, 4]],
    eyes: [[RAMP.red, 9]],
    shape: { ears: 'pointed', long: 1.06, jaw: 0.9, slant: 0.34, lips: [RAMP.steel, 5] },
  },
  woodelf: {
    skin: skin(RAMP.skin, 8.2),
    hair: [BROWN, RED, [RAMP.olive, 5], BLACK],
    eyes: [GREEN_EYES, BROWN_EYES],
    shape: { ears: 'pointed', jaw: 0.92, slant: 0.26, long: 0.97 },
  },
  argonian: {
    skin: { ramp: RAMP.olive, tone: 7, grain: 'scales', shading: 0.9 },
    hair: [
      [RAMP.olive, 5],
      [RAMP.teal, 6],
      [RAMP.brick, 6],
    ],
    eyes: [
      [RAMP.gold, 11],
      [RAMP.red, 10],
    ],
    head: 'lizard',
  },
  felin: {
    skin: { ramp: RAMP.tan, tone: 8, grain: 'fur' },
    hair: [[RAMP.tan, 8], [RAMP.stone, 7], [RAMP.wood, 5], WHITE],
    eyes: [
      [RAMP.gold, 12],
      [RAMP.grass, 11],
    ],
    head: 'cat',
  },
  giant: {
    skin: skin(RAMP.skin, 8.6),
    hair: [RED, BROWN, BLACK, GREY],
    eyes: [BROWN_EYES, BLUE_EYES],
    shape: { jaw: 1.3, brow: 1.7, nose: 1.45, long: 0.98 },
  },
};

/**
 * Hair and beard belong together, one row for each face. Women use the same row number in WOMEN,
 * and marks come from the same position in MARKS, so reordering one list changes which features
 * meet in a face.
 */
const MEN: readonly (readonly [Hair, 'none' | 'short' | 'full' | 'long' | 'moustache'])[] = [
  ['short', 'none'],
  ['long', 'short'],
  ['fringe', 'none'],
  ['short', 'full'],
  ['tail', 'moustache'],
  ['bald', 'short'],
  ['wild', 'full'],
  ['long', 'none'],
  ['tonsure', 'long'],
  ['wild', 'moustache'],
];
const WOMEN: readonly Hair[] = [
  'long',
  'tail',
  'bun',
  'fringe',
  'wild',
  'long',
  'short',
  'tail',
  'bun',
  'wild',
];
/**
 * Undefined means an unmarked face.
 */
const MARKS: readonly Visage['mark'][] = [
  undefined,
  undefined,
  'freckles',
  'scar',
  undefined,
  'paint',
  undefined,
  'patch',
  'wrinkles',
  undefined,
];

/**
 * The parts of `crown` are contained in `parts` as well. To put on a helmet, take them out of
 * `parts`; adding `crown` would draw them twice.
 */
interface Head {
  readonly parts: readonly Part[];
  /** Parts that a helmet hides. */
  readonly crown: readonly Part[];
  readonly marks: readonly Mark[];
  /**
   * Filled for human faces only; beasts return an empty list.
   */
  readonly lines: readonly FaceLine[];
}

/** One of the ten faces, positioned on the given body. */
export function headOf(people: People, body: Body, gender: Gender, number: number): Head {
  // Wraps around: face 7 of a nord takes hair 7 % 5 = 2, which is blond, and eyes 7 % 2 = 1, the
  // steel ones.
  const [ramp, tone] = people.hair[number % people.hair.length]!;
  const hairs = hairOf(ramp, tone);
  const eyes = people.eyes[number % people.eyes.length]!;
  // Beast heads leave here, so the tables of ten faces and the gender don't affect them.
  if (people.head) return beastly(people.head, people.skin, body, [ramp, tone], eyes, number);
  const female = gender === 'female';
  // Small differences in bone structure, so that faces differ even with equal hair.
  const vary = (salt: number, by: number): number => 1 + noise3(number * 7.3 + salt, salt, 0.5) * by;
  // The noise depends only on the face number and a salt for each feature, so a number gives the
  // same face each time. The race's shape is spread last and replaces both the variation and the
  // factor for women.
  const shape: Visage = {
    skin: people.skin,
    hair: hairs,
    eyes,
    jaw: (female ? 0.84 : 1) * vary(1, 0.16),
    long: vary(2, 0.09),
    nose: (female ? 0.84 : 1) * vary(3, 0.34),
    brow: (female ? 0.62 : 1) * vary(4, 0.3),
    lips: female ? [RAMP.brick, 8] : [people.skin.ramp, people.skin.tone - 2.6],
    slant: 0,
    ears: 'round',
    soft: female,
    ...people.shape,
  };
  const mark = MARKS[number];
  // Jaw and brow given by the race have lost the female factor in the spread above, so it is
  // applied here. A nord woman gets a jaw of 1.14 * 0.86, about 0.98, and a brow of 1.2 * 0.6 =
  // 0.72. Without a race value the factor is already included and 1 is used. Women never get the
  // eye patch.
  const face: Visage = {
    ...shape,
    jaw: shape.jaw * (people.shape?.jaw ? (female ? 0.86 : 1) : 1),
    brow: shape.brow * (people.shape?.brow ? (female ? 0.6 : 1) : 1),
    ...(mark && !(female && mark === 'patch') ? { mark } : {}),
  };
  // Unlike hair and eyes, this doesn't wrap, so human faces need a number from 0 to 9. The row is
  // read for women too, but its beard is then left out.
  const [style, chin] = MEN[number]!;
  const crown = hair(body, female ? WOMEN[number]! : style, hairs, female);
  return {
    parts: [...visage(body, face), ...crown, ...(female || chin === 'none' ? [] : beard(body, chin, hairs))],
    crown,
    marks: [],
    lines: faceLines(face),
  };
}

/** The head has the coat of the body. Faces differ in their markings. */
function beastly(
  kind: 'lizard' | 'cat',
  coat: Material,
  body: Body,
  markings: readonly [Ramp, number],
  eyes: readonly [Ramp, number],
  number: number,
): Head {
  // All measures of the head are multiples of this unit, so it grows and shrinks as a whole with
  // the body.
  const u = headUnit(body);
  const at = body.head;
  const hide: Material = kind === 'lizard' ? { ...coat, shine: 0.25 } : coat;
  // A dark cap, wavy stripes and spots, in that order. The limits on z keep the markings off the
  // front of the face.
  const patterns: readonly ((x: number, y: number, z: number) => boolean)[] = [
    (_, y, z) => y > 0.02 * u && z < 0.07 * u,
    (x, y, z) => Math.sin((y / u) * 130 + Math.abs(x / u) * 60) > 0.6 && z < 0.05 * u,
    (x, y, z) => Math.sin((x / u) * 150) * Math.sin((y / u) * 150) > 0.45 && z < 0.06 * u,
  ];
  // Pattern and colour are picked separately: cat number 7 has colour 7 % 4 = 3, white, in pattern
  // 7 % 3 = 1, the stripes.
  const marked = trimmed(hide, ...markings, patterns[number % patterns.length]!);
  const neck = limb(
    body.neck.point(0, -0.06 * u, 0),
    at.point(0, -0.03 * u, -0.01 * u),
    0.056 * u,
    0.056 * u,
    hide,
  );
  const muzzle: Material = kind === 'cat' ? { ramp: RAMP.cream, tone: 10, grain: 'fur' } : hide;
  const skull = at.move(0, -0.008 * u, 0);
  // Ears are switched off here because the cat's are made separately for the crown, where a helmet
  // can hide them.
  const shape: BeastHead = {
    size: 0.088 * u,
    muzzle: kind === 'cat' ? [0.03 * u, 0.037 * u] : [0.1 * u, 0.034 * u],
    ears: 'none',
    eyes,
    nose: kind === 'cat' ? { ramp: RAMP.skin, tone: 7 } : hide,
  };
  const { parts } = beastHead(skull, shape, marked, muzzle, 0);
  // Two ears for a cat, a comb of five spines for a lizard. The spines sink and lean further back
  // from front to rear. The face number makes them longer by 0, 0.012 or 0.024 units and colours
  // them red when odd, bone when even.
  const crown =
    kind === 'cat'
      ? [1, -1].flatMap((side) => ear(skull, { ...shape, ears: 'pointed' }, side, marked))
      : [0, 1, 2, 3, 4].map((n) =>
          limb(
            at.point(0, (0.075 - n * 0.012) * u, (0.03 - n * 0.03) * u),
            at.point(0, (0.125 - n * 0.016 + (number % 3) * 0.012) * u, (-0.01 - n * 0.04) * u),
            0.014 * u,
            0.004 * u,
            number & 1 ? { ramp: RAMP.red, tone: 6 } : BONE,
          ),
        );
  // Two on each cheek, spreading apart towards their tips.
  const whiskers =
    kind === 'lizard'
      ? []
      : [1, -1].flatMap((side) =>
          [0, 1].map((n) =>
            limb(
              at.point(side * 0.03 * u, (-0.036 - n * 0.012) * u, 0.1 * u),
              at.point(side * 0.085 * u, (-0.03 - n * 0.022) * u, 0.085 * u),
              0.0022 * u,
              0.0016 * u,
              { ramp: RAMP.cream, tone: 13 },
            ),
          ),
        );
  // In close-up an eye is a ball with a slit.
  const size = 0.088 * u;
  const eyeball: Material = {
    ramp: eyes[0],
    tone: eyes[1],
    shading: 0.4,
    shine: 0.4,
    // Painted in the ball's own coordinates, so the slit turns along with the eye. It covers about
    // a fifth of the width: 0.0032 of 0.0165 units to each side. Undefined keeps the colour of the
    // iris.
    paint: (x) => (Math.abs(x) < 0.0032 * u ? { ramp: RAMP.dark, tone: 1 } : undefined),
  };
  // `size` must equal the size given to the skull, because the sockets sit at fractions of it.
  // Each eye is turned outwards by 0.5, and a slightly darker lid lies over its upper edge.
  const gaze = [1, -1].flatMap((side) => {
    const socket = at.move(side * size * 0.52, size * 0.14, size * 0.66).yaw(side * 0.5);
    return [
      ball(socket, [0.0165 * u, 0.0135 * u, 0.014 * u], eyeball),
      limb(
        socket.point(-0.017 * u, 0.011 * u, 0.006 * u),
        socket.point(0.017 * u, 0.012 * u, 0.006 * u),
        0.0052 * u,
        0.0052 * u,
        { ...marked, tone: marked.tone - 2 },
      ),
    ];
  });
  // The cat's mouth slants down and outwards from the middle under the nose; the lizard's runs
  // back along both sides of its long snout.
  const lips = [1, -1].map((side) =>
    kind === 'cat'
      ? limb(
          at.point(0, -0.05 * u, 0.112 * u),
          at.point(side * 0.026 * u, -0.06 * u, 0.094 * u),
          0.0028 * u,
          0.0022 * u,
          { ramp: RAMP.dark, tone: 3 },
        )
      : limb(
          at.point(side * 0.006 * u, -0.045 * u, 0.17 * u),
          at.point(side * 0.052 * u, -0.036 * u, 0.05 * u),
          0.003 * u,
          0.003 * u,
          { ramp: RAMP.dark, tone: 3 },
        ),
  );
  return { parts: [neck, ...parts, ...gaze, ...lips, ...crown, ...whiskers], crown, marks: [], lines: [] };
}
