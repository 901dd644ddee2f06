/** Emblems on inn signs, large and simple enough to be recognised across a square. */

import type { TextureRecord } from '../../../../src/assets/records';
import { any, both, box, disc, half, line, mirrored, ring, type Shape, star } from '../flat/shapes';
import { RAMP } from '../palette';
import { computeField, lightField } from '../relief';
import { type Board, type Coat, coat, painted, SIGN_PIXELS } from './signs';

/**
 * Shapes are functions that are positive inside and negative outside. A point inside the hole
 * makes `-hole` negative, so the smaller value puts it outside the result, however deep it lies in
 * the shape. The crescent on the Moon board is made this way from two discs.
 */
const without =
  (shape: Shape, hole: Shape): Shape =>
  (x, y) =>
    Math.min(shape(x, y), -hole(x, y));
/**
 * Width and height are measured from the centre, like radii. The disc takes the width as its
 * radius and the ratio of the two as its stretch, so equal values give a plain circle.
 */
const oval = (cx: number, cy: number, width: number, height: number): Shape =>
  disc(cx, cy, width, width / height);
/**
 * One disc is mirrored at the vertical middle line, so x is the distance of each eye from that
 * line, and one coat paints both.
 */
const eyes = (x: number, y: number, size = 1.9): Coat => coat(RAMP.dark, 1, mirrored(disc(x, y, size)));
/**
 * Sits on the middle line, so it needs no mirroring and takes just a height.
 */
const nose = (y: number, size = 2.6): Coat => coat(RAMP.dark, 1, disc(0, y, size));

/**
 * The origin is the middle of the board and y grows downwards, so negative y is the upper half.
 * Coats lie on each other in the order of the list: the Sun's rays come first, then its disc, then
 * eyes and mouth. Moving a coat can hide another one. The table is built when the module loads. It
 * can call `at`, `ear` or `spike` from further down because function declarations are hoisted, but
 * `without`, `oval`, `eyes` and `nose` are constants and have to stay above it.
 */
