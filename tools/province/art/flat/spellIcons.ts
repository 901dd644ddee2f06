/** Spell icons: the background shows the element, the emblem the effect. */

import type { TextureRecord } from '../../../../src/assets/records';
import { RAMP, type Ramp } from '../palette';
import { bevel } from '../patterns';
import { computeField, lightField } from '../relief';
import { any, both, box, disc, half, line, mirrored, ring, type Shape, star } from './shapes';

const PIXELS = 32;
/** Fire, cold, poison, shock, magic. */
const GROUNDS: readonly (readonly [Ramp, number])[] = [
  [RAMP.red, 5],
  [RAMP.blue, 6.4],
  [RAMP.grass, 5],
  [RAMP.gold, 5],
  [RAMP.plum, 5],
];

/**
 * A disc with a point on top: the mirrored half-plane narrows from 5.4 pixels at y 0 to nothing
 * near y -9.8, and the other two cut it off below and above.
 */
const drop = any(
  disc(0, 3, 6),
  both(mirrored(half(5.4, 0, 1, -0.55)), half(0, 4, 0, 1), half(0, -11, 0, -1)),
);
/**
 * The head is 8 pixels wide to each side at y -3 and closes at y -9. Only its y is multiplied by
 * `up`; the shaft is the same box for both values.
 */
const arrow = (up: 1 | -1): Shape =>
  any(box(-2, -6, 2, 8), (x, y) => both(mirrored(half(8, -3, 0.75, -1)), half(0, -3, 0, 1))(x, y * up));
const up = arrow(1);
/**
 * Turning y over for the finished arrow flips head and shaft together, so the long end of the
 * shaft stays opposite the tip.
 */
const down: Shape = (x, y) => up(x, -y);
const cross = any(box(-2.6, -8, 2.6, 8), box(-8, -2.6, 8, 2.6));
/**
 * Two discs of radius 12, shifted 7 up and down, overlap in a lens 5 pixels high to each side of
 * the middle and about 9.7 wide to each side.
 */
const eyeShape = any(both(disc(0, 7, 12), disc(0, -7, 12)));
/**
 * Two round lobes above, and below them a wedge whose sides meet near y 7.4.
 */
const heart = any(mirrored(disc(4, -3, 4.6)), both(mirrored(half(8, -1, 1, 0.95)), half(0, -2, 0, -1)));
/**
 * A band 1.4 thick to each side of a sine curve. Past 9 pixels from the middle the distance loses
 * 3 per pixel, which ends the band before 9.5.
 */
const wave =
  (y0: number): Shape =>
  (x, y) =>
    1.4 - Math.abs(y - y0 - Math.sin(x * 0.75) * 1.8) - Math.max(0, Math.abs(x) - 9) * 3;
const skullShape = any(disc(0, -2, 7.4), box(-4, 2, 4, 8));
const keyhole = any(disc(0, -3, 3), box(-1.4, -2, 1.4, 5));
const lock = any(box(-7, -2, 7, 8), ring(0, -3, 5, 1.4));
const wings = mirrored(any(line(2, 2, 10, -6, 2), line(2, 4, 9, 0, 1.8), line(2, 6, 7, 4, 1.5)));
/**
 * Each finger ends at 1.25 times the x of its root, so the four spread outwards; the last line is
 * the thumb.
 */
const hand = any(
  disc(0, 3, 5.4),
  ...[-4, -1.4, 1.4, 4].map((x) => line(x, 0, x * 1.25, -8, 1.2)),
  line(4, 4, 8, 0, 1.3),
);
/**
 * Negating the hole's distance turns its outside into the inside, so a point counts only within
 * the shape and beyond the hole.
 */
const minus =
  (shape: Shape, hole: Shape): Shape =>
  (x, y) =>
    Math.min(shape(x, y), -hole(x, y));

