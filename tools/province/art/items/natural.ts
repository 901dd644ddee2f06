/** Raw materials: stones, metals, plants and parts of animals. */

import { BONE, fur, hairOf, hide, LINEN } from '../figures/materials';
import { RAMP, type Ramp } from '../palette';
import { Frame } from '../solids/frame';
import { noise3 } from '../solids/grains';
import { ball, blend, box, limb, type Material, type Part, plate, turned } from '../solids/solid';
import { blooms, greenery } from '../things/hanging';
import { bottle } from '../things/vessels';

/**
 * The shared origin for the shapes below. Here y runs upwards, and details meant to be seen sit at
 * positive z.
 */
const FOOT = new Frame([0, 0, 0]);

/** Cut gems have flat facets, each slightly lighter or darker than the next. */
function gem(ramp: Ramp, tone: number, cut: 'round' | 'long' | 'drop' = 'round'): Part[] {
  // If this number changes, check the tone cycle in `paint` too, because neighbouring facets must
  // not get equal tones.
  const sides = 8;
  const facets: Material = {
    ramp,
    tone,
    shine: 0.7,
    // The angle around the axis is scaled to 0..8 and floored to a facet number. Above y 0.3 half
    // a facet is added, so the upper facets sit astride the edges of the lower ones. `(side * 37)
    // % 5` runs 0, 2, 4, 1, 3 and repeats, so neighbours differ: facet 1 gets tone + 0.2 and facet
    // 2 gets tone + 2.4. The part above y 0.36 is lighter still.
    paint: (x, y, z) => {
      const side = Math.floor(((Math.atan2(z, x) / Math.PI) * 0.5 + 0.5) * sides + (y > 0.3 ? 0.5 : 0));
      return { ramp, tone: tone + ((side * 37) % 5) * 1.1 - 2 + (y > 0.36 ? 2.4 : 0) };
    },
  };
  // Each pair is a height on the axis and the radius there. The round cut rises from almost a
  // point to radius 0.34 at height 0.3, exactly where `paint` shifts its facets.
  const outlines = {
    round: [
      [0, 0.01],
      [0.3, 0.34],
      [0.38, 0.34],
      [0.5, 0.2],
    ],
    long: [
      [0, 0.14],
      [0.12, 0.24],
      [0.52, 0.24],
      [0.66, 0.14],
    ],
    drop: [
      [0, 0.12],
      [0.12, 0.28],
      [0.26, 0.3],
      [0.6, 0.1],
      [0.72, 0.01],
    ],
  } as const;
  return [turned(FOOT, outlines[cut], facets)];
}

/**
 * Dark veins come from a sine along x, bent by noise so that they don't run straight. The limit of
 * 0.92 gives them about a quarter of the surface; a lower limit makes them wider.
 */
const pebble = (ramp: Ramp, tone: number, shine = 0.6): Part[] => [
  ball(FOOT, [0.32, 0.2, 0.24], {
    ramp,
    tone,
    shine,
    paint: (x, y, z) =>
      Math.abs(Math.sin(x * 16 + noise3(x * 7, y * 7, z * 7) * 3)) > 0.92
        ? { ramp, tone: tone - 2.4 }
        : undefined,
  }),
];
/**
 * Sizes are half extents. The lower block ends at y 0.09 and the upper one at 0.07 + 0.04 = 0.11,
 * so a narrower, lighter step of 0.02 shows on top.
 */
export const ingot = (ramp: Ramp, tone: number): Part[] => [
  box(FOOT, [0.34, 0.09, 0.15], { ramp, tone, shine: 0.7, grain: 'metal' }, 0.04),
  box(FOOT.move(0, 0.07, 0), [0.28, 0.04, 0.1], { ramp, tone: tone + 1, shine: 0.7 }, 0.02),
];
/**
 * Five tilted blocks are melted into one lump. Steps of 2.4 radians scatter them without a visible
 * pattern, and odd blocks sit 0.12 higher.
 */
