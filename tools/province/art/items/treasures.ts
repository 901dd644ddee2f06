/** Jewellery, religious items, papers, books, paintings and quest items. */

import { HORSE } from '../figures/animals';
import { beastModel } from '../figures/beast';
import {
  BONE,
  BRONZE,
  cloth,
  DARK_STEEL,
  DARK_WOOD,
  GOLD,
  glowing,
  LEATHER,
  LINEN,
  STEEL,
  trimmed,
} from '../figures/materials';
import { RAMP, type Ramp } from '../palette';
import { Frame } from '../solids/frame';
import { noise3 } from '../solids/grains';
import { ball, box, limb, type Material, type Part, plate, ring, turned } from '../solids/solid';
import { telescope } from '../things/furniture';
import { boneHeap, book, skull } from '../things/household';
import { chest } from '../things/vessels';

const FOOT = new Frame([0, 0, 0]);
/**
 * Turned shapes and rings have their axis along the frame's y. This frame tips that axis towards
 * the viewer, so rings and discs show their face. A `paint` on such a part therefore draws in x
 * and z, with y as depth.
 */
const FACING = FOOT.pitch(Math.PI / 2);
/**
 * A lighter copy; the shared STEEL keeps its own tone.
 */
const SILVER: Material = { ...STEEL, tone: 11 };
/**
 * The order matters, because `look` picks from it. Amulet and Ring wrap around at 6, but Bracelet
 * reads up to look + 1 and Mark reads look + 2 without wrapping, so their looks must not exceed 4
 * and 3.
 */
const JEWELS: readonly Ramp[] = [RAMP.red, RAMP.blue, RAMP.grass, RAMP.plum, RAMP.teal, RAMP.gold];
const stone = (ramp: Ramp): Material => ({ ramp, tone: 8.5, shine: 1 });
/**
 * Odd looks are silver and even ones gold.
 */
const metalOf = (look: number): Material => (look & 1 ? SILVER : GOLD);

/**
 * Without a jewel the setting is left out too, which leaves a plain hoop. The setting ends at y
 * 0.3 and the jewel is centred at 0.34, so its lower part sinks into the metal.
 */
const finger = (metal: Material, jewel?: Material, size = 0.085): Part[] => [
  ring(FACING, 0.24, 0.045, metal),
  ...(jewel
    ? [
        turned(
          FOOT.move(0, 0.26, 0),
          [
            [-0.02, 0.07],
            [0.04, 0.09],
          ],
          metal,
        ),
        ball(FOOT.move(0, 0.34, 0), [size, size * 0.85, size], jewel),
      ]
    : []),
];
const pendant = (chain: Material, body: readonly Part[]): Part[] => [
  ...Array.from({ length: 15 }, (_, n) => {
    // Half steps make the chain symmetrical: bead 0 is at about -2.15 radians, bead 7 at 0 on top
    // and bead 14 at +2.15. That is short of a full circle, so a gap remains below, where the body
    // hangs.
    const turn = ((n + 0.5) / 15 - 0.5) * 4.6;
    return ball(FOOT.move(Math.sin(turn) * 0.27, 0.3 + Math.cos(turn) * 0.3, 0), 0.026, chain);
  }),
  ...body,
];
/**
 * The dark disc at the rim makes the band look hollow; its radius of 0.25 leaves an edge of metal
 * around it. Jewels are centred on the front: three of them get x -0.14, 0 and 0.14, and the outer
 * two move back by 0.05 to follow the curve. An empty list gives a plain band.
 */
const band = (metal: Material, tall: number, jewels: readonly Ramp[]): Part[] => [
  turned(
    FOOT,
    [
      [0, 0.28],
      [tall, 0.3],
    ],
    metal,
  ),
  ball(FOOT.move(0, tall, 0), [0.25, 0.012, 0.25], { ramp: RAMP.dark, tone: 2 }),
  ...jewels.map((ramp, n) =>
    ball(
      FOOT.move(
        (n - (jewels.length - 1) / 2) * 0.14,
        tall * 0.5,
        0.29 - Math.abs(n - (jewels.length - 1) / 2) * 0.05,
      ),
      0.045,
      stone(ramp),
    ),
  ),
];