const BOARDS: Readonly<Record<string, Board>> = {
  Lantern: {
    ground: RAMP.blue,
    tone: 3,
    coats: [
      coat(RAMP.steel, 9, any(ring(0, -17, 5, 1.4), box(-9, -13, 9, -9), box(-10, 14, 10, 18))),
      coat(RAMP.gold, 13, box(-8, -9, 8, 14)),
      coat(RAMP.red, 9, any(oval(0, 5, 4, 7), line(0, -4, 0, 4, 1.5))),
      coat(RAMP.steel, 8, mirrored(box(6.5, -9, 8.5, 14))),
    ],
  },
  Stag: {
    ground: RAMP.grass,
    tone: 4,
    coats: [
      coat(
        RAMP.cream,
        12,
        mirrored(
          any(
            line(4, -5, 14, -12, 1.6),
            line(14, -12, 17, -23, 1.5),
            line(9, -8.5, 9, -20, 1.4),
            line(14, -12, 22, -13, 1.3),
          ),
        ),
      ),
      coat(RAMP.wood, 9, any(oval(0, 6, 7.5, 14), mirrored(oval(10, -2, 5, 2.6)))),
      coat(RAMP.tan, 11, oval(0, 15, 4.5, 5)),
      eyes(4, 2),
      nose(15),
    ],
  },
  Kettle: {
    ground: RAMP.brick,
    tone: 4,
    coats: [
      coat(RAMP.steel, 10, ring(0, -8, 11, 1.5)),
      coat(RAMP.dark, 5, any(oval(0, 7, 15, 11), line(13, 3, 21, -6, 2.4))),
      coat(RAMP.steel, 9, any(box(-9, -6, 9, -3), disc(0, -7, 2.2))),
      coat(RAMP.cream, 12, both(ring(0, 7, 11, 1), half(0, 0, 1, 0), half(0, 5, 0, 1))),
    ],
  },
  Herring: {
    ground: RAMP.teal,
    tone: 3.4,
    coats: [
      coat(
        RAMP.steel,
        11,
        any(oval(-3, 0, 18, 8), both(box(11, -10, 22, 10), mirrorDown(half(16, 0, -1, 0.9)))),
      ),
      coat(RAMP.steel, 14, both(oval(-3, 0, 18, 8), half(0, 2, 0, -1))),
      coat(RAMP.steel, 7, any(both(ring(-21, 0, 10, 0.8), oval(-3, 0, 17, 7)), line(-2, -8, 5, -12, 1.4))),
      coat(RAMP.dark, 1, disc(-15, -2, 1.8)),
    ],
  },
  Badger: {
    ground: RAMP.olive,
    tone: 5,
    coats: [
      coat(RAMP.dark, 5, mirrored(disc(11, -9, 5))),
      coat(RAMP.cream, 13, any(oval(0, 0, 15, 14), oval(0, 10, 7, 11))),
      coat(RAMP.dark, 3, mirrored(line(4, 12, 9, -11, 3))),
      coat(RAMP.cream, 14, mirrored(disc(6.5, 0, 1.5))),
      nose(19, 3.4),
    ],
  },
  Crow: {
    ground: RAMP.straw,
    tone: 10,
    coats: [
      coat(RAMP.wood, 5, line(-22, 17, 22, 14, 1.8)),
      coat(
        RAMP.dark,
        2,
        any(
          disc(-8, -10, 7),
          both(oval(1, 2, 9, 15), half(0, 0, 0, 0.001)),
          oval(1, 2, 9, 13),
          line(5, 8, 17, 20, 4),
          line(-13, -10, -21, -7, 2.3),
        ),
      ),
      coat(RAMP.dark, 7, line(4, -4, 9, 9, 2.2)),
      coat(RAMP.gold, 12, disc(-9, -12, 1.7)),
    ],
  },
  Mermaid: {
    ground: RAMP.blue,
    tone: 5,
    coats: [
      coat(
        RAMP.teal,
        10,
        any(line(0, 2, 6, 13, 5), line(6, 13, -4, 19, 3.4), mirrorAt(-8, line(0, 19, 7, 13, 2.6))),
      ),
      coat(RAMP.skin, 11, any(line(0, -6, 0, 3, 5), line(-4, -5, -13, -13, 1.8), line(4, -5, 13, -1, 1.8))),
      coat(RAMP.brick, 8, any(disc(0, -14, 7), line(5, -13, 8, 0, 3))),
      coat(RAMP.skin, 12, oval(-1, -13, 4.4, 5)),
      coat(RAMP.steel, 13, any(ring(-16, -16, 3, 1), line(-13, -13, -11, -10, 1))),
    ],
  },
  Boot: {
    ground: RAMP.plum,
    tone: 4,
    coats: [
      coat(RAMP.wood, 9, any(box(-10, -19, 3, 14), both(oval(4, 11, 16, 8), half(0, 15, 0, 1)))),
      coat(RAMP.dark, 3, box(-11, 14, 20, 18)),
      coat(RAMP.tan, 11, box(-12, -20, 5, -14)),
      coat(RAMP.gold, 11, any(line(-8, -6, 1, -3, 1), line(-8, 0, 1, 3, 1))),
    ],
  },
  Anchor: {
    ground: RAMP.cream,
    tone: 11,
    coats: [
      coat(
        RAMP.blue,
        5,
        any(
          box(-1.8, -13, 1.8, 18),
          ring(0, -17, 4, 1.6),
          box(-10, -10, 10, -7),
          both(ring(0, 2, 16, 2), half(0, 6, 0, -1)),
          mirrored(line(15, 8, 19, 3, 2)),
          mirrored(line(15, 8, 10, 5, 2)),
        ),
      ),
    ],
  },
  Wheel: {
    ground: RAMP.grass,
    tone: 5,
    coats: [
      coat(RAMP.gold, 9, any(...[0, 1, 2, 3].map((spoke) => spokeOf((spoke * Math.PI) / 4)))),
      coat(RAMP.wood, 10, ring(0, 0, 17, 2.6)),
      coat(RAMP.steel, 9, disc(0, 0, 4)),
    ],
  },
  Moon: {
    ground: RAMP.dark,
    tone: 5,
    coats: [
      coat(RAMP.cream, 14, without(disc(-2, 0, 18), disc(7, -3, 15))),
      coat(RAMP.gold, 12, at(12, -6, star(5, 6, 2.4))),
    ],
  },
  Bell: {
    ground: RAMP.red,
    tone: 5,
    coats: [
      coat(RAMP.gold, 6, disc(0, 16, 4)),
      coat(
        RAMP.gold,
        11,
        any(
          both(disc(0, -5, 11), half(0, 0, 0, 1)),
          both(box(-16, -5, 16, 13), mirrored(half(11, -5, 1, -0.28))),
          box(-17, 10, 17, 14),
          disc(0, -17, 3),
        ),
      ),
      coat(RAMP.gold, 14, line(-6, -9, -9, 8, 1.3)),
    ],
  },
  Rose: {
    ground: RAMP.cream,
    tone: 9,
    coats: [
      coat(RAMP.grass, 6, any(line(0, 0, 0, 22, 1.6), mirrored(oval(8, 15, 7, 3)))),
      coat(RAMP.red, 7, at(0, -5, star(5, 17, 12))),
      coat(RAMP.red, 10, any(ring(0, -5, 8, 1.6), disc(0, -5, 3.4))),
      coat(RAMP.gold, 12, disc(0, -5, 1.8)),
    ],
  },
  Key: {
    ground: RAMP.teal,
    tone: 5,
    coats: [
      coat(
        RAMP.gold,
        11,
        any(ring(0, -13, 7.5, 2.6), box(-1.9, -6, 1.9, 20), box(0, 10, 9, 13), box(0, 16, 8, 20)),
      ),
    ],
  },
  Crown: {
    ground: RAMP.plum,
    tone: 5,
    coats: [
      coat(RAMP.gold, 11, any(box(-16, 5, 16, 14), ...[-15, 0, 15].map((tip) => spike(tip, -14, 7)))),
      coat(RAMP.gold, 14, any(...[-15, 0, 15].map((tip) => disc(tip, -14, 2.8)))),
      coat(RAMP.red, 9, any(disc(0, 9.5, 2.4), mirrored(disc(9, 9.5, 2)))),
    ],
  },
  Sun: {
    ground: RAMP.blue,
    tone: 7,
    coats: [
      coat(RAMP.gold, 10, star(12, 23, 14)),
      coat(RAMP.gold, 14, disc(0, 0, 12)),
      eyes(4.5, -2),
      coat(RAMP.brick, 7, both(ring(0, 0, 7, 1), half(0, 3, 0, -1))),
    ],
  },
  Fox: {
    ground: RAMP.olive,
    tone: 8,
    coats: [
      coat(RAMP.brick, 7, mirrored(ear(11, -21, 7))),
      coat(RAMP.brick, 10, muzzle(17, -8, 19)),
      coat(RAMP.cream, 14, both(muzzle(17, -8, 19), mirrored(half(5, -3, -1, -0.5)))),
      eyes(5.5, -1),
      nose(17),
    ],
  },
  Owl: {
    ground: RAMP.plum,
    tone: 7,
    coats: [
      coat(RAMP.wood, 8, any(oval(0, 3, 15, 19), mirrored(line(7, -10, 13, -20, 3)))),
      coat(RAMP.tan, 11, oval(0, 11, 9, 10)),
      coat(RAMP.cream, 14, mirrored(disc(6.6, -6, 6.2))),
      eyes(6, -6, 3),
      coat(RAMP.gold, 10, both(mirrored(half(3, -2, 1, 0.5)), half(0, -3, 0, -1))),
    ],
  },
  Goose: {
    ground: RAMP.grass,
    tone: 7,
    coats: [
      coat(
        RAMP.cream,
        14,
        any(oval(4, 8, 16, 9), line(-8, 6, -9, -13, 3.2), disc(-10, -15, 4.4), line(17, 5, 23, -1, 3)),
      ),
      coat(RAMP.gold, 11, any(line(-13, -15, -20, -13, 2), line(0, 16, 0, 22, 1.3), line(7, 16, 7, 22, 1.3))),
      coat(RAMP.steel, 10, both(ring(4, 2, 10, 1), half(0, 6, 0, -1))),
      coat(RAMP.dark, 1, disc(-11, -16, 1.4)),
    ],
  },
  Oak: {
    ground: RAMP.straw,
    tone: 12,
    coats: [
      coat(RAMP.wood, 6, any(box(-3, 0, 3, 21), line(0, 8, 9, -2, 1.8), line(0, 6, -9, -2, 1.8))),
      coat(
        RAMP.grass,
        7,
        any(disc(0, -12, 9), mirrored(disc(10, -6, 8)), mirrored(disc(6, -14, 7)), mirrored(disc(5, -2, 5))),
      ),
      coat(RAMP.gold, 10, any(disc(-8, -6, 1.8), disc(5, -13, 1.8), disc(11, -3, 1.8))),
    ],
  },
  Hare: {
    ground: RAMP.brick,
    tone: 7,
    coats: [
      coat(RAMP.tan, 10, any(oval(0, 7, 11, 12), mirrored(line(5, -4, 8, -20, 3.6)))),
      coat(RAMP.skin, 13, mirrored(line(5.6, -6, 8, -18, 1.4))),
      coat(RAMP.cream, 14, any(oval(0, 14, 6, 4.6))),
      eyes(5.4, 4, 2.2),
      nose(10, 1.8),
    ],
  },
  Ram: {
    ground: RAMP.red,
    tone: 3.6,
    coats: [
      coat(RAMP.cream, 12, any(oval(0, 4, 9, 16), disc(0, -9, 9))),
      coat(RAMP.gold, 9, mirrored(any(ring(14, -2, 7, 2.8), line(4, -12, 12, -9, 2.8)))),
      eyes(4.6, 2),
      nose(15, 2.2),
    ],
  },
  Cat: {
    ground: RAMP.gold,
    tone: 8,
    coats: [
      coat(RAMP.dark, 3, any(disc(0, 3, 15), mirrored(ear(10, -21, 7)))),
      coat(RAMP.gold, 14, mirrored(oval(6.5, 0, 3.6, 3.6))),
      coat(RAMP.dark, 0, mirrored(oval(6.5, 0, 1.1, 3.4))),
      coat(RAMP.skin, 10, disc(0, 7, 1.9)),
      coat(RAMP.cream, 12, mirrored(any(line(5, 8, 19, 5, 0.6), line(5, 10, 18, 12, 0.6)))),
    ],
  },
  Boar: {
    ground: RAMP.teal,
    tone: 6.4,
    coats: [
      coat(RAMP.wood, 5, any(disc(0, 0, 15), mirrored(line(9, -10, 15, -19, 3.6)))),
      coat(RAMP.skin, 9, oval(0, 10, 8.5, 7)),
      coat(RAMP.cream, 14, mirrored(line(8.5, 13, 13, 3, 1.8))),
      coat(RAMP.dark, 1, mirrored(oval(3.4, 10, 1.5, 2.4))),
      eyes(6.5, -3),
    ],
  },
};

