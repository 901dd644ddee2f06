/** Household goods, tools, food and containers, as inventory icons. */

import { weapon } from '../figures/arms';
import {
  BRONZE,
  cloth,
  DARK_LEATHER,
  DARK_STEEL,
  DARK_WOOD,
  GOLD,
  glowing,
  LEATHER,
  LINEN,
  PALE_LEATHER,
  STEEL,
  trimmed,
  WOOD,
} from '../figures/materials';
import { RAMP, type Ramp } from '../palette';
import { Frame } from '../solids/frame';
import { ball, blend, box, limb, type Material, type Part, plate, ring, turned } from '../solids/solid';
import { candle, cheese, coins, flame, loaf } from '../things/household';
import { basket, bottle, chest, jug, sack } from '../things/vessels';

/**
 * Builds the solid models of everyday goods, keyed by item name. `modelOf` looks a name up here
 * when it is no weapon, no clothing and not in `NATURAL`, and passes the item's look number. The
 * parts that come back are then fitted to a common size by the painters, so proportions within a
 * model matter more than its absolute measures. Helpers at the top hold shapes that several goods
 * share, and larger shapes such as bottles, chests and sacks come from the vessel and household
 * modules.
 */
const FOOT = new Frame([0, 0, 0]);
/**
 * Also the base for the soap bubbles, which copy it with a lighter tone.
 */
const GLASS: Material = { ramp: RAMP.teal, tone: 10, shine: 0.9 };
/**
 * The size stays at 0.7, so these bottles differ only in colour and roundness.
 */
const flask = (ramp: Ramp, round = 0.32): Part[] => bottle(FOOT, 0.7, ramp, round);

/** Potions: eight colours in four bottles. */
const POTIONS: readonly (readonly [Ramp, number])[] = [
  [RAMP.red, 0.32],
  [RAMP.blue, 0.24],
  [RAMP.grass, 0.36],
  [RAMP.gold, 0.2],
  [RAMP.plum, 0.32],
  [RAMP.teal, 0.24],
  [RAMP.cream, 0.36],
  [RAMP.dark, 0.2],
];

/**
 * Four rings climb by 1.7 times the thickness, and every second one is shifted by 0.02 so that the
 * stack looks hand-laid. At a thickness of 0.04 they lie at heights 0, 0.068, 0.136 and 0.204.
 */
const coil = (material: Material, thick: number): Part[] =>
  [0, 1, 2, 3].flatMap((n) => [ring(FOOT.move((n & 1) * 0.02, n * thick * 1.7, 0), 0.26, thick, material)]);
/**
 * Box sizes are half extents: each layer is 0.084 high and the step is 0.085, so a thin seam stays
 * visible between them. The half widths shrink upwards from 0.32 to 0.305 and 0.29.
 */
const folded = (material: Material): Part[] =>
  [0, 1, 2].map((n) => box(FOOT.move(0, n * 0.085, 0), [0.32 - n * 0.015, 0.042, 0.24], material, 0.035));
/**
 * The two straps have a radius of 0.165 against 0.15 for the roll. With an equal or smaller radius
 * they would vanish inside it.
 */
const rolled = (material: Material): Part[] => [
  limb([-0.34, 0, 0], [0.34, 0, 0], 0.15, 0.15, material),
  ...[-0.18, 0.18].map((x) => limb([x - 0.015, 0, 0], [x + 0.015, 0, 0], 0.165, 0.165, LEATHER)),
];
/**
 * The stem starts at 0.18, inside the ball whose top is at 0.22, so no gap shows. The leaf
 * branches off the stem and is flattened with its broad side up. Ramp and tone colour only the
 * ball.
 */