export const ore = (ramp: Ramp, tone: number, glint = ramp): Part[] => [
  blend(
    0.05,
    ...[0, 1, 2, 3, 4].map((n) =>
      box(
        FOOT.move(Math.sin(n * 2.4) * 0.16, (n % 2) * 0.12, Math.cos(n * 2.4) * 0.12)
          .yaw(n)
          .roll(n * 0.7),
        [0.15, 0.12, 0.13],
        {
          ramp,
          tone,
          grain: 'stone',
          // Specks appear where fine noise exceeds 0.45. They are four tones lighter than the
          // rock, so they still show when `glint` falls back to the rock's own ramp.
          paint: (x, y, z) =>
            noise3(x * 22, y * 22, z * 22) > 0.45 ? { ramp: glint, tone: tone + 4 } : undefined,
        },
        0.02,
      ),
    ),
  ),
];
/**
 * Vials differ by ramp alone, so each one in the table needs its own: red, plum, brick, grass and
 * steel are taken.
 */
const vial = (ramp: Ramp): Part[] => bottle(FOOT, 0.7, ramp, 0.26);
const bouquet = (ramps: readonly Ramp[]): Part[] => [...greenery(FOOT, 0.5, 7), ...blooms(FOOT, 0.62, ramps)];
/**
 * Leaves alternate along a slightly leaning stem, and the optional berries sit in front of it at z
 * 0.08.
 */
const sprig = (ramp: Ramp, tone: number, leaves: number, berries?: Ramp): Part[] => [
  limb(FOOT.origin, [0.06, 0.72, 0], 0.014, 0.01, { ramp, tone: tone - 2 }),
  ...Array.from({ length: leaves }, (_, n) => {
    // Dividing by `leaves` keeps the last leaf below the tip of the stem at 0.72: with 8 leaves
    // the heights run from 0.14 to about 0.62. The reach, 0.2 - y * 0.1, shrinks with height, so
    // the sprig tapers.
    const y = 0.14 + (n / leaves) * 0.55;
    const side = n & 1 ? 1 : -1;
    return limb(
      [0.04 * y, y, 0],
      [side * (0.2 - y * 0.1), y + 0.1, 0.05],
      0.012,
      0.022,
      { ramp, tone: tone + (n % 3) * 0.6 },
      { swell: 0.04, at: 0.6, flat: 0.4, front: [0, 0, 1] },
    );
  }),
  ...(berries === undefined
    ? []
    : [0, 1, 2, 3].map((n) =>
        ball(FOOT.move(Math.sin(n * 2) * 0.12, 0.3 + n * 0.12, 0.08), 0.036, {
          ramp: berries,
          tone: 8,
          shine: 0.5,
        }),
      )),
];
/**
 * The nested loops over 1 and -1 give the four legs, one to each corner. Everything is in one
 * blend with the same coat, so the skin looks like a single piece.
 */
export const pelt = (coat: Material): Part[] => [
  blend(
    0.08,
    box(FOOT, [0.24, 0.32, 0.02], coat, 0.02),
    ...[1, -1].flatMap((x) =>
      [1, -1].map((y) =>
        limb([x * 0.18, y * 0.24, 0], [x * 0.36, y * 0.42, 0], 0.07, 0.04, coat, {
          flat: 0.4,
          front: [0, 0, 1],
        }),
      ),
    ),
    ball(FOOT.move(0, 0.44, 0), [0.1, 0.12, 0.04], coat),
  ),
];
/**
 * Three lobes are blended into one mass. The two vessels stay outside the blend, which keeps their
 * edges sharp and their colours apart from the flesh.
 */
