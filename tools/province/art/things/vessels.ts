/** Barrels, bottles, pots and other containers. Each stands at its frame's origin. */

import { BRONZE, DARK_STEEL, GOLD, LINEN, PALE_LEATHER, STEEL, WOOD } from '../figures/materials';
import { RAMP, type Ramp } from '../palette';
import type { Frame } from '../solids/frame';
import { noise3 } from '../solids/grains';
import { ball, blend, box, limb, type Material, type Part, ring, turned } from '../solids/solid';

/**
 * Divides the circle into 16 staves with a darker line at each joint. The added 16 keeps the value
 * positive. At angle 0 the fraction is 0, which is a joint; at pi / 16 it is 0.5, the middle of a
 * stave.
 */
const staves = (tone: number): Material => ({
  ...WOOD,
  tone,
  paint: (x, _y, z) =>
    Math.abs((((Math.atan2(z, x) / Math.PI) * 8 + 16) % 1) - 0.5) > 0.42
      ? { ramp: RAMP.wood, tone: tone - 3 }
      : undefined,
});

/**
 * The radius follows the height, about 0.3 for the default 0.9. The outer hoops use the factor
 * 0.92 and the inner ones 1.01 because the barrel narrows towards its ends; both lie just outside
 * the wood.
 */
export function barrel(at: Frame, tall = 0.9): Part[] {
  const r = tall * 0.33;
  return [
    turned(
      at,
      [
        [0, r * 0.84],
        [tall * 0.25, r * 0.97],
        [tall * 0.5, r],
        [tall * 0.75, r * 0.97],
        [tall, r * 0.84],
      ],
      staves(7),
    ),
    ...[0.1, 0.3, 0.7, 0.9].map((share) =>
      turned(
        at,
        [
          [tall * (share - 0.025), r * (share === 0.1 || share === 0.9 ? 0.92 : 1.01)],
          [tall * (share + 0.025), r * (share === 0.1 || share === 0.9 ? 0.92 : 1.01)],
        ],
        DARK_STEEL,
      ),
    ),
  ];
}

export function crate(at: Frame, size = 0.7): Part[] {
  const half = size / 2;
  const middle = at.move(0, half, 0);
  const edges: Part[] = [];
  // The two signs serve three times, once for each axis along which a beam can run. Four sign
  // pairs times three beams give the twelve edges.
  for (const x of [-1, 1]) {
    for (const z of [-1, 1]) {
      edges.push(box(middle.move(x * half * 0.94, 0, z * half * 0.94), [0.035, half, 0.035], WOOD, 0.006));
      edges.push(box(middle.move(0, x * half * 0.94, z * half * 0.94), [half, 0.035, 0.035], WOOD, 0.006));
      edges.push(box(middle.move(x * half * 0.94, z * half * 0.94, 0), [0.035, 0.035, half], WOOD, 0.006));
    }
  }
  const boards: Material = {
    ...WOOD,
    tone: 5.6,
    // Boards are a fixed 1/7 high, so a larger crate shows more boards, not wider ones. The added
    // 5 keeps the remainder positive below the centre.
    paint: (_x, y) =>
      Math.abs((((y + 5) * 7) % 1) - 0.5) > 0.44 ? { ramp: RAMP.wood, tone: 2.6 } : undefined,
  };
  // The boarded block is only 0.9 of the half size, so the beams stand out around it.
  return [box(middle, [half * 0.9, half * 0.9, half * 0.9], boards, 0.004), ...edges];
}

/**
 * The parts are blended over a distance that grows with the height, which makes body, sagging side
 * and neck one smooth shape. The neck widens upwards past the tie at 0.78 of the height, like
 * gathered cloth.
 */
