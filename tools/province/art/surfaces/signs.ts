/** Shop and guild signs: a painted board with an iron rim and an emblem. */

import { any, both, box, disc, half, line, mirrored, ring, type Shape, star } from '../flat/shapes';
import { noise } from '../noise';
import { RAMP, type Ramp } from '../palette';
import { bevel } from '../patterns';
import type { Grain, Recipe } from '../relief';
import { put, type SurfacePicture } from './surface';

/**
 * Turns lists of painted shapes into sign pictures. An entry of `SIGNS` holds a background and its
 * coats; `painted` makes it a recipe that maps u and v to pixels from the centre, draws the rim or
 * the background, and then lays the coats over it in order. A shape returns a depth, above 0
 * inside and negative outside, and that number alone decides between fill, outline and nothing.
 * `SIGN_PICTURES` does this for the whole table when the module loads, so a new entry needs no
 * further registration here.
 */
export interface Coat {
  readonly ramp: Ramp;
  readonly tone: number;
  readonly shape: Shape;
}

export const coat = (ramp: Ramp, tone: number, shape: Shape): Coat => ({ ramp, tone, shape });

/**
 * Builds a sword from its tip and the point where blade and grip meet. The two points must differ,
 * because their distance is the divisor for the direction.
 */
const sword = (tipX: number, tipY: number, hiltX: number, hiltY: number): Coat[] => {
  // `dx` and `dy` form a vector of length 1 from tip to hilt. For (-16, -16) to (8, 8) both are 24
  // / 33.9 = 0.71, so the grip ends about 5.7 pixels further right and down.
  const dx = (hiltX - tipX) / Math.hypot(hiltX - tipX, hiltY - tipY);
  const dy = (hiltY - tipY) / Math.hypot(hiltX - tipX, hiltY - tipY);
  // Order matters: the guard covers the joint of blade and grip, and the pommel covers the end of
  // the grip. The guard uses (-dy, dx), the direction turned by a right angle, and reaches 5.5
  // pixels to both sides.
  return [
    coat(RAMP.steel, 11, line(tipX, tipY, hiltX, hiltY, 2.1)),
    coat(RAMP.wood, 7, line(hiltX, hiltY, hiltX + dx * 8, hiltY + dy * 8, 1.7)),
    coat(RAMP.gold, 9, line(hiltX - dy * 5.5, hiltY + dx * 5.5, hiltX + dy * 5.5, hiltY - dx * 5.5, 1.7)),
    coat(RAMP.gold, 10, disc(hiltX + dx * 9, hiltY + dy * 9, 2.3)),
  ];
};

export interface Board {
  readonly ground: Ramp;
  readonly tone: number;
  /** Shapes in pixels from the centre. Later ones cover earlier ones. */
  readonly coats: readonly Coat[];
}

/**
 * Serves both as the scale of the shape coordinates and as the picture size, so one unit in a coat
 * is one pixel. Changing it alone would not resize the emblems, whose coordinates are fixed
 * numbers, nor the rim in `painted`.
 */
export const SIGN_PIXELS = 64;

/**
 * The keys become the picture names. Shapes joined within one coat give a single depth and so
 * share one outline, while separate coats are outlined one by one. That is why the three coins of
 * `signBank` are three coats: the last of them draws its dark edge over the other two.
 */