/**
 * Moves a shape that is drawn around the origin. The offset is subtracted from the point, not
 * added to the shape: with `at(12, -6, …)`, the point (12, -6) asks the star for its own (0, 0).
 */
function at(cx: number, cy: number, shape: Shape): Shape {
  return (x, y) => shape(x - cx, y - cy);
}

/**
 * Copies the lower half of a shape to the upper half. A point at y = -6 gets the value at y = 6,
 * so whatever the shape has above the middle is never seen. The Herring's tail fin needs just one
 * slanted edge because of this.
 */
function mirrorDown(shape: Shape): Shape {
  return (x, y) => shape(x, Math.abs(y));
}

/**
 * Mirrors at any vertical line. The shape gets the distance from that line, so it has to be drawn
 * at positive x as if the line were at 0. In the Mermaid's fin, the line that ends at x = 7
 * appears at -8 + 7 = -1 and at -8 - 7 = -15.
 */
function mirrorAt(middle: number, shape: Shape): Shape {
  return (x, y) => shape(Math.abs(x - middle), y);
}

/**
 * Runs through the hub from rim to rim, so the four angles in steps of 45 degrees give eight
 * spokes.
 */
function spokeOf(angle: number): Shape {
  // The length of 17 equals the radius of the Wheel's rim, whose coat comes later and covers the
  // ends. Change both together.
  const [x, y] = [Math.cos(angle) * 17, Math.sin(angle) * 17];
  return line(-x, -y, x, y, 1.5);
}