export function sack(
  at: Frame,
  tall = 0.55,
  material: Material = { ...LINEN, ramp: RAMP.tan, tone: 8.6 },
): Part[] {
  const r = tall * 0.42;
  return [
    blend(
      tall * 0.1,
      ball(at.move(0, tall * 0.34, 0), [r, tall * 0.36, r * 0.86], material),
      ball(at.move(r * 0.3, tall * 0.16, r * 0.2), [r * 0.8, tall * 0.17, r * 0.7], material),
      limb(at.point(0, tall * 0.6, 0), at.point(0, tall * 0.97, 0.01), r * 0.24, r * 0.4, material),
    ),
    ring(at.move(0, tall * 0.78, 0), r * 0.27, tall * 0.025, { ramp: RAMP.wood, tone: 5 }),
  ];
}

export function basket(at: Frame, size = 0.4, filling?: Material): Part[] {
  const weave: Material = {
    ramp: RAMP.straw,
    tone: 7.5,
    // A chequered pattern: the cell is dark when column plus row is odd. Seven columns per radian
    // give 44 around, an even number, so the pattern also alternates across the seam. Rows are
    // scaled by size, which leaves seven on the wall of any basket.
    paint: (x, y, z) =>
      (Math.floor(Math.atan2(z, x) * 7) + Math.floor((y / size) * 14)) & 1
        ? { ramp: RAMP.straw, tone: 5.4 }
        : undefined,
  };
  // The handle is a full upright ring centred at the rim, and its lower half is hidden inside the
  // basket. Without a filling the basket stays empty.
  return [
    turned(
      at,
      [
        [0, size * 0.38],
        [size * 0.5, size * 0.52],
      ],
      weave,
    ),
    ring(at.move(0, size * 0.5, 0), size * 0.51, size * 0.04, { ramp: RAMP.straw, tone: 8 }),
    ring(at.move(0, size * 0.5, 0).pitch(Math.PI / 2), size * 0.46, size * 0.03, {
      ramp: RAMP.straw,
      tone: 7,
    }),
    ...(filling
      ? [0, 1, 2, 3, 4].map((n) =>
          ball(
            at.move(Math.cos(n * 2.5) * size * 0.24, size * 0.5, Math.sin(n * 2.5) * size * 0.24),
            size * 0.17,
            filling,
          ),
        )
      : []),
  ];
}

/**
 * The hoops follow the slope of the wall and lie about 0.005 outside it. At height 0.05 the wall
 * is near 0.117 and the hoop 0.122.
 */
export function bucket(at: Frame): Part[] {
  return [
    turned(
      at,
      [
        [0, 0.11],
        [0.26, 0.145],
      ],
      staves(7.5),
    ),
    turned(
      at,
      [
        [0.05, 0.122],
        [0.08, 0.127],
      ],
      DARK_STEEL,
    ),
    turned(
      at,
      [
        [0.2, 0.141],
        [0.23, 0.146],
      ],
      DARK_STEEL,
    ),
    ring(at.move(0, 0.25, 0).pitch(Math.PI / 2), 0.14, 0.007, DARK_STEEL),
  ];
}

export function jug(at: Frame, tall = 0.3, ramp: Ramp = RAMP.brick): Part[] {
  const clay: Material = { ramp, tone: 7, grain: 'hide', shine: 0.2 };
  // The handle is a whole ring set partly into the wall, so only its outer part shows.
  return [
    turned(
      at,
      [
        [0, tall * 0.22],
        [tall * 0.3, tall * 0.36],
        [tall * 0.55, tall * 0.3],
        [tall * 0.75, tall * 0.14],
        [tall * 0.95, tall * 0.18],
        [tall, tall * 0.2],
      ],
      clay,
    ),
    ring(at.move(tall * 0.28, tall * 0.68, 0).pitch(Math.PI / 2), tall * 0.17, tall * 0.035, clay),
  ];
}

