/** Crafting materials and products: logs and planks, bars, leather, cloth and food. */

import { cloth, DARK_STEEL, DARK_WOOD, fur, hide, LEATHER, STEEL, STONE } from '../figures/materials';
import { RAMP, type Ramp } from '../palette';
import { Frame } from '../solids/frame';
import { ball, box, limb, type Material, type Part, plate, ring, turned } from '../solids/solid';
import { ingot, ore, pelt } from './natural';

/**
 * Shapes here are placed by chaining from this one frame at the origin, so moving it would shift
 * nearly every item at once.
 */
const FOOT = new Frame([0, 0, 0]);
/**
 * Tones need not be whole. Recipes add fractions to them, and `colour` in the palette rounds a
 * shade and clamps it to the ramp.
 */
type Colour = readonly [ramp: Ramp, tone: number];

/** Bark and heartwood of each kind. */
const WOODS: Readonly<Record<string, readonly [bark: Colour, heart: Colour]>> = {
  Pine: [
    [RAMP.wood, 6],
    [RAMP.straw, 9.5],
  ],
  Oak: [
    [RAMP.wood, 4.5],
    [RAMP.tan, 8],
  ],
  Cherry: [
    [RAMP.brick, 4],
    [RAMP.skin, 8],
  ],
  Teak: [
    [RAMP.stone, 6],
    [RAMP.gold, 6],
  ],
  Mahogany: [
    [RAMP.wood, 3.4],
    [RAMP.brick, 5.5],
  ],
  Ironwood: [
    [RAMP.steel, 4],
    [RAMP.wood, 4],
  ],
  Ghostwood: [
    [RAMP.cream, 9],
    [RAMP.cream, 12],
  ],
};

/**
 * Both colours of a wood are used: bark for the material itself, heart for the cut ends that
 * `paint` picks out.
 */
const log = ([[bark, dark], [heart, light]]: (typeof WOODS)[string]): Part[] =>
  [0, 1].map((n) => {
    const material: Material = {
      ramp: bark,
      tone: dark,
      grain: 'wood',
      // Here y runs along the log, so the two limits select a thin band at each end. The sine of
      // the distance from the axis draws growth rings about 0.057 apart, roughly two across the
      // radius. It moves the tone by up to 1 either way, so Pine ends range from 8.5 to 10.5.
      paint: (x, y, z) =>
        y < 0.012 || y > 0.69 ? { ramp: heart, tone: light + Math.sin(Math.hypot(x, z) * 110) } : undefined,
    };
    // A quarter turn lays the log down, and the small remainder makes the pair look stacked by
    // hand: 0.12 off level for the first, -0.08 for the second.
    const lying = FOOT.move(-0.35 + n * 0.05, n * 0.16, n * 0.12).roll(-Math.PI / 2 + 0.12 - n * 0.2);
    // Each pair is a position along the axis and the radius there. If the length of 0.7 changes,
    // the limit of 0.69 in `paint` must follow, or the far end loses its rings.
    return turned(
      lying,
      [
        [0, 0.12],
        [0.7, 0.11],
      ],
      material,
    );
  });

/**
 * Takes only the heartwood colour. `n - 1` is -1, 0 and 1, so the middle board is straight and the
 * others turn opposite ways. For Pine the tones are 8.9, 9.5 and 10.1, which keeps the boards
 * distinguishable.
 */
const planks = ([, [ramp, tone]]: (typeof WOODS)[string]): Part[] =>
  [0, 1, 2].map((n) =>
    box(
      FOOT.move(0, n * 0.065, 0).yaw((n - 1) * 0.16),
      [0.42, 0.028, 0.1],
      { ramp, tone: tone + (n - 1) * 0.6, grain: 'wood' },
      0.008,
    ),
  );

/**
 * The loose flap is one tone lighter than the roll. The straps' radius of 0.135 must stay above
 * the roll's 0.13, or they sink into it.
 */
const leather = (ramp: Ramp, tone: number): Part[] => [
  limb([-0.3, 0, 0], [0.3, 0, 0], 0.13, 0.13, hide(ramp, tone)),
  box(FOOT.move(0, -0.11, 0.14), [0.29, 0.014, 0.16], hide(ramp, tone + 1), 0.01),
  ...[-0.16, 0.16].map((x) => ring(FOOT.move(x, 0, 0).roll(Math.PI / 2), 0.135, 0.012, LEATHER)),
];
const bolt = (ramp: Ramp, tone: number): Part[] => [
  limb([-0.34, 0, 0], [0.34, 0, 0], 0.14, 0.14, cloth(ramp, tone)),
  box(FOOT.move(0, -0.12, 0.12), [0.33, 0.01, 0.15], cloth(ramp, tone + 1), 0.006),
];
/**
 * Each step turns 2.4 radians, about 137 degrees, so no plate lies straight above the one before.
 * Tones alternate between `tone` and `tone + 1` to separate the overlapping plates.
 */
