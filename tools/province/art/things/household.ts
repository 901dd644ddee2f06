/** Food, books, candles, fire and other household objects. Each stands at its frame's origin. */

import { BONE, DARK_WOOD, GOLD, glowing, LINEN, STEEL, WOOD } from '../figures/materials';
import { RAMP, type Ramp } from '../palette';
import type { Frame } from '../solids/frame';
import { ball, blend, box, limb, type Material, type Part, turned } from '../solids/solid';

/** Three flames inside each other. `time` runs from 0 to 1 and loops. */
export function flame(
  at: Frame,
  tall: number,
  time: number,
  phase = 0,
  ramps: readonly [Ramp, Ramp] = [RAMP.red, RAMP.gold],
): Part[] {
  // One run of time is one full turn. The sines below use whole multiples of it, so the last frame
  // leads back into the first; a factor such as 1.5 would make the flame jump. The phase lets
  // several flames differ.
  const turn = (time + phase) * Math.PI * 2;
  const sway = Math.sin(turn) * 0.12 + Math.sin(turn * 2 + 1) * 0.08;
  const reach = 1 + Math.sin(turn * 2 + phase * 9) * 0.14;
  // The share shrinks a tongue in height, width and sway together. The front value brings the
  // smaller, brighter ones forward, as they would otherwise be hidden inside the outer flame.
  const tongue = (share: number, front: number, material: Material): Part =>
    limb(
      at.point(0, tall * 0.16, tall * front),
      at.point(sway * tall * share, tall * share * reach, tall * front),
      tall * 0.2 * share,
      tall * 0.03,
      material,
      { swell: tall * 0.06 * share, at: 0.25 },
    );
  return [
    tongue(1, 0, glowing(ramps[0], 9)),
    tongue(0.72, 0.16, glowing(ramps[1], 9.5)),
    tongue(0.44, 0.3, glowing(RAMP.cream, 13.5)),
  ];
}

const WAX: Material = { ramp: RAMP.cream, tone: 12, shading: 0.7 };

/**
 * A time of null means unlit and gives a bare wick. The test is against null because 0 is a valid
 * moment of a burning flame.
 */
export function candle(at: Frame, tall: number, time: number | null, phase = 0): Part[] {
  // The thickness follows the height but stops at 0.012, which keeps candles shorter than about
  // 0.09 from becoming too thin. A height of 0.2 gives 0.026.
  const r = Math.max(0.012, tall * 0.13);
  return [
    turned(
      at,
      [
        [0, r],
        [tall, r * 0.92],
      ],
      WAX,
    ),
    ball(at.move(r * 0.8, tall * 0.8, r * 0.5), [r * 0.35, tall * 0.14, r * 0.35], WAX),
    ...(time === null
      ? [limb(at.point(0, tall, 0), at.point(0, tall + r, 0), r * 0.2, r * 0.2, DARK_WOOD)]
      : flame(at.move(0, tall, 0), Math.max(0.07, tall * 0.55), time, phase)),
  ];
}

/** Lies flat, with its spine to the left. */
export function book(at: Frame, cover: Material, wide = 0.17, tall = 0.22, thick = 0.045): Part[] {
  // Raises the centre by half the thickness, so the book lies on its frame's origin and can be
  // stacked by adding up thicknesses.
  const middle = at.move(0, thick / 2, 0);
  // The pages are 0.008 smaller than the covers on each side, so the covers stand out. The
  // flattened limb closes the left side as a rounded spine.
  return [
    box(middle.move(0, thick * 0.44, 0), [wide / 2, thick * 0.09 + 0.003, tall / 2], cover, 0.003),
    box(middle.move(0, -thick * 0.44, 0), [wide / 2, thick * 0.09 + 0.003, tall / 2], cover, 0.003),
    box(
      middle.move(0.004, 0, 0),
      [wide / 2 - 0.008, thick * 0.42, tall / 2 - 0.008],
      { ...LINEN, tone: 11.5 },
      0.002,
    ),
    limb(
      middle.point(-wide / 2, 0, -tall / 2 + 0.008),
      middle.point(-wide / 2, 0, tall / 2 - 0.008),
      thick * 0.5,
      thick * 0.5,
      cover,
      { flat: 0.5, front: at.x },
    ),
  ];
}