/** Coloured glass with a cork and a highlight. */
export function bottle(at: Frame, tall: number, ramp: Ramp, round = 0.3): Part[] {
  const glass: Material = { ramp, tone: 7.5, shine: 0.9, grain: 'smooth' };
  // Here round is the widest radius as a share of the height. The cork starts at 0.9 inside the
  // neck and emerges above the lip at 0.93.
  return [
    turned(
      at,
      [
        [0, tall * round * 0.8],
        [tall * 0.12, tall * round],
        [tall * 0.42, tall * round * 0.92],
        [tall * 0.62, tall * 0.09],
        [tall * 0.9, tall * 0.085],
        [tall * 0.93, tall * 0.115],
      ],
      glass,
    ),
    turned(
      at,
      [
        [tall * 0.9, tall * 0.07],
        [tall, tall * 0.08],
      ],
      { ramp: RAMP.tan, tone: 8 },
    ),
  ];
}

/**
 * The drink is a thin disc level with the rim. Its radius of 0.3 stays within the rim's 0.34, so
 * it does not poke through the metal.
 */
export function goblet(at: Frame, tall = 0.18, metal: Material = GOLD): Part[] {
  return [
    turned(
      at,
      [
        [0, tall * 0.28],
        [tall * 0.06, tall * 0.24],
        [tall * 0.14, tall * 0.06],
        [tall * 0.48, tall * 0.07],
        [tall * 0.62, tall * 0.3],
        [tall, tall * 0.34],
      ],
      metal,
    ),
    ball(at.move(0, tall * 0.3, 0), tall * 0.1, metal),
    ball(at.move(0, tall, 0), [tall * 0.3, tall * 0.015, tall * 0.3], { ramp: RAMP.red, tone: 4 }),
  ];
}

export function urn(at: Frame, tall = 0.9): Part[] {
  const glaze: Material = {
    ramp: RAMP.blue,
    tone: 7.5,
    shine: 0.35,
    // Works in shares of the height, so the decoration scales with the urn.
    paint: (x, y, z) => {
      const share = y / tall;
      if (Math.abs(share - 0.72) < 0.022 || Math.abs(share - 0.3) < 0.022)
        return { ramp: RAMP.gold, tone: 8 };
      // Eight whole waves close around the urn without a seam. The line swings between 0.46 and
      // 0.56 of the height, clear of the gold bands at 0.3 and 0.72.
      const wave = Math.sin(Math.atan2(z, x) * 8) * 0.05;
      return Math.abs(share - 0.51 - wave) < 0.022 ? { ramp: RAMP.cream, tone: 11 } : undefined;
    },
  };
  return [
    turned(
      at,
      [
        [0, tall * 0.16],
        [tall * 0.05, tall * 0.13],
        [tall * 0.5, tall * 0.31],
        [tall * 0.72, tall * 0.27],
        [tall * 0.88, tall * 0.13],
        [tall, tall * 0.19],
      ],
      glaze,
    ),
  ];
}

/**
 * The legs begin inside the pot at height 0.14, which hides their upper ends. The brew lies at
 * 0.52, just under the rim at 0.53.
 */
export function cauldron(at: Frame, brew: Ramp = RAMP.grass): Part[] {
  const iron: Material = { ...DARK_STEEL, tone: 4.4, shine: 0.3 };
  return [
    turned(
      at.move(0, 0.08, 0),
      [
        [0, 0.14],
        [0.1, 0.29],
        [0.26, 0.32],
        [0.4, 0.27],
        [0.45, 0.3],
      ],
      iron,
    ),
    ball(at.move(0, 0.52, 0), [0.25, 0.025, 0.25], {
      ramp: brew,
      tone: 8,
      // Noise above 0.35 gives lighter patches. Only x and z are used, so they do not vary with
      // depth.
      paint: (x, _y, z) => (noise3(x * 22, 0, z * 22) > 0.35 ? { ramp: brew, tone: 11 } : undefined),
    }),
    ...[0, 2.1, 4.2].map((turn) =>
      limb(
        at.point(Math.sin(turn) * 0.2, 0.14, Math.cos(turn) * 0.2),
        at.point(Math.sin(turn) * 0.24, 0, Math.cos(turn) * 0.24),
        0.03,
        0.022,
        iron,
      ),
    ),
    ...[1, -1].map((side) => ring(at.move(side * 0.32, 0.42, 0).pitch(Math.PI / 2), 0.055, 0.012, iron)),
  ];
}