/** A sheet of paper. `drawing` is true where there is ink. */
const sheet = (drawing: (x: number, y: number) => boolean, seal?: Ramp, paper: Ramp = RAMP.cream): Part[] => [
  box(FOOT, [0.28, 0.36, 0.012], trimmed({ ramp: paper, tone: 11 }, RAMP.wood, 5, drawing), 0.008),
  limb([-0.29, 0.36, 0.01], [0.29, 0.36, 0.01], 0.03, 0.03, { ramp: paper, tone: 10 }),
  ...(seal === undefined
    ? []
    : [ball(FOOT.move(0.14, -0.26, 0.02), [0.07, 0.07, 0.02], { ramp: seal, tone: 6, shine: 0.5 })]),
];
/**
 * Text lines repeat every 1/14 in y, with ink on the middle two fifths of each. The noise takes
 * the line's number instead of y, so a gap between words cuts through the full height of a line
 * and each line breaks elsewhere. Adding 2 keeps the remainder positive. Nothing is written below
 * y -0.2, which leaves room for a seal.
 */
const writing = (x: number, y: number): boolean =>
  Math.abs(x) < 0.21 &&
  y > -0.2 &&
  y < 0.28 &&
  Math.abs((((y + 2) * 14) % 1) - 0.5) < 0.2 &&
  noise3(x * 24, Math.floor((y + 2) * 14), 3) > -0.4;
/**
 * Three drawings are joined: winding outlines where the noise is near zero, a small diagonal cross
 * centred on (0.1, -0.1), and a border 0.04 inside the edge of the sheet.
 */
const charted = (x: number, y: number): boolean =>
  Math.abs(noise3(x * 6, y * 6, 1)) < 0.06 ||
  (Math.abs(x - 0.1) < 0.05 && Math.abs(Math.abs(x - 0.1) - Math.abs(y + 0.1)) < 0.014) ||
  Math.abs(Math.max(Math.abs(x) - 0.24, Math.abs(y) - 0.32)) < 0.008;
/**
 * Text is kept below y 0.02 to make room for the flask above: a circle of radius 0.08 around y
 * 0.14. Its neck starts at 0.2, under the circle's top at 0.22, so the two join.
 */
const recipe = (x: number, y: number): boolean =>
  (y < 0.02 && writing(x, y)) ||
  Math.abs(Math.hypot(x, y - 0.14) - 0.08) < 0.014 ||
  (Math.abs(x) < 0.025 && y > 0.2 && y < 0.3);
/**
 * The painted fold falls on both sides from y 0.17 in the middle to about -0.03 at the edges. The
 * seal is optional and stands out from the front.
 */
const folded = (seal?: Ramp): Part[] => [
  box(
    FOOT,
    [0.32, 0.2, 0.02],
    trimmed(
      { ramp: RAMP.cream, tone: 11 },
      RAMP.tan,
      7,
      (x, y) => Math.abs(y - 0.17 + Math.abs(x) * 0.62) < 0.01,
    ),
    0.008,
  ),
  ...(seal === undefined
    ? []
    : [ball(FOOT.move(0, 0, 0.03), [0.065, 0.065, 0.02], { ramp: seal, tone: 6, shine: 0.5 })]),
];

/**
 * Callers wrap with a literal 4, so a colour added here stays unused until they change too. The
 * plain books start at offsets 0, 1 and 2, so the same look gives each kind another colour.
 */
const COVERS: readonly Ramp[] = [RAMP.red, RAMP.blue, RAMP.olive, RAMP.wood];
/** A book whose cover with its golden title faces the viewer. */
const bound = (
  ramp: Ramp,
  thick: number,
  tall: number,
  emblem: (x: number, z: number) => boolean = (x, z) =>
    Math.abs(z + 0.1) < 0.012 || Math.abs(Math.hypot(x, z) - 0.05) < 0.012,
): Part[] =>
  book(
    FACING,
    trimmed(
      cloth(ramp, 5.4),
      RAMP.gold,
      8.5,
      (x, _y, z) =>
        emblem(x, z) || Math.abs(Math.max(Math.abs(x) - 0.17, Math.abs(z) - tall / 2 + 0.035)) < 0.008,
    ),
    0.44,
    tall,
    thick,
  );