const scales = (ramp: Ramp, tone: number): Part[] =>
  [0, 1, 2, 3, 4].map((n) =>
    ball(
      FOOT.move(Math.sin(n * 2.4) * 0.17, n * 0.045, Math.cos(n * 2.4) * 0.12).roll(n * 0.5),
      [0.16, 0.03, 0.13],
      { ramp, tone: tone + (n % 2), shine: 0.7 },
    ),
  );

/**
 * The wall's radius is 0.32 at height 0.2, so the stew's 0.29 stays inside it. The bits sit
 * slightly higher to show above the surface, and 2.1 radians between them is about a third of a
 * turn.
 */
const bowl = (stew: Ramp, tone: number, bits: readonly Ramp[]): Part[] => [
  turned(
    FOOT,
    [
      [0, 0.14],
      [0.04, 0.17],
      [0.2, 0.32],
      [0.23, 0.33],
    ],
    DARK_WOOD,
  ),
  ball(FOOT.move(0, 0.2, 0), [0.29, 0.03, 0.29], { ramp: stew, tone, shine: 0.4 }),
  ...bits.map((ramp, n) =>
    ball(FOOT.move(Math.sin(n * 2.1) * 0.14, 0.23, Math.cos(n * 2.1) * 0.14), [0.07, 0.04, 0.05], {
      ramp,
      tone: 7,
    }),
  ),
];
/**
 * The head points to positive x. The tail starts at -0.32, inside the body's reach of 0.36, so no
 * gap shows.
 */
const fish = (ramp: Ramp, tone: number): Part[] => [
  ball(FOOT, [0.36, 0.13, 0.07], { ramp, tone, grain: 'scales', shine: 0.8 }),
  plate([-0.32, 0, 0], [-0.5, 0.15, 0], [-0.48, -0.14, 0], 0.014, { ramp, tone: tone - 2 }),
  plate([0, 0.1, 0], [-0.16, 0.2, 0], [-0.18, 0.09, 0], 0.012, { ramp, tone: tone - 2 }),
  ball(FOOT.move(0.26, 0.03, 0.055), 0.022, { ramp: RAMP.dark, tone: 2 }),
];
const fruit = (ramp: Ramp, tone: number): Part[] => [
  ball(FOOT, [0.24, 0.23, 0.24], { ramp, tone, grain: 'stone', shine: 0.4 }),
  ball(FOOT.move(0.02, 0.22, 0.02), 0.026, { ramp: RAMP.grass, tone: 6 }),
];

/**
 * Built once when the module loads and handed out at each call, so callers must not alter it.
 */
const HANDLE = limb([0.16, 0, 0], [0.44, 0, 0], 0.036, 0.044, DARK_WOOD);

/**
 * Entries are functions, so the shapes inside them are built only on request. Each wood yields two
 * names, such as "Pine Log" and "Pine Plank"; a later entry with the same name would replace the
 * generated one.
 */