/** An ear that points upwards, on a head whose top is at y = -4. */
function ear(tip: number, top: number, half: number): Shape {
  // The width grows evenly from 0 at `top` to `half` on each side at y = -4. For `ear(11, -21,
  // 7)`, y = -12.5 is halfway, so the ear reaches 3.5 to each side of x = 11. It goes on to y = -2
  // so that it overlaps the head and leaves no gap. `top` must be above -4, as the division fails
  // at -4 itself. The parameter `half` is a width and hides the imported shape of that name.
  return (x, y) => (y > -2 ? -1 : ((y - top) / (-4 - top)) * half - Math.abs(x - tip));
}

/** A face that narrows towards the nose. */
function muzzle(half: number, top: number, bottom: number): Shape {
  // The 2 keeps the nose blunt. For `muzzle(17, -8, 19)`, each side is 19 wide at the top, 10.5 at
  // y = 5.5 and 2 at y = 19. Below `bottom` it still narrows, and closes at about y = 22, so the
  // face is slightly longer than the argument says. The first term cuts it off straight at `top`.
  return (x, y) => Math.min(y - top, ((bottom - y) / (bottom - top)) * half + 2 - Math.abs(x));
}

/** A point on the rim of a crown. */
function spike(tip: number, top: number, half: number): Shape {
  // Like an ear, but with its base at y = 8. The Crown's band starts at y = 5, so the spikes reach
  // 3 into it and join without a gap. For a tip at -14 and a half width of 7, y = -3 is halfway
  // down and gives 3.5 to each side.
  return (x, y) => (y < top || y > 8 ? -1 : ((y - top) / (8 - top)) * half - Math.abs(x - tip));
}

/**
 * Looks up the board, turns its coats into a recipe, computes the field from that and lights it.
 * The result is a single still frame.
 */
export function paintInnBoard(name: string): TextureRecord {
  const board = BOARDS[name];
  // The name is a plain string and has to match a key of the table exactly, including the capital.
  // A new inn name needs a board first, or painting stops here.
  if (!board) throw new Error(`[surfaces] nobody paints the board of an inn called ${name}`);
  // The field does not wrap, since a board has real edges and does not repeat. Pixels and world
  // size are both square; if just one of them changed its proportions, the emblem would be
  // stretched. The empty settings leave the lighting at its defaults.
  return {
    frames: [lightField(computeField(SIGN_PIXELS, SIGN_PIXELS, false, painted(board)), {})],
    framesPerSecond: 0,
    worldWidth: 1,
    worldHeight: 1,
    glows: false,
  };
}