/**
 * Each scene gives a ramp and a tone for every point of the canvas, about 0.31 by 0.23 from the
 * middle. The first test that matches wins, so shapes in front must be tested before the
 * background. In the third scene, water comes first, then a cream shape that narrows from about
 * 0.11 at the waterline to 0.05 at y 0.16, then sky.
 */
const SCENES: readonly ((x: number, y: number) => readonly [Ramp, number])[] = [
  (x, y) =>
    y > 0.02 + Math.sin(x * 12) * 0.04
      ? [RAMP.blue, 9 + y * 8]
      : y > -0.08
        ? [RAMP.grass, 6]
        : [RAMP.olive, 7],
  (x, y) =>
    Math.hypot(x, (y - 0.05) * 0.8) < 0.1
      ? [RAMP.skin, 10 - x * 14]
      : y < -0.06 && Math.abs(x) < 0.18
        ? [RAMP.red, 5]
        : [RAMP.wood, 3],
  (x, y) =>
    y < -0.03
      ? [RAMP.teal, 5 + Math.sin(y * 90 + x * 8)]
      : Math.abs(x) < 0.05 + (0.16 - y) * 0.3 && y < 0.16
        ? [RAMP.cream, 12]
        : [RAMP.blue, 11],
  (x, y) =>
    Math.hypot(x * 0.9, y + 0.06) < 0.1
      ? [Math.sin(x * 40) > 0 ? RAMP.gold : RAMP.red, 8]
      : y < -0.1
        ? [RAMP.wood, 6]
        : [RAMP.dark, 6],
  (x, y) =>
    y > Math.abs(x * 0.9) * -1 + 0.13
      ? [RAMP.gold, 10]
      : y > -0.05
        ? [RAMP.stone, 8 - x * 10]
        : [RAMP.olive, 5],
  (x, y) =>
    Math.hypot(x - 0.1, y - 0.12) < 0.04 ? [RAMP.cream, 14] : y < -0.02 ? [RAMP.blue, 3] : [RAMP.blue, 5],
  (x, y) =>
    Math.abs(x) < 0.05 && y < 0.14 ? [RAMP.steel, 9] : y < -0.1 ? [RAMP.brick, 5] : [RAMP.red, 3 + y * 10],
  (x, y) =>
    Math.abs(x * 3) % 0.3 < 0.12 && y < 0.05
      ? [RAMP.wood, 4]
      : y < -0.12
        ? [RAMP.steel, 12]
        : [RAMP.steel, 9],
];
/**
 * The canvas reaches z 0.042 and the frame 0.03, so the picture lies in front of the gold and
 * isn't hidden by it.
 */
const painting = (look: number): Part[] => [
  box(FOOT, [0.38, 0.3, 0.03], GOLD, 0.02),
  box(
    FOOT.move(0, 0, 0.02),
    [0.31, 0.23, 0.022],
    {
      ramp: RAMP.wood,
      tone: 5,
      // Looks beyond the last scene start again: with eight scenes, look 8 shows the first. The
      // scene's answer replaces the base ramp and tone everywhere.
      paint: (x, y) => {
        const [ramp, tone] = SCENES[look % SCENES.length]!(x, y);
        return { ramp, tone };
      },
    },
    0.004,
  ),
];

/**
 * Base, body and head overlap on one axis, and the arms reach forwards to z 0.14 so that they show
 * from the front.
 */
const idol = (stuff: Material): Part[] => [
  turned(
    FOOT,
    [
      [0, 0.2],
      [0.08, 0.18],
    ],
    stuff,
  ),
  limb([0, 0.08, 0], [0, 0.4, 0], 0.13, 0.09, stuff),
  ball(FOOT.move(0, 0.52, 0), 0.1, stuff),
  ...[1, -1].map((side) => limb([side * 0.1, 0.36, 0], [side * 0.08, 0.2, 0.14], 0.04, 0.035, stuff)),
];
/**
 * The caller supplies the grip, which has to meet the shank's upper end at y 0.12. The ring of Old
 * Key does so with its centre at 0.24 and a radius of 0.12.
 */