export function openBook(at: Frame, wide = 0.34): Part[] {
  const page: Material = {
    ...LINEN,
    tone: 12,
    grain: 'smooth',
    // Draws lines of writing 1/55 apart within margins. Adding 1 keeps the value positive, because
    // the remainder of a negative number is negative in JavaScript and would break the pattern at
    // z = 0.
    paint: (x, _y, z) =>
      Math.abs((((z + 1) * 55) % 1) - 0.5) < 0.22 && Math.abs(x) < wide * 0.17 && Math.abs(z) < wide * 0.28
        ? { ramp: RAMP.wood, tone: 7 }
        : undefined,
  };
  return [1, -1].flatMap((side) => {
    // The sign mirrors both position and roll, so the two halves slope towards the fold.
    const leaf = at.move(side * wide * 0.24, 0.03, 0).roll(side * 0.14);
    return [
      box(leaf, [wide * 0.24, 0.012, wide * 0.34], page, 0.006),
      box(leaf.move(0, -0.014, 0), [wide * 0.26, 0.006, wide * 0.36], { ramp: RAMP.red, tone: 5 }, 0.004),
    ];
  });
}

export function scroll(at: Frame, long = 0.26, ribbon: Ramp = RAMP.red): Part[] {
  // The ribbon has a radius of 0.028 against 0.024 for the paper. If they were equal, it would
  // disappear into the roll.
  return [
    limb(at.point(-long / 2, 0.025, 0), at.point(long / 2, 0.025, 0), 0.024, 0.024, {
      ...LINEN,
      tone: 11.5,
      grain: 'smooth',
    }),
    limb(at.point(-0.012, 0.025, 0), at.point(0.012, 0.025, 0), 0.028, 0.028, { ramp: ribbon, tone: 6 }),
  ];
}

export function loaf(at: Frame, long = 0.3): Part[] {
  const crust: Material = {
    ramp: RAMP.tan,
    tone: 8.4,
    grain: 'hide',
    // Cuts are 1/16 apart, about five on a loaf of 0.3, and the test on y keeps them on the upper
    // half. Adding 3 keeps the remainder positive on the left side.
    paint: (x, y) =>
      y > 0 && Math.abs((((x + 3) * 16) % 1) - 0.5) < 0.14 ? { ramp: RAMP.straw, tone: 12 } : undefined,
  };
  // The centre is at 0.17 of the length but the half-height is 0.2, so the loaf sinks slightly
  // below its origin and seems to rest flat.
  return [ball(at.move(0, long * 0.17, 0), [long / 2, long * 0.2, long * 0.24], crust)];
}

export function cheese(at: Frame, r = 0.14): Part[] {
  // Every measure depends on r, so the cut block in the paler ramp stays at the rim when the
  // cheese is resized.
  return [
    turned(
      at,
      [
        [0, r * 0.95],
        [r * 0.1, r],
        [r * 0.6, r],
        [r * 0.7, r * 0.95],
      ],
      { ramp: RAMP.gold, tone: 8.5 },
    ),
    box(
      at.move(r * 0.62, r * 0.42, r * 0.66).yaw(0.75),
      [r * 0.44, r * 0.45, r * 0.44],
      { ramp: RAMP.straw, tone: 12 },
      0.004,
    ),
  ];
}

export function plateOfFood(at: Frame): Part[] {
  // The plate's rim is at 0.024 and the food is centred higher, so each piece is partly sunk and
  // partly visible. The peas step left by 0.035 each.
  return [
    turned(
      at,
      [
        [0, 0.08],
        [0.012, 0.13],
        [0.024, 0.145],
      ],
      { ...STEEL, tone: 9 },
    ),
    ball(at.move(-0.03, 0.045, 0), [0.062, 0.036, 0.05], { ramp: RAMP.brick, tone: 6.4, shine: 0.4 }),
    limb(at.point(0.02, 0.05, 0), at.point(0.085, 0.06, 0.02), 0.015, 0.014, BONE),
    ...[0, 1, 2].map((n) =>
      ball(at.move(0.05 - n * 0.035, 0.036, 0.07), 0.019, { ramp: RAMP.grass, tone: 8 }),
    ),
    ball(at.move(0.07, 0.036, -0.04), 0.028, { ramp: RAMP.straw, tone: 11 }),
  ];
}