const fruit = (ramp: Ramp, tone: number): Part[] => [
  ball(FOOT, [0.24, 0.22, 0.24], { ramp, tone, shine: 0.6 }),
  limb([0, 0.18, 0], [0.03, 0.32, 0], 0.014, 0.012, DARK_WOOD),
  limb(
    [0.02, 0.26, 0],
    [0.15, 0.32, 0],
    0.012,
    0.012,
    { ramp: RAMP.grass, tone: 8 },
    { swell: 0.03, flat: 0.4, front: [0, 1, 0] },
  ),
];
/**
 * Built once and returned by every call, so users must not change the parts in place. The tail
 * begins at -0.3, inside a body that ends at -0.34, and the single eye sits on the side of
 * positive z.
 */
const fish: Part[] = [
  ball(FOOT, [0.34, 0.13, 0.07], { ramp: RAMP.tan, tone: 7, grain: 'scales', shine: 0.5 }),
  plate([-0.3, 0, 0], [-0.48, 0.14, 0], [-0.46, -0.14, 0], 0.014, { ramp: RAMP.tan, tone: 5 }),
  ball(FOOT.move(0.24, 0.03, 0.055), 0.022, { ramp: RAMP.dark, tone: 2 }),
];
/**
 * The blend melts the thick end and the shank into one surface. The bone is a separate part, so
 * its linen colour keeps a sharp edge; it starts just inside the shank, which ends at -0.26.
 */
const meat: Part[] = [
  blend(
    0.08,
    ball(FOOT.move(0.1, 0, 0), [0.22, 0.17, 0.12], { ramp: RAMP.brick, tone: 5, grain: 'hide' }),
    limb([0, 0, 0], [-0.26, -0.1, 0], 0.09, 0.04, { ramp: RAMP.brick, tone: 5, grain: 'hide' }),
  ),
  limb([-0.24, -0.09, 0], [-0.42, -0.16, 0], 0.032, 0.028, LINEN),
];

/**
 * Keys must match the template names letter for letter, since a name found in no table makes
 * `modelOf` throw. Entries are functions, so their shapes are put together only when an item is
 * painted. An entry that takes no look gives the same model for every variant.
 */