const SIGNS: Readonly<Record<string, Board>> = {
  signTavern: {
    ground: RAMP.grass,
    tone: 4.4,
    coats: [
      coat(RAMP.wood, 8, ring(11, 4, 7, 1.9)),
      coat(RAMP.wood, 9, box(-11, -8, 9, 17)),
      coat(RAMP.steel, 8, any(box(-12, -3, 10, 0), box(-12, 11, 10, 14))),
      coat(RAMP.cream, 13, any(disc(-7, -9, 5), disc(0, -11, 6), disc(6, -9, 4.5))),
    ],
  },
  signAlchemist: {
    ground: RAMP.plum,
    tone: 4.4,
    coats: [
      coat(RAMP.teal, 9, any(disc(0, 6, 12), box(-3.5, -15, 3.5, 0))),
      coat(RAMP.red, 8, both(disc(0, 6, 10), half(0, 4, 0, -1))),
      coat(RAMP.tan, 9, box(-4.5, -19, 4.5, -13)),
      coat(RAMP.cream, 13, any(disc(-4, 1, 2), disc(3, 9, 1.6))),
    ],
  },
  signArmorer: {
    ground: RAMP.red,
    tone: 4,
    coats: [
      coat(
        RAMP.steel,
        10,
        any(
          both(disc(0, -4, 14), half(0, 0, 0, 1)),
          mirrored(both(box(-1, -1, 14, 14), half(14, 2, 1, 0.35))),
        ),
      ),
      coat(RAMP.dark, 2, any(mirrored(box(2.4, -3, 11, 0)), both(box(-1, 2, 1, 12)))),
      coat(RAMP.gold, 8, box(-1.6, -19, 1.6, -5)),
    ],
  },
  signBank: {
    ground: RAMP.blue,
    tone: 4.4,
    coats: [
      coat(RAMP.gold, 8, disc(-8, 8, 8)),
      coat(RAMP.gold, 9, disc(8, 8, 8)),
      coat(RAMP.gold, 10, disc(0, -6, 9)),
      coat(RAMP.gold, 5, any(ring(0, -6, 6, 0.6), box(-0.9, -10, 0.9, -2))),
    ],
  },
  signBookseller: {
    ground: RAMP.wood,
    tone: 4,
    coats: [
      coat(RAMP.red, 6, mirrored(both(box(-1, -13, 20, 13), half(0, -11, -0.15, -1)))),
      coat(RAMP.cream, 12, mirrored(both(box(-1, -11, 17, 10), half(0, -8, -0.2, -1)))),
      coat(RAMP.dark, 6, mirrored(any(box(4, -5, 14, -4), box(4, -1, 14, 0), box(4, 3, 11, 4)))),
      coat(RAMP.wood, 4, box(-0.8, -10, 0.8, 12)),
    ],
  },
  signClothing: {
    ground: RAMP.tan,
    tone: 9,
    coats: [
      coat(RAMP.blue, 6, any(box(-9, -12, 9, 17), mirrored(line(9, -9, 17, 2, 4)))),
      coat(RAMP.tan, 8, disc(0, -14, 4.5)),
      coat(RAMP.gold, 9, any(box(-9, 3, 9, 6), mirrored(line(15, 3, 19, 0.5, 1.2)))),
    ],
  },
  signGems: {
    ground: RAMP.dark,
    tone: 7,
    coats: [
      coat(
        RAMP.teal,
        9,
        both(mirrored(half(17, -4, 1, 0.92)), mirrored(half(17, -4, 1, -0.7)), half(0, -11, 0, -1)),
      ),
      coat(RAMP.teal, 12, both(mirrored(half(8, -4, 1, 0.5)), half(0, -4, 0, -1), half(0, 30, 0, 1))),
      coat(RAMP.cream, 14, both(mirrored(half(12, -8, 1, -0.9)), half(0, -10, 0, -1), half(0, -5, 0, 1))),
    ],
  },
  signGeneral: {
    ground: RAMP.olive,
    tone: 5,
    coats: [
      coat(RAMP.gold, 9, any(box(-1.3, -17, 1.3, 15), box(-17, -13, 17, -10.6), box(-7, 14, 7, 17))),
      coat(RAMP.gold, 6, mirrored(any(line(14, -11, 8, 3, 0.6), line(14, -11, 20, 3, 0.6)))),
      coat(RAMP.gold, 10, mirrored(both(disc(14, 2, 7.5), half(0, 3, 0, -1)))),
    ],
  },
  signLibrary: {
    ground: RAMP.teal,
    tone: 4,
    coats: [
      coat(RAMP.cream, 11, box(-11, -14, 11, 14)),
      coat(RAMP.cream, 8, any(line(-13, -14, 13, -14, 3.4), line(-13, 14, 13, 14, 3.4))),
      coat(RAMP.red, 6, mirrored(any(disc(14, -14, 2.6), disc(14, 14, 2.6)))),
      coat(RAMP.dark, 6, any(box(-8, -7, 8, -6), box(-8, -3, 8, -2), box(-8, 1, 8, 2), box(-8, 5, 3, 6))),
    ],
  },
  signPawn: {
    ground: RAMP.brick,
    tone: 4,
    coats: [
      coat(
        RAMP.steel,
        7,
        any(line(-9, -13, 9, -13, 1.2), line(0, -13, 0, 6, 1), mirrored(line(9, -13, 9, -4, 1))),
      ),
      coat(RAMP.gold, 9, any(disc(-9, -2, 6.3), disc(9, -2, 6.3), disc(0, 11, 6.3))),
    ],
  },
  signWeapons: { ground: RAMP.red, tone: 4, coats: [...sword(-16, -16, 8, 8), ...sword(16, -16, -8, 8)] },
  signMages: {
    ground: RAMP.blue,
    tone: 4,
    coats: [
      coat(RAMP.gold, 10, star(8, 19, 8)),
      coat(RAMP.cream, 13, disc(0, 0, 7)),
      coat(RAMP.blue, 4, any(both(disc(0, 0, 5, 1.7)), disc(0, 0, 2.2))),
      coat(RAMP.cream, 14, disc(-1, -1, 1)),
    ],
  },
  signFighters: {
    ground: RAMP.dark,
    tone: 6,
    coats: [
      coat(RAMP.red, 6, both(disc(0, -8, 22), mirrored(half(15, 0, 1, 0.42)), half(0, -15, 0, -1))),
      coat(RAMP.red, 9, both(disc(0, -8, 22), half(0, 0, 1, 0), half(-13, 0, -1, 0.42), half(0, -13, 0, -1))),
      ...sword(0, 14, 0, -8),
    ],
  },
  signTemple: {
    ground: RAMP.cream,
    tone: 11,
    coats: [
      coat(RAMP.gold, 8, star(12, 20, 11)),
      coat(RAMP.gold, 11, disc(0, 0, 10)),
      coat(RAMP.brick, 6, any(mirrored(disc(3.6, -2, 1.3)), both(ring(0, 1, 5, 0.8), half(0, 2.5, 0, -1)))),
    ],
  },
};