const organ = (ramp: Ramp, tone: number): Part[] => {
  const flesh: Material = { ramp, tone, shine: 0.7, grain: 'hide' };
  return [
    blend(
      0.1,
      ball(FOOT.move(-0.08, 0.08, 0), [0.18, 0.2, 0.15], flesh),
      ball(FOOT.move(0.1, 0.1, 0), [0.16, 0.17, 0.14], flesh),
      ball(FOOT.move(0.02, -0.14, 0), [0.13, 0.17, 0.12], flesh),
    ),
    limb([0.06, 0.24, 0], [0.13, 0.42, 0], 0.05, 0.04, { ...flesh, tone: tone - 1.5 }),
    limb([-0.08, 0.24, 0], [-0.1, 0.38, 0], 0.04, 0.032, { ramp: RAMP.blue, tone: 5 }),
  ];
};
const eye = (iris: Ramp): Part[] => [
  ball(FOOT, 0.3, {
    ramp: RAMP.cream,
    tone: 12,
    shine: 0.7,
    // The pupil is tested before the iris because its slit lies wholly within the iris circle and
    // would otherwise be covered. The test for z > 0 keeps a second iris off the back, where the
    // red stalk is attached.
    paint: (x, y, z) =>
      z > 0
        ? Math.abs(x) < 0.03 && Math.abs(y) < 0.13
          ? { ramp: RAMP.dark, tone: 1 }
          : Math.hypot(x, y) < 0.16
            ? { ramp: iris, tone: 9 }
            : undefined
        : undefined,
  }),
  limb([0.1, -0.12, -0.2], [0.24, -0.34, -0.3], 0.06, 0.03, { ramp: RAMP.red, tone: 6 }),
];
/**
 * Both halves meet at the same point with radius 0.08, so the joint has no step. The second half
 * leans more, which makes the curve: length 0.8 and bend 0.2 put the joint at (0.1, 0.44) and the
 * tip at (0.34, 0.8).
 */
const tooth = (long: number, bend: number, material: Material = BONE): Part[] => [
  limb(FOOT.origin, [bend * 0.5, long * 0.55, 0], 0.11, 0.08, material),
  limb([bend * 0.5, long * 0.55, 0], [bend * 1.7, long, 0], 0.08, 0.01, material),
];
/**
 * The crumbs lie on an ellipse of 0.4 by 0.3, just outside the mound's 0.36 by 0.26; closer in,
 * the mound would swallow them.
 */
const heap = (ramp: Ramp, tone: number): Part[] => [
  ball(FOOT, [0.36, 0.2, 0.26], { ramp, tone, grain: 'stone' }),
  ...[0, 1, 2, 3, 4].map((n) =>
    ball(FOOT.move(Math.sin(n * 2.4) * 0.4, -0.05, Math.cos(n * 2.4) * 0.3), 0.04, { ramp, tone }),
  ),
];
/**
 * The vane is flattened towards the viewer and ends at y 0.42, beyond the quill's 0.36, so the
 * quill shows only at the lower end.
 */
const feather = (ramp: Ramp, tone: number): Part[] => [
  limb([-0.2, -0.4, 0], [0.1, 0.36, 0], 0.012, 0.008, LINEN),
  limb(
    [-0.12, -0.2, 0],
    [0.12, 0.42, 0],
    0.03,
    0.02,
    { ramp, tone, grain: 'feathers' },
    { swell: 0.07, at: 0.6, flat: 0.3, front: [0, 0, 1] },
  ),
];
/**
 * Tops run from left to right and lower ends from right to left, so the three locks cross. Each is
 * one tone lighter than the last, which keeps them distinct where they overlap.
 */
const hair = (ramp: Ramp, tone: number): Part[] =>
  [0, 1, 2].map((n) =>
    limb(
      [-0.06 + n * 0.06, 0.36, n * 0.02],
      [0.14 - n * 0.09, -0.36, 0],
      0.05,
      0.02,
      hairOf(ramp, tone + n),
      { swell: 0.03 },
    ),
  );
/**
 * Limb lengths differ a little from left to right so that the root looks grown. The leaves start
 * at 0.32, just above the crown, and are not blended with the bark.
 */