const table: Record<string, (look: number) => readonly Part[]> = {
  'Gold Pieces': () => coins(FOOT, 0.26, 9),
  // The remainder keeps any look of 0 or more within the list: look 9 gives entry 1, the blue
  // bottle with a roundness of 0.24. The spread hands the pair to `flask` as colour and roundness.
  Potion: (look) => flask(...POTIONS[look % POTIONS.length]!),
  // Profiles for `turned` are pairs of height and radius, from the bottom up. The sticks start at
  // 0.08, below the upper edge of the holder at 0.1, and fan out: one at x = 0.04 ends at 0.104.
  Incense: () => [
    turned(
      FOOT,
      [
        [0, 0.12],
        [0.04, 0.16],
        [0.1, 0.05],
      ],
      BRONZE,
    ),
    ...[-0.04, 0, 0.04].map((x) =>
      limb([x, 0.08, 0], [x * 2.6, 0.6, 0], 0.013, 0.011, { ramp: RAMP.brick, tone: 5 }),
    ),
  ],
  'Anointing Oil': () => flask(RAMP.gold, 0.22),
  'Pure Water': () => flask(RAMP.teal, 0.34),
  'Rain Water': () => flask(RAMP.steel, 0.3),
  'Elixir Vitae': () => flask(RAMP.red, 0.22),
  'Holy Water': () => flask(RAMP.steel, 0.22),
  Indulcet: () => [ball(FOOT, [0.3, 0.16, 0.22], { ramp: RAMP.cream, tone: 12, grain: 'stone' })],
  // Steps of 2.4 radians spread the five balls without a visible pattern, and odd ones sit 0.1
  // higher. Being a formula and not a random choice, it gives the same heap each time.
  Sursum: () =>
    [0, 1, 2, 3, 4].map((n) =>
      ball(FOOT.move(Math.sin(n * 2.4) * 0.18, (n & 1) * 0.1, Math.cos(n * 2.4) * 0.14), 0.09, {
        ramp: RAMP.plum,
        tone: 7,
        shine: 0.4,
      }),
    ),
  'Quaesto Vil': () => flask(RAMP.olive, 0.24),
  // Each piece lies 0.04 above the last, less than its full height of 0.1, so the pieces sink into
  // each other and form one heap. The yaw grows by a radian a piece to keep their edges from
  // lining up.
  Aegrotat: () =>
    [0, 1, 2, 3].map((n) =>
      box(
        FOOT.move(Math.sin(n * 1.9) * 0.14, n * 0.04, Math.cos(n * 1.9) * 0.1).yaw(n),
        [0.13, 0.05, 0.08],
        { ramp: RAMP.wood, tone: 4, shine: 0.4 },
        0.03,
      ),
    ),
  'Glass Jar': () => [
    turned(
      FOOT,
      [
        [0, 0.2],
        [0.4, 0.22],
        [0.5, 0.16],
      ],
      GLASS,
    ),
    turned(
      FOOT,
      [
        [0.5, 0.17],
        [0.56, 0.17],
      ],
      DARK_WOOD,
    ),
  ],
  Decanter: () => bottle(FOOT, 0.7, RAMP.brick, 0.34),
  'Clay Jug': () => jug(FOOT, 0.6),
  'Small Sack': () => sack(FOOT, 0.45),
  // The copy keeps the other properties of linen and changes only its colour.
  Oats: () => sack(FOOT, 0.5, { ...LINEN, ramp: RAMP.straw, tone: 8 }),
  /** A chest with a hammer on it. */
  'Wagon Repair Kit': () => [
    ...chest(FOOT),
    limb([-0.3, 0.54, 0], [0.3, 0.54, 0], 0.035, 0.035, DARK_WOOD),
    box(FOOT.move(0.3, 0.54, 0), [0.07, 0.12, 0.07], STEEL, 0.02),
  ],
  'Large Sack': () => sack(FOOT, 0.7, { ...LINEN, ramp: RAMP.olive, tone: 8 }),
  // The shafts begin at 0.1, inside the case that ends at 0.16, and spread from 0.05 to 0.08 off
  // the middle. Their radius grows from 0.012 to 0.03, which makes the upper ends look feathered.
  Quiver: () => [
    limb([0, -0.3, 0], [0, 0.16, 0], 0.1, 0.13, LEATHER),
    ...[-0.05, 0, 0.05].map((x) =>
      limb([x, 0.1, 0], [x * 1.6, 0.42, 0], 0.012, 0.03, { ramp: RAMP.red, tone: 7 }),
    ),
  ],
  // The flap reaches z = 0.17, in front of the bag's 0.14, and the clasp sits in front of that.
  // The roll on top has its lowest point at 0.24, a little inside the bag's top at 0.28, so it
  // doesn't float.
  Backpack: () => [
    box(FOOT, [0.26, 0.28, 0.14], LEATHER, 0.09),
    box(FOOT.move(0, 0.13, 0.08), [0.25, 0.14, 0.09], DARK_LEATHER, 0.06),
    ball(FOOT.move(0, 0.02, 0.18), 0.03, GOLD),
    limb([-0.26, 0.32, 0], [0.26, 0.32, 0], 0.08, 0.08, cloth(RAMP.olive, 6)),
  ],
  'Small Chest': () => chest(FOOT),
  // The candle stands at 0.38, the last height of the profile. Change both together.
  Candlestick: () => [
    turned(
      FOOT,
      [
        [0, 0.18],
        [0.04, 0.16],
        [0.08, 0.04],
        [0.34, 0.035],
        [0.38, 0.08],
      ],
      GOLD,
    ),
    ...candle(FOOT.move(0, 0.38, 0), 0.24, null),
  ],
  'Pewter Mug': () => [
    turned(
      FOOT,
      [
        [0, 0.17],
        [0.04, 0.15],
        [0.4, 0.17],
      ],
      STEEL,
    ),
    ring(FOOT.move(0.2, 0.2, 0).pitch(Math.PI / 2), 0.11, 0.025, STEEL),
  ],
  'Wooden Bowl': () => [
    turned(
      FOOT,
      [
        [0, 0.12],
        [0.04, 0.14],
        [0.16, 0.3],
        [0.2, 0.32],
      ],
      WOOD,
    ),
    ball(FOOT.move(0, 0.2, 0), [0.28, 0.02, 0.28], { ...DARK_WOOD, tone: 3.4 }),
  ],
  'Drinking Horn': () => [
    limb([0.26, 0.3, 0], [0.04, -0.06, 0], 0.13, 0.08, { ramp: RAMP.tan, tone: 7 }),
    limb([0.04, -0.06, 0], [-0.36, -0.08, 0], 0.08, 0.015, { ramp: RAMP.tan, tone: 6 }),
    limb([0.29, 0.35, 0], [0.25, 0.29, 0], 0.14, 0.135, GOLD),
  ],
  'Iron Pot': () => [
    turned(
      FOOT,
      [
        [0, 0.16],
        [0.08, 0.26],
        [0.28, 0.28],
        [0.36, 0.24],
        [0.4, 0.27],
      ],
      DARK_STEEL,
    ),
    ring(FOOT.move(0, 0.4, 0).pitch(Math.PI / 2), 0.25, 0.018, DARK_STEEL),
  ],
  Ladle: () => weapon('ladle', FOOT),
  // The posts stand a third of a turn apart at radius 0.18, between the glass at 0.17 and the edge
  // of the boards at 0.2. They end at 0.56, inside the upper board, which spans 0.54 to 0.58.
  Hourglass: () => [
    turned(
      FOOT,
      [
        [0.03, 0.17],
        [0.14, 0.16],
        [0.28, 0.025],
        [0.42, 0.16],
        [0.53, 0.17],
      ],
      {
        ...GLASS,
        // The sand is only a colour on the glass: a heap below 0.12 and a rest just above the neck
        // at 0.28. A point at height 0.32 turns straw, while one at 0.2 returns undefined and
        // keeps the glass.
        paint: (_x, y) => (y < 0.12 || (y > 0.28 && y < 0.36) ? { ramp: RAMP.straw, tone: 10 } : undefined),
      },
    ),
    ...[0, 0.54].map((y) =>
      turned(
        FOOT,
        [
          [y, 0.2],
          [y + 0.04, 0.2],
        ],
        WOOD,
      ),
    ),
    ...[0, 2.1, 4.2].map((turn) =>
      limb(
        [Math.sin(turn) * 0.18, 0, Math.cos(turn) * 0.18],
        [Math.sin(turn) * 0.18, 0.56, Math.cos(turn) * 0.18],
        0.016,
        0.016,
        WOOD,
      ),
    ),
  ],
  'Bone Dice': () =>
    [
      [-0.15, 0.3],
      [0.16, -0.4],
    ].map(([x, turn]) =>
      box(
        FOOT.move(x!, 0, x! * 0.5).yaw(turn!),
        [0.12, 0.12, 0.12],
        trimmed({ ramp: RAMP.cream, tone: 12 }, RAMP.dark, 3, (a, b, c) =>
          [
            [a, b, c],
            [b, c, a],
            [c, a, b],
          ].some(
            ([u, v, w]) =>
              Math.abs(w!) > 0.115 && Math.hypot(Math.abs(u!) - 0.055, Math.abs(v!) - 0.055) < 0.022,
          ),
        ),
        0.02,
      ),
    ),
  'Wooden Flute': () => [
    limb([-0.4, 0, 0], [0.4, 0, 0], 0.035, 0.032, WOOD),
    ...[-0.2, -0.08, 0.04, 0.16, 0.28].map((x) =>
      ball(FOOT.move(x, 0.02, 0.024), 0.014, { ramp: RAMP.dark, tone: 1 }),
    ),
  ],
  // Only the first part of the held torch is used, so this relies on the order in which `weapon`
  // returns its parts. A dark cloth head is put on in place of the rest.
  Torch: () =>
    weapon('torch', FOOT)
      .slice(0, 1)
      .concat(limb([0, 0.26, 0], [0, 0.42, 0], 0.045, 0.05, cloth(RAMP.dark, 7))),
  // The four bars stand a quarter turn apart at radius 0.14, outside the bright body at 0.12. They
  // run from 0.04 to 0.35 and so dip into both the base and the roof.
  Lantern: () => [
    turned(
      FOOT,
      [
        [0, 0.16],
        [0.05, 0.16],
      ],
      DARK_STEEL,
    ),
    turned(
      FOOT,
      [
        [0.05, 0.12],
        [0.34, 0.12],
      ],
      { ramp: RAMP.gold, tone: 10, shading: 0.5 },
    ),
    ...[0, 1, 2, 3].map((n) =>
      limb(
        [Math.sin(n * 1.57) * 0.14, 0.04, Math.cos(n * 1.57) * 0.14],
        [Math.sin(n * 1.57) * 0.14, 0.35, Math.cos(n * 1.57) * 0.14],
        0.014,
        0.014,
        DARK_STEEL,
      ),
    ),
    turned(
      FOOT,
      [
        [0.34, 0.17],
        [0.46, 0.06],
      ],
      DARK_STEEL,
    ),
    ring(FOOT.move(0, 0.55, 0).pitch(Math.PI / 2), 0.08, 0.012, STEEL),
  ],
  Bandage: () => [
    limb([-0.14, 0, 0], [0.14, 0, 0], 0.16, 0.16, { ...LINEN, tone: 12 }),
    box(FOOT.move(0.02, -0.15, 0.14), [0.14, 0.012, 0.2], LINEN, 0.006),
    ball(FOOT.move(0.15, 0, 0), [0.02, 0.09, 0.09], { ...LINEN, tone: 9 }),
  ],
  Candle: () => candle(FOOT, 0.6, null),
  'Temple Candle': () => [...candle(FOOT, 0.6, 0.2), ring(FOOT.move(0, 0.2, 0), 0.085, 0.016, GOLD)],
  'Quill and Ink': () => [
    turned(
      FOOT,
      [
        [0, 0.14],
        [0.14, 0.16],
        [0.2, 0.07],
        [0.26, 0.08],
      ],
      { ramp: RAMP.blue, tone: 5, shine: 0.8 },
    ),
    limb(
      [0.02, 0.2, 0],
      [0.22, 0.74, 0],
      0.012,
      0.02,
      { ramp: RAMP.cream, tone: 12 },
      { swell: 0.05, at: 0.7, flat: 0.3, front: [0, 0, 1] },
    ),
  ],
  Rope: () => coil({ ramp: RAMP.straw, tone: 7.5, grain: 'scales' }, 0.04),
  // Bedroll and tent share one shape and differ only in the colour of the cloth.
  Bedroll: () => rolled(cloth(RAMP.olive, 6)),
  Tent: () => rolled(cloth(RAMP.tan, 7)),
  'Wool Blanket': () => folded(cloth(RAMP.red, 5)),
  "Baby's Blanket": () => folded(cloth(RAMP.teal, 9)),
  // The neck leans to x = 0.03, and the ring at its mouth has to follow that shift.
  Waterskin: () => [
    ball(FOOT, [0.22, 0.28, 0.12], PALE_LEATHER),
    limb([0, 0.24, 0], [0.03, 0.38, 0], 0.06, 0.045, DARK_LEATHER),
    ring(FOOT.move(0.03, 0.4, 0), 0.04, 0.014, WOOD),
  ],
  Bread: () => loaf(FOOT),
  Cheese: () => cheese(FOOT),
  Apple: () => fruit(RAMP.red, 7),
  'Dried Meat': () => meat,
  'Lamp Oil': () => bottle(FOOT, 0.6, RAMP.straw, 0.3),
  'Smoked Fish': () => fish,
  'Bottle of Ale': () => bottle(FOOT, 0.7, RAMP.wood, 0.2),
  'Bottle of Wine': () => bottle(FOOT, 0.8, RAMP.grass, 0.17),
  'Fishing-Net': () => [
    ball(FOOT, [0.36, 0.18, 0.26], {
      ramp: RAMP.straw,
      tone: 7,
      // Two sets of diagonal stripes, 1/15 apart, cross to form the mesh; where both tests hold
      // there is a dark hole, elsewhere straw cord. At x = z = 0.03 and y = 0 both fractions are
      // 0.45, which is a hole; at the origin both are 0, which is cord. Adding 3 keeps the sums
      // positive, because the remainder of a negative number would be negative and shift the
      // pattern.
      paint: (x, y, z) =>
        Math.abs((((x + y + 3) * 15) % 1) - 0.5) < 0.32 && Math.abs((((z - y + 3) * 15) % 1) - 0.5) < 0.32
          ? { ramp: RAMP.wood, tone: 3 }
          : undefined,
    }),
    ...[0, 1, 2, 3].map((n) =>
      ball(FOOT.move(Math.sin(n * 1.6) * 0.36, -0.06, Math.cos(n * 1.6) * 0.26), 0.05, WOOD),
    ),
  ],
  Basket: () => basket(FOOT, 0.5),
  Whetstone: () => [box(FOOT, [0.34, 0.07, 0.12], { ramp: RAMP.stone, tone: 7, grain: 'stone' }, 0.03)],
  // The glowing ball reaches 0.23, above the stone's top at 0.2. A taller stone would swallow it.
  Waystone: () => [
    ball(FOOT, [0.32, 0.2, 0.26], { ramp: RAMP.stone, tone: 6, shine: 0.4 }),
    ring(FOOT.move(0, 0.13, 0), 0.17, 0.03, glowing(RAMP.teal, 12)),
    ball(FOOT.move(0, 0.18, 0), 0.05, glowing(RAMP.teal, 14)),
  ],
  // Only x and y are read from each triple, as every log runs along z from -0.32 to 0.32. The
  // upper log lies about 0.233 from the lower two, so logs with a radius of 0.11 almost touch.
  Firewood: () =>
    [
      [-0.12, 0, 0],
      [0.12, 0, 0],
      [0, 0.2, 0],
    ].map(([x, y]) => limb([x!, y!, -0.32], [x!, y!, 0.32], 0.11, 0.1, WOOD)),
  // Rings lie flat unless pitched by a quarter turn, which here turns the handle to face the
  // viewer. Its centre at -0.42 plus its radius of 0.06 meets the shaft's start at -0.36.
  Lockpick: () => [
    limb([-0.36, 0, 0], [0.26, 0, 0], 0.02, 0.014, STEEL),
    limb([0.26, 0, 0], [0.34, 0.08, 0], 0.014, 0.01, STEEL),
    ring(FOOT.move(-0.42, 0, 0).pitch(Math.PI / 2), 0.06, 0.018, STEEL),
  ],
  'Hand Mirror': () => [
    ball(FOOT.move(0, 0.2, 0), [0.22, 0.26, 0.03], GOLD),
    ball(FOOT.move(0, 0.2, 0.025), [0.17, 0.21, 0.014], { ramp: RAMP.steel, tone: 12, shine: 1 }),
    limb([0, -0.04, 0], [0, -0.38, 0], 0.03, 0.04, GOLD),
  ],
  // Nine teeth in steps of 0.065 run from -0.26 to 0.26, within the bar's half width of 0.3.
  // Another number of teeth needs another step. They begin at 0.08, inside the bar, whose lower
  // edge is at 0.06.
  Comb: () => [
    box(FOOT.move(0, 0.12, 0), [0.3, 0.06, 0.02], { ramp: RAMP.cream, tone: 10 }, 0.02),
    ...Array.from({ length: 9 }, (_, n) =>
      limb([-0.26 + n * 0.065, 0.08, 0], [-0.26 + n * 0.065, -0.14, 0], 0.014, 0.009, {
        ramp: RAMP.cream,
        tone: 10,
      }),
    ),
  ],
  'Playing Cards': () =>
    [-0.35, 0, 0.35].map((turn, n) =>
      box(
        FOOT.move(turn * 0.5, n * 0.004, n * 0.03).roll(turn),
        [0.15, 0.23, 0.008],
        trimmed(
          { ramp: RAMP.cream, tone: 12 },
          n === 1 ? RAMP.dark : RAMP.red,
          n === 1 ? 3 : 7,
          (x, y) => Math.abs(x) + Math.abs(y) < 0.07 || Math.abs(Math.abs(x) + Math.abs(y) - 0.27) < 0.012,
        ),
        0.005,
      ),
    ),
  Soap: () => [
    box(FOOT, [0.22, 0.08, 0.14], { ramp: RAMP.cream, tone: 12, shine: 0.3 }, 0.07),
    ball(FOOT.move(0.2, 0.1, 0.05), 0.05, { ...GLASS, tone: 12 }),
    ball(FOOT.move(0.26, 0.18, 0), 0.032, { ...GLASS, tone: 12 }),
  ],
  'Bell Jar': () => [
    turned(
      FOOT,
      [
        [0, 0.28],
        [0.05, 0.28],
      ],
      DARK_WOOD,
    ),
    turned(
      FOOT.move(0, 0.05, 0),
      [
        [0, 0.23],
        [0.3, 0.23],
        [0.46, 0.14],
        [0.5, 0.03],
      ],
      GLASS,
    ),
    ball(FOOT.move(0, 0.58, 0), 0.035, GOLD),
  ],
  // The flame starts at height 0, just above the top of the stone at -0.01.
  Tinderbox: () => [
    box(FOOT, [0.2, 0.09, 0.14], BRONZE, 0.03),
    box(
      FOOT.move(0.28, -0.05, 0.06).yaw(0.5),
      [0.07, 0.04, 0.04],
      { ramp: RAMP.dark, tone: 8, grain: 'stone' },
      0.01,
    ),
    ...flame(FOOT.move(0.3, 0, 0.06), 0.16, 0.3),
  ],
  // The wheels stand at 0.29 to either side, clear of the box's half depth of 0.26. Each limb in a
  // wheel is a full diameter, so three of them, about 60 degrees apart, make six spokes. The two
  // shafts start inside the box, which ends at 0.5.
  Cart: () => [
    box(FOOT, [0.5, 0.12, 0.26], WOOD, 0.02),
    ...[0.29, -0.29].flatMap((z) => [
      ring(FOOT.move(0, -0.12, z).pitch(Math.PI / 2), 0.2, 0.025, DARK_WOOD),
      ...[0, 1, 2].map((n) =>
        limb(
          [Math.cos(n * 1.05) * 0.2, -0.12 + Math.sin(n * 1.05) * 0.2, z],
          [-Math.cos(n * 1.05) * 0.2, -0.12 - Math.sin(n * 1.05) * 0.2, z],
          0.014,
          0.014,
          WOOD,
        ),
      ),
    ]),
    ...[0.12, -0.12].map((z) => limb([0.45, -0.04, z], [0.95, -0.14, z], 0.02, 0.016, WOOD)),
  ],
  'Mantella Crux': () => [
    ball(FOOT, [0.24, 0.34, 0.24], glowing(RAMP.grass, 11)),
    ...[0, 1, 2, 3].map((n) =>
      limb(
        [Math.sin(n * 1.57) * 0.28, -0.3, Math.cos(n * 1.57) * 0.28],
        [Math.sin(n * 1.57) * 0.2, 0.34, Math.cos(n * 1.57) * 0.2],
        0.04,
        0.012,
        GOLD,
      ),
    ),
  ],
};

/**
 * The same object under a read-only type. A name that isn't in it gives undefined although the
 * type doesn't say so, hence the optional call in `modelOf`.
 */
export const GOODS: Readonly<Record<string, (look: number) => readonly Part[]>> = table;