export interface ChestStyle {
  readonly open?: boolean;
  readonly size?: number;
}

/**
 * Note that wide and deep are half extents while tall is the full height of the lower box, which
 * is why that box is centred at tall / 2.
 */
export function chest(at: Frame, { open = false, size = 1 }: ChestStyle = {}): Part[] {
  const wide = 0.38 * size;
  const tall = 0.28 * size;
  const deep = 0.24 * size;
  const boards: Material = {
    ...WOOD,
    tone: 6,
    paint: (_x, y) =>
      Math.abs((((y + 4) * 11) % 1) - 0.5) > 0.44 ? { ramp: RAMP.wood, tone: 3 } : undefined,
  };
  // The bands are slightly deeper than the box, so they stand out in front and behind.
  const bands = (frame: Frame, y: number, height: number): Part[] =>
    [-0.8, 0, 0.8].map((share) =>
      box(frame.move(share * wide, y, 0), [0.024 * size, height, deep + 0.012 * size], BRONZE, 0.004),
    );
  // The order of steps makes the hinge: go to the upper back edge, turn there, then come forward
  // again. Turning first would swing the lid about its middle. When closed, the two moves cancel
  // and the lid sits centred on the box.
  const lid = at
    .move(0, tall, -deep)
    .pitch(open ? -1.25 : 0)
    .move(0, 0, deep);
  // The lid's own axis is passed as front, so its flattened side turns with it. Its bands are a
  // little thicker than the lid and therefore visible. Coins appear only when open and the lock
  // only when closed; the different steps 2.4 and 1.7 scatter the coins instead of placing them on
  // a circle.
  return [
    box(at.move(0, tall / 2, 0), [wide, tall / 2, deep], boards, 0.008),
    ...bands(at, tall / 2, tall / 2 + 0.004),
    limb(lid.point(-wide, 0.004, 0), lid.point(wide, 0.004, 0), deep * 0.92, deep * 0.92, boards, {
      flat: 0.72,
      front: lid.y,
    }),
    ...[-0.8, 0.8].map((share) =>
      limb(
        lid.point((share - 0.05) * wide, 0.01, 0),
        lid.point((share + 0.05) * wide, 0.01, 0),
        deep * 0.95,
        deep * 0.95,
        BRONZE,
        { flat: 0.74, front: lid.y },
      ),
    ),
    ...(open
      ? [0, 1, 2, 3, 4, 5, 6].map((n) =>
          ball(
            at.move(Math.sin(n * 2.4) * wide * 0.62, tall, Math.cos(n * 1.7) * deep * 0.5),
            [0.09 * size, 0.05 * size, 0.08 * size],
            GOLD,
          ),
        )
      : [box(at.move(0, tall * 0.95, deep + 0.012), [0.045 * size, 0.055 * size, 0.016], GOLD, 0.006)]),
  ];
}

/**
 * The layers step forward: bag to 0.07, flap to about 0.085, buckle to 0.107. The strap is a full
 * ring whose lower part is hidden in the bag.
 */
export function satchel(at: Frame): Part[] {
  return [
    box(at.move(0, 0.13, 0), [0.17, 0.12, 0.07], PALE_LEATHER, 0.05),
    box(at.move(0, 0.19, 0.05).pitch(0.12), [0.165, 0.075, 0.035], { ...PALE_LEATHER, tone: 6.4 }, 0.03),
    box(at.move(0, 0.13, 0.095), [0.02, 0.024, 0.012], STEEL, 0.004),
    ring(at.move(0, 0.24, 0).pitch(Math.PI / 2), 0.13, 0.011, { ...PALE_LEATHER, tone: 5.6 }),
  ];
}