const root = (ramp: Ramp, tone: number): Part[] => {
  const bark: Material = { ramp, tone, grain: 'wood' };
  return [
    blend(
      0.05,
      limb([0, 0.3, 0], [0, -0.05, 0], 0.12, 0.13, bark),
      limb([0.03, -0.05, 0], [0.16, -0.42, 0], 0.08, 0.02, bark),
      limb([-0.03, -0.05, 0], [-0.17, -0.4, 0], 0.08, 0.02, bark),
      limb([0.08, 0.12, 0], [0.28, -0.04, 0.04], 0.05, 0.015, bark),
      limb([-0.08, 0.14, 0], [-0.27, 0.02, 0.04], 0.05, 0.015, bark),
    ),
    ...greenery(FOOT.move(0, 0.32, 0), 0.24, 6),
  ];
};

/**
 * Keys are item names, and a name without an entry gives undefined. Each entry is a function, so
 * shapes are built when asked for. Entries that share a builder must differ in ramp, tone or size,
 * because the icon test rejects two templates with equal pixels.
 */
const table: Record<string, () => Part[]> = {
  Ruby: () => gem(RAMP.red, 7.5),
  Emerald: () => gem(RAMP.grass, 8, 'long'),
  Sapphire: () => gem(RAMP.blue, 7.5),
  Diamond: () => gem(RAMP.steel, 12),
  Jade: () => pebble(RAMP.grass, 9),
  Turquoise: () => pebble(RAMP.teal, 10),
  // Only the tone tells this from Turquoise: 6 against 10.
  Malachite: () => pebble(RAMP.teal, 6),
  Amber: () => gem(RAMP.gold, 8, 'drop'),

  // The flower is a trumpet: its radius grows slowly to 0.06 at height 0.2, then flares to 0.17 at
  // 0.34.
  Datura: () => [
    ...greenery(FOOT, 0.4, 6),
    turned(
      FOOT.move(0, 0.3, 0).roll(0.3),
      [
        [0, 0.03],
        [0.2, 0.06],
        [0.34, 0.17],
        [0.36, 0.18],
      ],
      { ramp: RAMP.cream, tone: 12 },
    ),
  ],
  Wolfbane: () => bouquet([RAMP.plum, RAMP.plum, RAMP.blue]),
  Sage: () => sprig(RAMP.olive, 8.5, 8),
  Feverfew: () => bouquet([RAMP.cream, RAMP.gold, RAMP.cream]),
  Mandrake: () => root(RAMP.tan, 7),
  // Steps of 2.1 radians are close to a third of a circle, so the leaves are evenly spread, with
  // the first pointing up.
  Clover: () => [
    limb([0, -0.36, 0], [0, 0.02, 0], 0.016, 0.014, { ramp: RAMP.grass, tone: 6 }),
    ...[0, 1, 2].map((n) =>
      ball(FOOT.move(Math.sin(n * 2.1) * 0.16, 0.1 + Math.cos(n * 2.1) * 0.16, 0), [0.14, 0.14, 0.03], {
        ramp: RAMP.grass,
        tone: 8,
      }),
    ),
  ],
  // A roll of 0.9 π turns the bells almost upside down, so the wide end of the outline hangs
  // lowest. The middle bell is 0.14 higher than its neighbours.
  Bluebell: () => [
    ...greenery(FOOT, 0.35, 5),
    ...[0, 1, 2].map((n) =>
      turned(
        FOOT.move(-0.14 + n * 0.13, 0.34 + (n & 1) * 0.14, 0.05).roll(Math.PI * 0.9),
        [
          [0, 0.03],
          [0.08, 0.06],
          [0.17, 0.085],
        ],
        { ramp: RAMP.blue, tone: 8 },
      ),
    ),
  ],
  'Fern Frond': () => sprig(RAMP.grass, 7, 14),
  'Wild Mint': () => sprig(RAMP.grass, 8.5, 8),
  // The one sprig here that passes a berry ramp.
  Nightshade: () => sprig(RAMP.olive, 5.4, 7, RAMP.plum),
  'Bog Moss': () => [
    ball(FOOT, [0.38, 0.16, 0.26], { ramp: RAMP.olive, tone: 6.5, grain: 'fur' }),
    ball(FOOT.move(0.14, 0.1, 0), [0.18, 0.12, 0.16], { ramp: RAMP.olive, tone: 8, grain: 'fur' }),
  ],
  'Red Flowers': () => bouquet([RAMP.red, RAMP.red, RAMP.red, RAMP.red]),
  'White Flowers': () => bouquet([RAMP.cream, RAMP.cream, RAMP.cream, RAMP.cream]),
  Ivy: () => sprig(RAMP.grass, 5.4, 9),
  'Yellow Flowers': () => bouquet([RAMP.gold, RAMP.gold, RAMP.gold, RAMP.gold]),
  'Root Tendrils': () => root(RAMP.wood, 6),
  'Pine Branch': () => sprig(RAMP.grass, 5, 16),

  "Werewolf's Blood": () => vial(RAMP.red),
  "Spider's Silk": () => [ball(FOOT, [0.3, 0.2, 0.22], { ramp: RAMP.steel, tone: 12, grain: 'hair' })],
  'Wraith Essence': () => vial(RAMP.plum),
  "Bear's Gall": () => organ(RAMP.olive, 6),
  "Bat's Wing": () => [
    plate([0, 0.3, 0], [0.4, 0.1, 0], [0.1, -0.2, 0], 0.014, hide(RAMP.wood, 4)),
    plate([0, 0.3, 0], [0.1, -0.2, 0], [-0.24, -0.26, 0], 0.014, hide(RAMP.wood, 4)),
    limb([0, 0.3, 0], [0.4, 0.1, 0], 0.024, 0.012, BONE),
    limb([0, 0.3, 0], [0.1, -0.2, 0], 0.02, 0.01, BONE),
    limb([0, 0.3, 0], [-0.24, -0.26, 0], 0.026, 0.016, BONE),
  ],
  "Giant's Blood": () => vial(RAMP.brick),
  "Imp's Gland": () => organ(RAMP.red, 7),
  'Snake Venom': () => vial(RAMP.grass),
  "Orc's Heart": () => organ(RAMP.olive, 5),
  'Lich Dust': () => heap(RAMP.stone, 9),
  "Scorpion's Sting": () => tooth(0.7, 0.16, { ramp: RAMP.brick, tone: 5, shine: 0.6 }),
  "Basilisk's Eye": () => eye(RAMP.grass),
  "Daedra's Heart": () => organ(RAMP.red, 4.4),
  'Rat Pelt': () => pelt(fur(RAMP.wood, 6)),
  'Bear Pelt': () => pelt(fur(RAMP.wood, 4.4)),
  'Tiger Pelt': () =>
    pelt({
      ...fur(RAMP.tan, 8),
      // This must follow the spread so that it replaces any `paint` of the fur. Stripes repeat
      // every 2π / 40, about 0.16 in y, and the x term slants them.
      paint: (x, y) => (Math.sin(y * 40 + x * 9) > 0.6 ? { ramp: RAMP.dark, tone: 6 } : undefined),
    }),
  'Mummy Wrappings': () => [
    ball(FOOT, [0.32, 0.22, 0.22], {
      ramp: RAMP.cream,
      tone: 9,
      // Adding 3 keeps the value positive, since `%` keeps the sign of its left side. Seams repeat
      // every 1/14 in y and take about a quarter of each turn: y 0 gives 42 % 1 = 0 and is dark, y
      // 0.03 gives 0.42 and stays cream.
      paint: (x, y, z) =>
        Math.abs((((y + x * 0.3 + z * 0.2 + 3) * 14) % 1) - 0.5) > 0.38
          ? { ramp: RAMP.tan, tone: 5 }
          : undefined,
    }),
    limb([0.2, -0.1, 0.1], [0.44, -0.22, 0.1], 0.05, 0.05, LINEN, { flat: 0.3, front: [0, 0, 1] }),
  ],
  'Harpy Feather': () => feather(RAMP.tan, 7),
  'Dragonling Scale': () => [
    ball(FOOT, [0.26, 0.34, 0.06], {
      ramp: RAMP.grass,
      tone: 6.5,
      shine: 0.9,
      // Two lighter ridges: one down the middle, and an arc of radius 0.4 around (0, -0.3) that
      // crosses it at y 0.1.
      paint: (x, y) =>
        Math.abs(x) < 0.014 || Math.abs(Math.hypot(x, y + 0.3) - 0.4) < 0.014
          ? { ramp: RAMP.grass, tone: 10 }
          : undefined,
    }),
  ],
  Tusk: () => tooth(0.8, 0.2),
  Fang: () => tooth(0.5, 0.05),
  Horn: () =>
    tooth(0.75, 0.26, {
      ramp: RAMP.tan,
      tone: 5.5,
      // Rings repeat every 0.05 in y and fill a fifth of that. The added 1 keeps the remainder
      // positive for small negative y.
      paint: (_x, y) =>
        Math.abs((((y + 1) * 20) % 1) - 0.5) > 0.4 ? { ramp: RAMP.wood, tone: 4 } : undefined,
    }),
  "Gargoyle's Claw": () =>
    [0, 1, 2].flatMap((n) => [
      limb([0, -0.2, 0], [-0.2 + n * 0.2, 0.12, 0], 0.08, 0.06, {
        ramp: RAMP.stone,
        tone: 7,
        grain: 'stone',
      }),
      limb([-0.2 + n * 0.2, 0.12, 0], [-0.24 + n * 0.24, 0.38, 0.05], 0.05, 0.008, {
        ramp: RAMP.dark,
        tone: 8,
      }),
    ]),
  "Nymph's Hair": () => hair(RAMP.grass, 7),
  "Saint's Hair": () => hair(RAMP.gold, 8),
  'Lock of Hair': () => hair(RAMP.wood, 5),

  Copper: () => ingot(RAMP.brick, 8),
  Iron: () => ingot(RAMP.stone, 6),
  // Silver, Tin and Lead share a ramp and are told apart by tones 11, 8.5 and 5.
  Silver: () => ingot(RAMP.steel, 11),
  Lodestone: () => ore(RAMP.dark, 8, RAMP.steel),
  Lead: () => ingot(RAMP.steel, 5),
  Tin: () => ingot(RAMP.steel, 8.5),
  Mercury: () => vial(RAMP.steel),
  Brass: () => ingot(RAMP.straw, 8),
  Platinum: () => ingot(RAMP.cream, 11),
  'Gold Bar': () => ingot(RAMP.gold, 9),
  // Same bone and shape as Tusk and Fang, so its length and bend must stay different from theirs.
  Ivory: () => tooth(0.6, 0.12),
  Pearl: () => [ball(FOOT, 0.26, { ramp: RAMP.cream, tone: 12, shine: 1 })],
  // Branches start close together, at a fifth of their final x, and fan out. The sine moves some
  // forwards and others backwards, so they don't lie in one plane.
  Coral: () =>
    [
      [0, 0.4],
      [0.2, 0.32],
      [-0.22, 0.3],
      [0.34, 0.16],
      [-0.34, 0.12],
    ].map(([x, y]) =>
      limb([x! * 0.2, -0.3, 0], [x!, y!, Math.sin(x! * 9) * 0.1], 0.06, 0.035, { ramp: RAMP.red, tone: 9 }),
    ),
  Sulphur: () => ore(RAMP.gold, 9, RAMP.straw),
  // Without a glint ramp the specks are cream as well, at tone 16 on 12.
  Salt: () => ore(RAMP.cream, 12),
  'Holy Relic': () => [
    limb([-0.3, 0, 0], [0.3, 0, 0], 0.04, 0.04, BONE),
    ball(FOOT.move(0.3, 0, 0), 0.07, BONE),
    ball(FOOT.move(-0.3, 0, 0), 0.07, BONE),
    turned(
      FOOT.roll(Math.PI / 2),
      [
        [-0.1, 0.06],
        [0.1, 0.06],
      ],
      { ramp: RAMP.gold, tone: 9, shine: 0.8 },
    ),
  ],
};

/**
 * The same object under a read-only type, not a copy.
 */
export const NATURAL: Readonly<Record<string, () => Part[]>> = table;