/** `size` is its height. */
export function skull(at: Frame, size = 0.2): Part[] {
  // Eye sockets and nose aren't cut out. They are very dark balls set into the front of the bone,
  // with weak shading so that they look deep.
  const hollow: Material = { ramp: RAMP.dark, tone: 1.5, shading: 0.4 };
  const s = size;
  return [
    blend(
      s * 0.12,
      ball(at.move(0, s * 0.6, -s * 0.06), [s * 0.36, s * 0.38, s * 0.44], BONE),
      ball(at.move(0, s * 0.28, s * 0.18), [s * 0.23, s * 0.2, s * 0.2], BONE),
    ),
    ...[1, -1].map((side) =>
      ball(at.move(side * s * 0.155, s * 0.47, s * 0.33), [s * 0.105, s * 0.1, s * 0.07], hollow),
    ),
    ball(at.move(0, s * 0.32, s * 0.38), [s * 0.045, s * 0.075, s * 0.05], hollow),
    ...[-2, -1, 0, 1, 2].map((n) =>
      box(
        at.move(n * s * 0.075, s * 0.13, s * 0.345 - Math.abs(n) * s * 0.02),
        [s * 0.03, s * 0.05, s * 0.025],
        { ...BONE, tone: 12 },
        0.002,
      ),
    ),
  ];
}

export function bone(at: Frame, long: number): Part[] {
  const r = long * 0.055;
  // Two knobs at each end, placed to either side of the shaft. Their radius is 1.5 times that of
  // the shaft, so a bone of 0.34 has a shaft of 0.019 and knobs of 0.028.
  const ends = [-1, 1].flatMap((end) =>
    [-1, 1].map((side) => ball(at.move((end * long) / 2, 0, side * r * 0.9), r * 1.5, BONE)),
  );
  // Blending over the shaft's own radius melts the knobs into it, and the softness scales with the
  // bone.
  return [
    blend(r, limb(at.point(-long / 2, 0, 0), at.point(long / 2, 0, 0), r, r, BONE), ...(ends as never[])),
  ];
}

export function boneHeap(at: Frame): Part[] {
  // The bones are scattered by sines of their index, so the heap looks random but is the same on
  // each call. The skulls have fixed places nearer the front.
  return [
    ...[0, 1, 2, 3, 4, 5, 6].flatMap((n) =>
      bone(
        at
          .move(Math.sin(n * 2.3) * 0.18, 0.04 + (n % 3) * 0.035, Math.cos(n * 1.9) * 0.13)
          .yaw(n * 0.95)
          .roll((n % 2) * 0.2),
        0.34,
      ),
    ),
    ...skull(at.move(0.04, 0.07, 0.14).yaw(-0.4).roll(0.2), 0.2),
    ...skull(at.move(-0.2, 0.02, 0.05).yaw(0.7), 0.18),
  ];
}

export function coins(at: Frame, spread: number, count: number): Part[] {
  // A low ball stands for the mass of the heap, and the scale grain and bright spots suggest
  // single coins without a solid for each.
  const heap = ball(at.move(0, spread * 0.05, 0), [spread, spread * 0.42, spread * 0.72], {
    ...GOLD,
    grain: 'scales',
    paint: (x, y, z) =>
      Math.sin(x * 130 + y * 60) * Math.sin(z * 130 - y * 90) > 0.55
        ? { ramp: RAMP.gold, tone: 12 }
        : undefined,
  });
  const strewn = Array.from({ length: count }, (_, n) => {
    // Places coins 2.4 radians apart on an oval wider than the heap, so they lie around its foot.
    // A count of 0 leaves the bare heap.
    const place = at.move(Math.sin(n * 2.4) * spread * 1.25, 0.012, Math.cos(n * 2.4) * spread * 0.8 + 0.02);
    return turned(
      place.pitch((n % 3) * 0.2),
      [
        [0, 0.024],
        [0.01, 0.024],
      ],
      GOLD,
    );
  });
  return [heap, ...strewn];
}

/**
 * The plant is passed in finished and isn't moved here, so the caller has to place it at the
 * height of the pot's opening.
 */
export function potOf(at: Frame, plant: readonly Part[]): Part[] {
  return [
    turned(
      at,
      [
        [0, 0.1],
        [0.2, 0.15],
        [0.23, 0.165],
        [0.25, 0.165],
      ],
      { ramp: RAMP.brick, tone: 7, grain: 'hide' },
    ),
    ...plant,
  ];
}

export function broom(at: Frame): Part[] {
  // The handle ends at 0.35, inside the straw that begins at 0.4, so the two stay joined. The
  // straw widens from 0.035 to 0.11 and is flattened.
  return [
    limb(at.point(0.12, 1.35, 0), at.point(0, 0.35, 0), 0.015, 0.015, WOOD),
    limb(
      at.point(0, 0.4, 0),
      at.point(-0.03, 0.06, 0),
      0.035,
      0.11,
      { ramp: RAMP.straw, tone: 8, grain: 'hair' },
      { flat: 0.45 },
    ),
  ];
}