const table: Record<string, () => readonly Part[]> = {
  ...Object.fromEntries(
    Object.entries(WOODS).flatMap(([wood, colours]) => [
      [`${wood} Log`, () => log(colours)],
      [`${wood} Plank`, () => planks(colours)],
    ]),
  ),
  Heartwood: () => [
    turned(
      FOOT.roll(-1.1),
      [
        [0, 0.1],
        [0.5, 0.09],
      ],
      {
        ramp: RAMP.brick,
        tone: 6,
        grain: 'wood',
        shine: 0.4,
      },
    ),
  ],
  Charcoal: () => ore(RAMP.dark, 6),
  'Raw Stone': () => [box(FOOT.yaw(0.4).roll(0.2), [0.28, 0.2, 0.22], STONE, 0.1)],
  'Cut Stone': () => [box(FOOT, [0.3, 0.17, 0.2], { ...STONE, tone: 9 }, 0.012)],
  // The heap's centre lies just above the rim at 0.26, so it bulges out of the tub. Spreading
  // `STONE` changes the tone without touching the shared material.
  Mortar: () => [
    turned(
      FOOT,
      [
        [0, 0.22],
        [0.26, 0.26],
      ],
      DARK_WOOD,
    ),
    ball(FOOT.move(0, 0.27, 0), [0.23, 0.07, 0.23], { ...STONE, tone: 10 }),
  ],
  Moonstone: () => ore(RAMP.steel, 8, RAMP.teal),
  'Dwarven Scrap': () => ore(RAMP.tan, 6, RAMP.gold),
  'Mithril Ore': () => ore(RAMP.stone, 7, RAMP.steel),
  'Adamantium Ore': () => ore(RAMP.dark, 8, RAMP.teal),
  'Ebony Ore': () => ore(RAMP.dark, 4, RAMP.plum),
  Orichalcum: () => ore(RAMP.olive, 5, RAMP.grass),
  'Iron Bar': () => ingot(RAMP.stone, 7),
  'Steel Bar': () => ingot(RAMP.steel, 9),
  'Elven Bar': () => ingot(RAMP.teal, 9),
  'Dwarven Bar': () => ingot(RAMP.tan, 8),
  'Mithril Bar': () => ingot(RAMP.steel, 12),
  'Adamantium Bar': () => ingot(RAMP.teal, 5),
  'Ebony Bar': () => ingot(RAMP.dark, 5),
  'Orcish Bar': () => ingot(RAMP.olive, 6),
  'Bat Hide': () => pelt(fur(RAMP.dark, 7)),
  'Scorpion Chitin': () => scales(RAMP.brick, 5),
  'Slaughterfish Scales': () => scales(RAMP.teal, 8),
  'Dreugh Shell': () => scales(RAMP.plum, 6),
  'Rat Leather': () => leather(RAMP.tan, 7),
  'Bat Leather': () => leather(RAMP.dark, 7),
  'Bear Leather': () => leather(RAMP.wood, 5),
  'Tiger Leather': () => leather(RAMP.gold, 6),
  'Linen Cloth': () => bolt(RAMP.cream, 11),
  'Wool Cloth': () => bolt(RAMP.red, 5),
  'Silk Cloth': () => bolt(RAMP.plum, 9),
  'Raw Fish': () => fish(RAMP.steel, 9),
  'Raw Meat': () => [
    box(FOOT, [0.3, 0.09, 0.2], { ramp: RAMP.red, tone: 7, grain: 'hide', shine: 0.4 }, 0.08),
    box(FOOT.move(0, 0, -0.19), [0.28, 0.08, 0.03], { ramp: RAMP.cream, tone: 10 }, 0.03),
  ],
  // The stem ends at 0.1, above the cap's lower edge at 0.06, which hides the joint.
  Mushroom: () => [
    limb([0, -0.2, 0], [0, 0.1, 0], 0.08, 0.07, { ramp: RAMP.cream, tone: 11 }),
    turned(
      FOOT,
      [
        [0.06, 0.3],
        [0.14, 0.28],
        [0.26, 0.16],
        [0.3, 0.02],
      ],
      { ramp: RAMP.wood, tone: 7 },
    ),
  ],
  Egg: () => [ball(FOOT, [0.19, 0.26, 0.19], { ramp: RAMP.cream, tone: 12, shine: 0.3 })],
  Orange: () => fruit(RAMP.gold, 7),
  'Grilled Fish': () => [limb([-0.5, 0, 0], [0.55, 0, 0], 0.014, 0.014, DARK_WOOD), ...fish(RAMP.wood, 6.5)],
  "Hunter's Stew": () => bowl(RAMP.brick, 5, [RAMP.wood, RAMP.grass, RAMP.gold]),
  "Fisherman's Supper": () => bowl(RAMP.cream, 9, [RAMP.steel, RAMP.grass, RAMP.steel]),
  'Orchard Pie': () => [
    turned(
      FOOT,
      [
        [0, 0.26],
        [0.1, 0.34],
        [0.13, 0.33],
        [0.18, 0.2],
        [0.2, 0.01],
      ],
      {
        ramp: RAMP.straw,
        tone: 8,
        // The sine of three times the angle is zero every 60 degrees, giving six slits, each about
        // 7 degrees wide. At 30 degrees it is 1, so the crust stays plain. The height limit keeps
        // the slits off the side.
        paint: (x, y, z) =>
          y > 0.12 && Math.abs(Math.sin(Math.atan2(z, x) * 3)) < 0.18
            ? { ramp: RAMP.brick, tone: 5 }
            : undefined,
      },
    ),
  ],
  'Hearth Feast': () => [
    ...bowl(RAMP.wood, 6, [RAMP.brick, RAMP.gold, RAMP.grass, RAMP.red]),
    ball(FOOT.move(0, 0.3, 0), [0.17, 0.12, 0.13], { ramp: RAMP.tan, tone: 6, shine: 0.5 }),
  ],
  'Skinning Knife': () => [
    HANDLE,
    limb([0.16, 0, 0], [-0.34, 0.07, 0], 0.07, 0.012, STEEL, { flat: 0.16, front: [0, 0, 1] }),
  ],
  // The order of the points matters: the profile climbs the outside to the rim at 0.09, then comes
  // back down inside to 0.03, which hollows the pan.
  Skillet: () => [
    turned(
      FOOT,
      [
        [0, 0.24],
        [0.02, 0.26],
        [0.08, 0.3],
        [0.09, 0.28],
        [0.03, 0.24],
      ],
      DARK_STEEL,
    ),
    limb([0.28, 0.06, 0], [0.68, 0.12, 0], 0.026, 0.03, DARK_STEEL),
  ],
};

/**
 * A name without an entry gives undefined, so check before calling.
 */
export const WORKED: Readonly<Record<string, () => readonly Part[]>> = table;