/** In the order of the table of effects. */
const EMBLEMS: readonly Shape[] = [
  cross,
  any(cross, ring(0, 0, 10.5, 0.9)),
  minus(drop, box(-3.5, 2, 3.5, 4)),
  up,
  minus(both(disc(0, -5, 14), mirrored(half(8, 0, 1, 0.3)), half(0, -8, 0, -1)), disc(0, 0, 2.6)),
  any(ring(-5, 0, 3.6, 1.2), ring(5, 0, 3.6, 1.2), line(-1, -7, 1, 7, 0.8)),
  star(5, 11, 4.6),
  any(star(5, 8, 3), ring(0, 0, 10.5, 0.9)),
  down,
  any(
    line(-9, 3, 4, 3, 1.5),
    both(half(9, 3, 1, 0.9), half(9, 3, 1, -0.9), half(3, 0, -1, 0)),
    line(9, -4, -4, -4, 1.5),
  ),
  any(drop, mirrored(line(9, -8, 5, -2, 1.1))),
  any(line(-8, -8, 8, 8, 2), line(8, -8, -8, 8, 2)),
  any(box(-9, -1.2, 9, 1.2), box(-9, -6, 9, -3.8), box(-9, 3.8, 9, 6), mirrored(line(6, -8, 6, 8, 0.9))),
  any(star(8, 11, 5), disc(0, 0, 5)),
  minus(eyeShape, line(-9, 7, 9, -7, 1.8)),
  minus(eyeShape, any(...[-6, -2, 2, 6].map((x) => box(x - 0.8, -9, x + 0.8, 9)))),
  minus(disc(0, 0, 9), disc(4, -3, 7.6)),
  heart,
  any(line(0, 8, 0, -4, 1), mirrored(line(0, 2, 7, -5, 2)), disc(0, -6, 2.6)),
  both(disc(0, -5, 14), mirrored(half(8, 0, 1, 0.35)), half(0, -8, 0, -1)),
  any(wave(5), disc(-4, -2, 2.4), disc(2, -6, 3), disc(6, 0, 1.6)),
  any(
    wave(5),
    wave(8.5),
    box(-1.4, -8, 1.4, 1),
    line(-1, -1, -5, 2, 1.2),
    line(1, -1, 5, 2, 1.2),
    disc(0, -8, 2.6),
  ),
  any(line(-7, 8, 7, -8, 1), both(disc(1, -1, 8), half(-1, 1, 1, 1))),
  any(up, wave(10)),
  any(...[-6, 0, 6].map((y) => line(-6, y, 6, y, 1.1)), mirrored(line(6, -10, 6, 10, 1.1))),
  any(wings, disc(0, 1, 3)),
  any(minus(disc(0, 0, 7), disc(0, 0, 4.6)), line(-9, 9, 9, -9, 1.4)),
  minus(disc(0, 0, 8.6), keyhole),
  minus(lock, any(disc(0, 2, 1.6), box(-0.8, 2, 0.8, 6))),
  minus(skullShape, any(mirrored(disc(3, -2, 2.1)), box(-0.7, 2, 0.7, 4))),
  any(ring(0, 0, 9.6, 1), ring(0, 0, 5.6, 1), disc(0, 0, 2.2)),
  any(line(-9, -8, 2, 0, 1.4), line(2, 0, -9, 8, 1.4), box(4, -9, 6.4, 9)),
  any(ring(0, 0, 9.4, 1.6), star(4, 7, 2)),
  any(
    both(ring(0, 0, 7.4, 1.6), half(5, 0, 1, -0.5)),
    both(half(9, -6, 0.5, -1), half(2, -3, -1, 0.2), half(6, -1, 0.3, 1)),
  ),
  any(star(4, 10.5, 2.2), line(-6, -6, 6, 6, 0.7), line(6, -6, -6, 6, 0.7)),
  minus(
    any(
      disc(0, -2, 9),
      both(half(-2, 5, 1, 0.3), half(-8, 5, -1, 0.5), half(0, 11, 0, 1), half(0, 4, 0, -1)),
    ),
    any(...[-4, 0, 4].map((x) => disc(x, -2, 1.2))),
  ),
  hand,
];

/**
 * Four elements with ten icons take 40 records; the fifth then goes through the complete list of
 * emblems.
 */
export const SPELL_ICONS = 40 + EMBLEMS.length;

/** The first four elements have ten icons each, one per effect. Magic has all others. */
export function paintSpellIcon(record: number): TextureRecord {
  // Record 23 is element 2 with emblem 3, the arrow up. Record 57 would be element 5, but the cap
  // of 4 keeps it in the last group, and 57 - 40 gives emblem 17, the heart.
  const element = Math.min(4, Math.floor(record / 10));
  const emblem = EMBLEMS[record - element * 10]!;
  const [ground, tone] = GROUNDS[element]!;
  const field = computeField(PIXELS, PIXELS, false, (u, v, grain) => {
    const x = (u - 0.5) * PIXELS;
    const y = (v - 0.5) * PIXELS;
    // Below 1.6 from about 13.9 pixels off the centre, in the larger of the two directions, which
    // makes the border square.
    const rim = 15.5 - Math.max(Math.abs(x), Math.abs(y));
    const inside = emblem(x, y);
    // The border is tested first, so an emblem that reaches that far is cut off by it.
    grain.ramp = rim < 1.6 ? RAMP.dark : inside > 0 ? RAMP.cream : ground;
    // The ground dims by 0.13 per pixel from the centre and loses another 2.6 within 1.3 pixels
    // around the emblem, which sets the light emblem off from it.
    grain.shade =
      rim < 1.6 ? 6 : inside > 0 ? 12.5 : tone - Math.hypot(x, y) * 0.13 + 1.4 - (inside > -1.3 ? 2.6 : 0);
    // Negative distances are cut to 0, so the ground gets one even height and only the emblem
    // rises from its edge inwards.
    grain.height = rim < 1.6 ? 1.4 : bevel(Math.max(0, inside), 2) * 1.2;
  });
  return {
    frames: [lightField(field, { relief: 0.8, hollows: 0.4 })],
    framesPerSecond: 0,
    worldWidth: 1,
    worldHeight: 1,
    glows: false,
  };
}