const key = (metal: Material, head: readonly Part[]): Part[] => [
  limb([0, 0.12, 0], [0, -0.4, 0], 0.03, 0.028, metal),
  ...[-0.3, -0.38].map((y) => limb([0, y, 0], [0.12, y, 0], 0.028, 0.026, metal)),
  ...head,
];
/**
 * Built once on loading and shared, unlike the other shapes, so it must not be changed in place.
 * Steps of 0.785 are an eighth of a circle: even rays are 0.4 long and odd ones 0.24, with ray 0
 * pointing up.
 */
const star: Part[] = [0, 1, 2, 3, 4, 5, 6, 7].map((n) =>
  limb(
    [0, 0, 0],
    [Math.sin(n * 0.785) * (n & 1 ? 0.24 : 0.4), Math.cos(n * 0.785) * (n & 1 ? 0.24 : 0.4), 0],
    0.09,
    0.008,
    { ramp: RAMP.steel, tone: 11, shine: 1 },
  ),
);
/**
 * Small enough to fit inside a ring of radius 0.28, as the beads and the Common Symbol need.
 */
const cross = (metal: Material): Part[] => [
  limb([0, -0.22, 0], [0, 0.16, 0], 0.04, 0.04, metal),
  limb([-0.13, 0.03, 0], [0.13, 0.03, 0], 0.04, 0.04, metal),
];

/**
 * `look` chooses a variant of an item. Entries that ignore it have one appearance, so different
 * looks of them give equal shapes.
 */