export function painted({ ground, tone, coats }: Board): Recipe {
  return (u, v, grain: Grain) => {
    const x = (u - 0.5) * SIGN_PIXELS;
    const y = (v - 0.5) * SIGN_PIXELS;
    // Distance inwards from a square 31 pixels from the centre, so below 3 means more than 28
    // pixels out. At u = 0.05 and v = 0.5, x is -28.8 and `board` is 2.2, which is rim.
    const board = 31 - Math.max(Math.abs(x), Math.abs(y));
    const worn = noise(u, v, 20, 20, 801) * 0.7;
    if (board < 3) {
      put(grain, RAMP.steel, 5, 3 + bevel(board, 2) * 1.5);
      // Leaving here keeps the coats off the rim, so an emblem that reaches too far is cut off by
      // the iron.
      return;
    }
    put(grain, ground, tone + worn, 0.4 + worn * 0.3);
    for (const { ramp, tone: shade, shape } of coats) {
      const depth = shape(x, y);
      // A depth of -0.5 lies just outside the shape and gets the dark outline, which also replaces
      // earlier coats. At -2 nothing is written and whatever was painted before stays visible.
      if (depth > -0.9 && depth <= 0) put(grain, RAMP.dark, 3, 0.3);
      // The same `worn` value goes into background and coats, at half strength here, so the wear
      // runs through the emblem instead of stopping at its edge.
      if (depth > 0) put(grain, ramp, shade + worn * 0.5, 0.8 + bevel(depth, 4) * 2.2);
    }
  };
}

export const SIGN_PICTURES: Record<string, SurfacePicture> = Object.fromEntries(
  Object.entries(SIGNS).map(([name, sign]) => [
    name,
    { recipe: painted(sign), metres: [1, 1], pixels: [SIGN_PIXELS, SIGN_PIXELS], wraps: false },
  ]),
);
