/** Indoor plants, and things that hang from beams or grow in caves. */

import { cloth, GOLD, STONE } from '../figures/materials';
import { RAMP, type Ramp } from '../palette';
import type { Frame } from '../solids/frame';
import { ball, blend, limb, type Material, type Part, turned } from '../solids/solid';

const leafOf = (tone: number): Material => ({ ramp: RAMP.grass, tone, grain: 'hide' });

export function greenery(at: Frame, size: number, leaves = 11): Part[] {
  return Array.from({ length: leaves }, (_, n) => {
    // Steps of 2.4 radians, about 137.5 degrees, spread the leaves around the stem without lining
    // them up in a few directions.
    const turn = n * 2.4;
    const out = size * (0.35 + (n % 3) * 0.16);
    // Leaves that reach further out end lower. With size 0.6, an inner leaf goes out 0.21 and up
    // 0.49, while the outermost goes out 0.40 and up 0.36.
    const tip = at.point(Math.cos(turn) * out, size * (1.05 - out / size / 1.5), Math.sin(turn) * out);
    return limb(at.origin, tip, size * 0.025, size * 0.03, leafOf(6 + (n % 4) * 0.8), {
      swell: size * 0.07,
      at: 0.7,
      flat: 0.35,
      front: at.y,
    });
  });
}

/**
 * Makes one stem and one head for each ramp, so an empty list gives no flowers. The heights cycle
 * through 0.8, 0.94 and 1.08 of the size, which keeps the heads from forming a flat layer.
 */
export function blooms(at: Frame, size: number, ramps: readonly Ramp[]): Part[] {
  return ramps.flatMap((ramp, n) => {
    const top = at.point(
      Math.sin(n * 2.4) * size * 0.34,
      size * (0.8 + (n % 3) * 0.14),
      Math.cos(n * 2.4) * size * 0.26,
    );
    return [limb(at.origin, top, 0.008, 0.008, leafOf(6)), flowerHead(at, top, size * 0.13, ramp)];
  });
}

function flowerHead(at: Frame, top: readonly [number, number, number], radius: number, ramp: Ramp): Part {
  // The stem's end is a finished point, but move takes an offset, so the origin is subtracted
  // again. This fits a frame that isn't turned, like the one used for the vase.
  const off = [top[0] - at.origin[0], top[1] - at.origin[1], top[2] - at.origin[2]] as const;
  const petals: Material = {
    ramp,
    tone: 9,
    // Measured from the middle of the head, so the gold centre faces along z and grows with the
    // radius.
    paint: (x, y) => (Math.hypot(x, y) < radius * 0.35 ? { ramp: RAMP.gold, tone: 10 } : undefined),
  };
  return ball(at.move(...off), [radius, radius, radius * 0.6], petals);
}

/** Bundles of herbs, hanging upside down. */
export function herbs(at: Frame): Part[] {
  return [-0.3, -0.1, 0.12, 0.32].flatMap((x, n) => {
    // The four ramps belong to the four positions above by index. A fifth position needs a fifth
    // ramp, because the exclamation mark hides the missing value from the type check.
    const ramp = [RAMP.grass, RAMP.olive, RAMP.plum, RAMP.straw][n]!;
    return [
      limb(at.point(x, 0, 0), at.point(x, -0.18, 0), 0.006, 0.006, cloth(RAMP.tan, 9)),
      limb(
        at.point(x, -0.16, 0),
        at.point(x + 0.01, -0.46 - (n & 1) * 0.08, 0),
        0.02,
        0.05,
        { ramp, tone: 7, grain: 'hair' },
        { swell: 0.025, at: 0.7 },
      ),
    ];
  });
}

export function meat(at: Frame): Part[] {
  const ham: Material = {
    ramp: RAMP.red,
    tone: 6,
    grain: 'hide',
    // Thin slanting streaks of fat appear where the sine is close to 1 or -1. The share of y in
    // the sum gives them their slant.
    paint: (x, y) => (Math.abs(Math.sin(x * 34 + y * 12)) > 0.9 ? { ramp: RAMP.cream, tone: 11 } : undefined),
  };
  // The ham is blended from a shank and a ball so that no seam shows. The sausages are 0.05 apart
  // at the top and 0.07 at the bottom, so they fan out.
  return [
    limb(at.point(-0.18, 0, 0), at.point(-0.18, -0.16, 0), 0.008, 0.008, GOLD),
    blend(
      0.04,
      limb(at.point(-0.18, -0.16, 0), at.point(-0.18, -0.34, 0), 0.028, 0.07, ham),
      ball(at.move(-0.18, -0.46, 0), [0.11, 0.15, 0.09], ham),
    ),
    ...[0, 1, 2, 3].flatMap((n) => [
      limb(at.point(0.12 + n * 0.05, 0, 0), at.point(0.1 + n * 0.07, -0.34 + n * 0.03, 0.03), 0.024, 0.026, {
        ramp: RAMP.brick,
        tone: 6,
        shine: 0.3,
      }),
    ]),
  ];
}

export function caveMushrooms(at: Frame): Part[] {
  const cap: Material = {
    ramp: RAMP.teal,
    tone: 9,
    shading: 0.6,
    // The product of two sines gives a grid of pale spots on the cap.
    paint: (x, _y, z) =>
      Math.sin(x * 60) * Math.sin(z * 60) > 0.5 ? { ramp: RAMP.cream, tone: 13 } : undefined,
  };
  // Each row holds x, height and z. Stem and cap are sized from the height: 0.6 gives a stem
  // radius of 0.041 at the foot and a cap radius of 0.21. The cap repeats the stem's lean of x *
  // 1.1, so both factors must stay equal.
  return [
    [-0.22, 0.34, 0],
    [0.02, 0.6, -0.05],
    [0.24, 0.26, 0.05],
    [0.1, 0.18, 0.16],
    [-0.1, 0.16, 0.18],
  ].flatMap(([x, tall, z]) => [
    limb(at.point(x!, 0, z!), at.point(x! * 1.1, tall!, z!), 0.035 * tall! + 0.02, 0.025 * tall! + 0.012, {
      ramp: RAMP.cream,
      tone: 9.5,
    }),
    turned(
      at.move(x! * 1.1, tall! - 0.02, z!),
      [
        [0, tall! * 0.3 + 0.03],
        [tall! * 0.08, tall! * 0.29 + 0.03],
        [tall! * 0.24, tall! * 0.13],
        [tall! * 0.27, 0.01],
      ],
      cap,
    ),
  ]);
}

/**
 * The sign turns the height and leaves the roots where they are, so one table serves floor and
 * ceiling. Taller spikes get thicker roots: 1.25 gives a radius of 0.21, tapering to 0.012.
 */
export function dripstone(at: Frame, up: 1 | -1): Part[] {
  return [
    [0, 1.25, 0],
    [0.26, 0.7, 0.05],
    [-0.24, 0.55, 0.08],
    [0.12, 0.38, 0.2],
  ].map(([x, tall, z]) =>
    limb(
      at.point(x!, 0, z!),
      at.point(x!, up * tall!, z!),
      0.06 + tall! * 0.12,
      0.012,
      { ...STONE, ramp: RAMP.stone, tone: 7 },
      { swell: 0.012 },
    ),
  );
}