const table: Record<string, (look: number) => readonly Part[]> = {
  "Hircine's Ring": () => finger(BRONZE, { ramp: RAMP.gold, tone: 11, shading: 0.5 }),
  'Ring of Namira': () => finger({ ramp: RAMP.dark, tone: 9, shine: 0.8 }, stone(RAMP.olive)),
  "Warlock's Ring": () => finger(SILVER, stone(RAMP.plum), 0.1),
  'Ring of Khajiit': () =>
    finger(
      GOLD,
      { ...stone(RAMP.gold), paint: (x) => (Math.abs(x) < 0.018 ? { ramp: RAMP.dark, tone: 1 } : undefined) },
      0.1,
    ),
  'Sanguine Rose': () => [
    limb([0.05, -0.4, 0], [0, 0.1, 0], 0.018, 0.016, { ramp: RAMP.grass, tone: 5 }),
    ...[0, 1, 2, 3, 4].map((n) =>
      ball(FOOT.move(Math.sin(n * 1.26) * 0.09, 0.2 + Math.cos(n * 1.26) * 0.07, 0.03), 0.1, {
        ramp: RAMP.red,
        tone: 5,
      }),
    ),
    ball(FOOT.move(0, 0.22, 0.1), 0.07, { ramp: RAMP.red, tone: 8 }),
    limb(
      [0.03, -0.16, 0],
      [0.2, -0.04, 0],
      0.014,
      0.014,
      { ramp: RAMP.grass, tone: 7 },
      { swell: 0.045, flat: 0.4, front: [0, 0, 1] },
    ),
  ],
  'Oghma Infinium': () =>
    bound(
      RAMP.dark,
      0.13,
      0.56,
      (x, z) => Math.abs(Math.hypot(x, z) - 0.1) < 0.014 || (Math.abs(x) < 0.012 && Math.abs(z) < 0.16),
    ),
  'Skull of Corruption': () => [
    ...skull(FOOT, 0.5),
    ring(FOOT.move(0, 0.4, -0.02), 0.21, 0.022, GOLD),
    ball(FOOT.move(0, 0.4, 0.2), 0.04, glowing(RAMP.grass, 12)),
  ],
  "Rezor's Star": () => [...star, ball(FOOT.move(0, 0, 0.06), 0.09, glowing(RAMP.teal, 13))],
  "Necromancer's Amulet": () => pendant(DARK_STEEL, skull(FOOT.move(0, -0.26, 0), 0.26)),
  "Skeleton's Key": () => key(GOLD, skull(FOOT.move(0, 0.12, 0), 0.26)),

  'Leather-Bound Book': (look) => bound(COVERS[look % 4]!, 0.07, 0.54),
  'Slim Volume': (look) => bound(COVERS[(look + 1) % 4]!, 0.04, 0.46),
  'Heavy Tome': (look) => bound(COVERS[(look + 2) % 4]!, 0.15, 0.6),
  'Tattered Journal': (look) =>
    book(
      FACING,
      trimmed(
        { ramp: RAMP.tan, tone: 5 + look * 0.6, grain: 'hide' },
        RAMP.wood,
        3,
        (x, _y, z) => noise3(x * 12, 1, z * 12) > 0.4,
      ),
      0.4,
      0.5,
      0.06,
    ),
  'Prayer Book': () =>
    bound(
      RAMP.cream,
      0.07,
      0.46,
      (x, z) =>
        (Math.abs(x) < 0.014 && Math.abs(z) < 0.12) || (Math.abs(z + 0.03) < 0.014 && Math.abs(x) < 0.08),
    ),
  'Holy Tome': () => bound(RAMP.gold, 0.14, 0.58, (x, z) => Math.hypot(x, z) < 0.07),
  // The emblem is a circle of radius 0.1 crossed by a rhombus about 0.08 wide and 0.14 long from
  // its middle, so two of its points stick out of the circle.
  Spellbook: () =>
    bound(
      RAMP.plum,
      0.1,
      0.56,
      (x, z) =>
        Math.abs(Math.hypot(x, z) - 0.1) < 0.012 ||
        Math.abs(Math.abs(x * 0.87) + Math.abs(z) * 0.5 - 0.07) < 0.01,
    ),
  'Bound Ledger': () => bound(RAMP.stone, 0.09, 0.56, () => false),

  'Prayer Beads': () => [
    ...Array.from({ length: 17 }, (_, n) =>
      ball(FOOT.move(Math.sin(n * 0.37) * 0.28, Math.cos(n * 0.37) * 0.28, 0), 0.045, {
        ramp: RAMP.brick,
        tone: 5.6,
        shine: 0.5,
      }),
    ),
    ...cross(GOLD),
  ],
  'Common Symbol': () => [ring(FACING, 0.28, 0.035, BRONZE), ...cross(BRONZE)],
  'Hand Bell': () => [
    turned(
      FOOT,
      [
        [0, 0.24],
        [0.06, 0.2],
        [0.24, 0.12],
        [0.3, 0.04],
      ],
      GOLD,
    ),
    limb([0, 0.28, 0], [0, 0.56, 0], 0.035, 0.04, DARK_WOOD),
    ball(FOOT.move(0, -0.02, 0), 0.045, DARK_STEEL),
  ],
  Talisman: () =>
    pendant(LEATHER, [
      ball(
        FOOT.move(0, -0.14, 0),
        [0.15, 0.17, 0.05],
        trimmed(
          { ramp: RAMP.stone, tone: 8 },
          RAMP.teal,
          11,
          (x, y) => Math.abs(Math.hypot(x, y) - 0.08) < 0.016,
        ),
      ),
    ]),
  'Small Idol': () => idol({ ramp: RAMP.teal, tone: 6, shine: 0.4, grain: 'stone' }),
  // The horns start at y 0.6, just inside the idol's head, which ends at 0.62; if the idol changes
  // height, they must move with it.
  Totem: () => [
    ...idol({ ramp: RAMP.gold, tone: 7, shine: 0.5 }),
    ...[1, -1].map((side) => limb([side * 0.07, 0.6, 0], [side * 0.16, 0.76, 0], 0.03, 0.008, BONE)),
  ],
  Censer: () => [
    turned(
      FOOT,
      [
        [0, 0.1],
        [0.1, 0.2],
        [0.2, 0.19],
        [0.32, 0.06],
      ],
      {
        ...GOLD,
        // Eight dark openings circle the upper part only. A sine above 0.5 holds for a third of
        // each period, so every opening spans 15 of its 45 degrees.
        paint: (x, y, z) =>
          y > 0.2 && Math.sin(Math.atan2(z, x) * 8) > 0.5 ? { ramp: RAMP.dark, tone: 3 } : undefined,
      },
    ),
    ...[-1, 1].map((side) => limb([side * 0.16, 0.22, 0], [0, 0.7, 0], 0.012, 0.012, GOLD)),
    ring(FOOT.move(0, 0.74, 0).pitch(Math.PI / 2), 0.04, 0.014, GOLD),
  ],
  Scarab: () => [
    ball(FOOT, [0.2, 0.27, 0.09], {
      ramp: RAMP.teal,
      tone: 6.5,
      shine: 1,
      // The gold lines divide the back into wing cases, with the head part above y 0.1.
      paint: (x, y) =>
        Math.abs(x) < 0.012 || Math.abs(y - 0.1) < 0.012 ? { ramp: RAMP.gold, tone: 9 } : undefined,
    }),
    ball(FOOT.move(0, 0.27, 0), [0.11, 0.07, 0.06], GOLD),
    ...[1, -1].flatMap((side) =>
      [-0.12, 0.02, 0.16].map((y) =>
        limb([side * 0.16, y, 0], [side * 0.32, y + 0.07, 0], 0.018, 0.012, GOLD),
      ),
    ),
  ],
  'Votive Bowl': () => [
    turned(
      FOOT,
      [
        [0, 0.14],
        [0.05, 0.05],
        [0.1, 0.1],
        [0.22, 0.3],
        [0.25, 0.31],
      ],
      BRONZE,
    ),
    ball(FOOT.move(0, 0.25, 0), [0.27, 0.02, 0.27], glowing(RAMP.gold, 10)),
  ],

  // The look sets both metal and jewel. Since 6 is even, wrapping keeps the pairs fixed: red goes
  // with gold, blue with silver, and look 6 equals look 0.
  Amulet: (look) =>
    pendant(metalOf(look), [
      ball(FOOT.move(0, -0.12, 0), [0.14, 0.16, 0.05], metalOf(look)),
      ball(FOOT.move(0, -0.12, 0.05), [0.08, 0.1, 0.04], stone(JEWELS[look % 6]!)),
    ]),
  // Look 0 is steel with one gold band halfway up; any other look is leather with steel strips
  // across the front, one every 0.125. The dark disc on top makes it look hollow.
  Bracer: (look) => [
    turned(
      FOOT,
      [
        [0, 0.16],
        [0.5, 0.22],
      ],
      look
        ? trimmed(LEATHER, RAMP.steel, 10, (_x, y, z) => z > 0 && Math.abs((((y + 1) * 8) % 1) - 0.5) > 0.38)
        : trimmed(STEEL, RAMP.gold, 9, (_x, y) => Math.abs(y - 0.25) < 0.03),
    ),
    ball(FOOT.move(0, 0.5, 0), [0.19, 0.012, 0.19], { ramp: RAMP.dark, tone: 2 }),
  ],
  // Look 1 is a plain silver ring. The comparison comes before wrapping, so look 7 is silver with
  // the blue jewel.
  Ring: (look) => finger(metalOf(look), look === 1 ? undefined : stone(JEWELS[look % 6]!)),
  // Look 0 is plain gold. Others carry three jewels with the outer two alike: look 1 is silver
  // with blue, grass, blue.
  Bracelet: (look) =>
    band(metalOf(look), 0.1, look === 0 ? [] : [JEWELS[look]!, JEWELS[look + 1]!, JEWELS[look]!]),
  // The offset of 2 starts the jewels at grass, so look 0 doesn't repeat the red on gold of the
  // first amulet.
  Mark: (look) => [
    box(FOOT, [0.22, 0.28, 0.03], metalOf(look), 0.05),
    ball(FOOT.move(0, 0.04, 0.03), [0.1, 0.1, 0.03], stone(JEWELS[look + 2]!)),
    ring(FOOT.move(0, 0.32, 0).pitch(Math.PI / 2), 0.05, 0.016, metalOf(look)),
  ],
  // Angles count from the bottom because of the minus before the cosine. They run from 0.55 to
  // 5.71, which leaves the opening below, and the two larger balls cap its ends.
  Torc: (look) => [
    ...Array.from({ length: 13 }, (_, n) =>
      ball(
        FOOT.move(Math.sin(0.55 + n * 0.43) * 0.3, -Math.cos(0.55 + n * 0.43) * 0.3, 0),
        0.055,
        metalOf(look),
      ),
    ),
    ...[1, -1].map((side) => ball(FOOT.move(side * 0.15, -0.28, 0), 0.08, metalOf(look))),
  ],
  'Cloth Amulet': (look) =>
    pendant(LINEN, [
      box(
        FOOT.move(0, -0.14, 0),
        [0.13, 0.15, 0.04],
        trimmed(cloth(COVERS[look % 4]!, 6), RAMP.gold, 8, (x, y) => Math.abs(x) + Math.abs(y) < 0.06),
        0.04,
      ),
    ]),

  // Drops the first three parts that `telescope` returns, so this depends on their order there.
  // Adding or moving parts in that function changes what is left here.
  Telescope: () => telescope(FOOT).slice(3),
  'Sealed Box': () => [
    ...chest(FOOT, { size: 0.8 }),
    ball(FOOT.move(0, 0.2, 0.22), [0.07, 0.07, 0.02], { ramp: RAMP.red, tone: 6 }),
  ],
  // The arc is seven short pieces, each starting where the last one ended. It begins and ends at y
  // -0.24, level with the feet of the two legs, and sags to about -0.32 between them.
  Sextant: () => [
    limb([0, 0.34, 0], [-0.26, -0.24, 0], 0.022, 0.022, GOLD),
    limb([0, 0.34, 0], [0.26, -0.24, 0], 0.022, 0.022, GOLD),
    ...Array.from({ length: 7 }, (_, n) =>
      limb(
        [-0.26 + n * 0.074, -0.24 - Math.sin((n / 7) * Math.PI) * 0.08, 0],
        [-0.26 + (n + 1) * 0.074, -0.24 - Math.sin(((n + 1) / 7) * Math.PI) * 0.08, 0],
        0.03,
        0.03,
        GOLD,
      ),
    ),
    limb([0, 0.34, 0.03], [0.08, -0.3, 0.03], 0.018, 0.018, BRONZE),
    limb([-0.18, 0.1, 0.06], [0.12, 0.14, 0.06], 0.04, 0.045, DARK_WOOD),
  ],
  // Instead of a jewel this has a wide, flat plate, with the red disc lying exactly on its top at
  // y 0.31.
  Signet: () => [
    ring(FACING, 0.24, 0.05, GOLD),
    turned(
      FOOT.move(0, 0.25, 0),
      [
        [0, 0.13],
        [0.06, 0.14],
      ],
      GOLD,
    ),
    ball(FOOT.move(0, 0.31, 0), [0.1, 0.015, 0.1], { ramp: RAMP.red, tone: 6 }),
  ],
  'Dead Body': () => boneHeap(FOOT),
  'Severed Finger': () => [
    limb([0, -0.3, 0], [0.02, 0.02, 0], 0.1, 0.09, { ramp: RAMP.skin, tone: 8 }),
    limb([0.02, 0.02, 0], [0.1, 0.28, 0], 0.09, 0.07, { ramp: RAMP.skin, tone: 8 }),
    ball(FOOT.move(0, -0.34, 0), [0.09, 0.04, 0.09], { ramp: RAMP.red, tone: 5 }),
    ball(FOOT.move(0.1, 0.28, 0.05), [0.04, 0.06, 0.03], { ramp: RAMP.cream, tone: 11 }),
  ],
  'Cipher Wheel': () => [
    turned(
      FACING,
      [
        [-0.02, 0.34],
        [0.02, 0.34],
      ],
      {
        ...BRONZE,
        // The angle becomes -12 to 12, and adding 24 keeps it positive before the remainder. That
        // gives 24 dark marks, one every 15 degrees. They stop at radius 0.2, just outside the
        // gold hub of 0.19.
        paint: (x, _y, z) =>
          Math.abs((((Math.atan2(z, x) / Math.PI) * 12 + 24) % 1) - 0.5) > 0.36 && Math.hypot(x, z) > 0.2
            ? { ramp: RAMP.dark, tone: 3 }
            : undefined,
      },
    ),
    turned(
      FACING,
      [
        [0.02, 0.19],
        [0.05, 0.19],
      ],
      GOLD,
    ),
    ball(FOOT.move(0, 0, 0.06), 0.035, DARK_STEEL),
  ],
  'Old Key': () =>
    key({ ...DARK_STEEL, ramp: RAMP.tan, tone: 5 }, [
      ring(FOOT.move(0, 0.24, 0).pitch(Math.PI / 2), 0.12, 0.035, { ...DARK_STEEL, ramp: RAMP.tan, tone: 5 }),
    ]),
  'Soul Trap': () => [
    ball(FOOT, [0.2, 0.32, 0.2], {
      ramp: RAMP.plum,
      tone: 8,
      shine: 1,
      // The lower factor for y stretches the teal patches upwards, in keeping with the tall body.
      paint: (x, y, z) => (noise3(x * 14, y * 9, z * 14) > 0.25 ? { ramp: RAMP.teal, tone: 12 } : undefined),
    }),
  ],
  'Guild Badge': () => [
    plate([-0.24, 0.26, 0], [0.24, 0.26, 0], [0, -0.34, 0], 0.04, GOLD),
    ball(FOOT.move(0, 0.08, 0.05), 0.08, stone(RAMP.red)),
  ],
  "Prisoner's Tag": () => [
    box(FOOT, [0.18, 0.28, 0.02], { ...DARK_STEEL, tone: 6 }, 0.03),
    ring(FOOT.move(0, 0.32, 0).pitch(Math.PI / 2), 0.06, 0.016, STEEL),
  ],
  'Broken Seal': () => [
    ball(FOOT.move(-0.12, 0, 0), [0.16, 0.2, 0.04], { ramp: RAMP.red, tone: 5, shine: 0.4 }),
    ball(FOOT.move(0.16, 0.04, 0), [0.13, 0.17, 0.04], { ramp: RAMP.red, tone: 6, shine: 0.4 }),
  ],
  'Pressed Flower': () => [
    ...sheet(() => false),
    limb([0, -0.2, 0.02], [0.02, 0.06, 0.02], 0.012, 0.01, { ramp: RAMP.olive, tone: 6 }),
    ...[0, 1, 2, 3, 4].map((n) =>
      ball(
        FOOT.move(0.02 + Math.sin(n * 1.26) * 0.08, 0.12 + Math.cos(n * 1.26) * 0.08, 0.02),
        [0.05, 0.05, 0.012],
        { ramp: RAMP.plum, tone: 8 },
      ),
    ),
  ],

  'House Deed': () => sheet(writing, RAMP.red),
  'Ship Deed': () => sheet(writing, RAMP.blue),
  'Galleon Deed': () => sheet(writing, RAMP.gold),
  // Both maps have the same drawing, so the ramp of the paper is all that separates them. In the
  // same way the deeds and the Letter of Credit differ only in their seals.
  Map: () => sheet(charted, undefined, RAMP.straw),
  'Treasure Map': () => sheet(charted, undefined, RAMP.tan),
  // A drawing that is false everywhere leaves the sheet blank; Pressed Flower uses the same blank
  // sheet as its ground.
  Parchment: () => sheet(() => false),
  Letter: () => folded(RAMP.red),
  'Letter of Credit': () => sheet(writing, RAMP.grass),
  'Potion Recipe': () => sheet(recipe),
  Painting: painting,
  // Only the parts of the standing model are taken; whatever else the model holds is not passed
  // on.
  Horse: () => [...beastModel(HORSE, 'stand', 0).parts],
};

/**
 * A read-only view of the same table. Unlike NATURAL, its functions take a look.
 */
export const TREASURES: Readonly<Record<string, (look: number) => readonly Part[]>> = table;
