/*
 * Builds props for yards, graves and workrooms as flat lists of solid parts. A builder takes one
 * frame whose origin lies on the ground, places boxes, limbs, balls and turned profiles relative
 * to it, and returns a new array without keeping any state, so moving or turning the frame carries
 * the whole prop along. Patterns such as stripes, stones and moss come from `paint` callbacks,
 * which get a point in the part's own coordinates and return a ramp and tone, or undefined to keep
 * the material's own. Two of the props share the wheel helper.
 */
import { cloth, DARK_STEEL, DARK_WOOD, LINEN, STEEL, STONE, WOOD } from '../figures/materials';
import { RAMP } from '../palette';
import { Frame } from '../solids/frame';
import { noise3 } from '../solids/grains';
import { ball, blend, box, limb, type Material, type Part, plate, ring, turned } from '../solids/solid';

const STRAW: Material = { ramp: RAMP.straw, tone: 8.4, grain: 'hair' };
const WATER: Material = { ramp: RAMP.teal, tone: 7.5, shine: 0.6 };

/**
 * The horn starts at x 0.16, inside the top block that ends at 0.18, so the joint stays hidden
 * when either is resized a little.
 */
export function anvil(at: Frame): Part[] {
  return [
    turned(
      at,
      [
        [0, 0.24],
        [0.34, 0.22],
      ],
      DARK_WOOD,
    ),
    box(at.move(0, 0.4, 0), [0.13, 0.05, 0.09], DARK_STEEL, 0.02),
    box(at.move(0, 0.5, 0), [0.08, 0.07, 0.06], DARK_STEEL, 0.02),
    box(at.move(-0.02, 0.6, 0), [0.2, 0.05, 0.08], { ...STEEL, tone: 7 }, 0.012),
    limb(at.point(0.16, 0.605, 0), at.point(0.4, 0.635, 0), 0.052, 0.008, { ...STEEL, tone: 7 }),
  ];
}

export function loom(at: Frame): Part[] {
  const posts = [-0.5, 0.5].flatMap((x) => [
    box(at.move(x, 0.75, -0.1), [0.04, 0.75, 0.045], WOOD),
    box(at.move(x, 0.05, 0.1), [0.05, 0.05, 0.34], WOOD),
  ]);
  const threads: Material = {
    ...LINEN,
    // Finished cloth lies below y -0.12 and bare threads above it. Adding 2 keeps the value
    // positive, because % keeps the sign in JavaScript and the stripes would change at zero. For y
    // -0.2, 1.8 * 9 = 16.2 leaves 0.2, which is 0.3 from the middle, so red; y -0.15 leaves 0.65
    // and gives blue.
    paint: (x, y) => {
      if (y < -0.12)
        return Math.abs((((y + 2) * 9) % 1) - 0.5) > 0.25
          ? { ramp: RAMP.red, tone: 6 }
          : { ramp: RAMP.blue, tone: 6 };
      return Math.abs((((x + 2) * 26) % 1) - 0.5) > 0.3 ? { ramp: RAMP.cream, tone: 7 } : undefined;
    },
  };
  return [
    ...posts,
    limb(at.point(-0.56, 1.42, -0.1), at.point(0.56, 1.42, -0.1), 0.05, 0.05, DARK_WOOD),
    limb(at.point(-0.52, 0.42, 0), at.point(0.52, 0.42, 0), 0.06, 0.06, cloth(RAMP.red, 6)),
    box(at.move(0, 0.9, -0.05), [0.42, 0.46, 0.012], threads, 0.004),
    box(at.move(0, 0.78, 0.02), [0.5, 0.03, 0.03], WOOD),
  ];
}

/**
 * The wheel lies in the x-z plane of its frame with the axle along y, so callers pitch the frame a
 * quarter turn to stand it up. Spokes run from the hub to the ring's radius; with 8 of them,
 * number 2 points along z.
 */
function wheel(at: Frame, radius: number, spokes: number, thick = 0.025): Part[] {
  return [
    ring(at, radius, thick, WOOD),
    ball(at, thick * 2, DARK_WOOD),
    ...Array.from({ length: spokes }, (_, spoke) => {
      const turn = (spoke / spokes) * Math.PI * 2;
      return limb(
        at.origin,
        at.point(Math.cos(turn) * radius, 0, Math.sin(turn) * radius),
        thick * 0.6,
        thick * 0.6,
        WOOD,
      );
    }),
  ];
}

export function spinningWheel(at: Frame): Part[] {
  // The legs start close together and splay outwards: the pair -0.3, 0.1 runs from z 0.04 under
  // the bench to x -0.336, z 0.1 on the ground.
  return [
    ...wheel(at.move(-0.12, 0.72, 0).pitch(Math.PI / 2), 0.34, 8, 0.02),
    limb(at.point(-0.12, 0.72, -0.06), at.point(-0.2, 0.3, -0.06), 0.02, 0.02, WOOD),
    limb(at.point(-0.35, 0.28, 0), at.point(0.42, 0.4, 0), 0.035, 0.035, WOOD),
    ...[
      [-0.3, 0.1],
      [-0.28, -0.14],
      [0.36, 0],
    ].map(([x, z]) => limb(at.point(x!, 0.3, z! * 0.4), at.point(x! * 1.12, 0, z!), 0.018, 0.015, WOOD)),
    limb(at.point(0.34, 0.4, 0), at.point(0.34, 0.95, 0), 0.014, 0.012, WOOD),
    ball(at.move(0.34, 0.95, 0), [0.06, 0.11, 0.06], { ...LINEN, grain: 'fur' }),
  ];
}

/**
 * The two bands must stay slightly larger than the straw to show: they reach 0.305 in depth
 * against 0.28, and their top at 0.52 just clears the rounded top of the bale.
 */
export function hayBale(at: Frame): Part[] {
  return [
    blend(
      0.05,
      box(at.move(0, 0.26, 0), [0.48, 0.22, 0.28], STRAW, 0.06),
      ball(at.move(0, 0.46, 0), [0.4, 0.07, 0.22], STRAW),
    ),
    ...[-0.24, 0.24].map((x) =>
      box(at.move(x, 0.27, 0), [0.012, 0.25, 0.305], { ramp: RAMP.wood, tone: 5 }, 0.01),
    ),
  ];
}

export function woodpile(at: Frame): Part[] {
  const log: Material = {
    ...WOOD,
    tone: 6.4,
    // Here y runs along the log, so the tests at both ends select the sawn faces. A dark rim of
    // bark starts at radius 0.066; inside it the sine moves the tone between 7 and 9, with a ring
    // about every 0.024.
    paint: (x, y, z) =>
      y < 0.004 || y > 0.49
        ? Math.hypot(x, z) > 0.066
          ? { ramp: RAMP.wood, tone: 4.4 }
          : { ramp: RAMP.straw, tone: 8 + Math.sin(Math.hypot(x, z) * 260) }
        : undefined,
  };
  return [0, 1, 2, 3].flatMap((row) =>
    Array.from({ length: 5 - row }, (_, n) => {
      // Rows hold 5, 4, 3 and 2 logs, and each is centred. Row 0 starts at x -0.33 and row 1 at
      // -0.2475, half a log further in, so upper logs rest in the grooves. The row height of 0.142
      // fits that spacing; change both together.
      const x = (n - (4 - row) / 2) * 0.165;
      const place = at.move(x, 0.08 + row * 0.142, -0.25);
      // Passing z as the second axis lays the turned profile down along the depth of the pile. It
      // starts at -0.25 and is 0.5 long, which centres the log.
      return turned(
        new Frame(place.origin, place.x, place.z, place.y),
        [
          [0, 0.076 + (n % 2) * 0.006],
          [0.5, 0.078],
        ],
        log,
      );
    }),
  );
}

/**
 * The axle height of 0.19 is the wheel's radius plus its thickness and a hair more, so the rim
 * just meets the ground. The shafts converge from z 0.216 at the handles to 0.048 beside the
 * wheel.
 */
export function wheelbarrow(at: Frame): Part[] {
  return [
    ...wheel(at.move(0.48, 0.19, 0).pitch(Math.PI / 2), 0.17, 6, 0.018),
    ...[0.16, -0.16].map((z) =>
      limb(at.point(-0.62, 0.44, z * 1.35), at.point(0.48, 0.2, z * 0.3), 0.02, 0.02, WOOD),
    ),
    ...[0.17, -0.17].map((z) => limb(at.point(-0.3, 0.36, z), at.point(-0.34, 0, z), 0.02, 0.018, WOOD)),
    box(at.move(-0.02, 0.46, 0).roll(0.2), [0.34, 0.13, 0.2], { ...WOOD, tone: 6 }, 0.01),
    ball(at.move(-0.02, 0.56, 0), [0.3, 0.1, 0.17], { ramp: RAMP.wood, tone: 4.5, grain: 'stone' }),
  ];
}

export function well(at: Frame): Part[] {
  const stones: Material = {
    ...STONE,
    paint: (x, y, z) => {
      const row = Math.floor(y / 0.16);
      // The angle becomes -7 to 7, so 14 stones go round and the pattern meets itself at the seam.
      // Odd rows shift by half a stone, and 20 keeps the value positive. At angle 0, row 0 gives
      // 20, a joint, while row 1 gives 20.5, the middle of a stone.
      const around = (Math.atan2(z, x) / Math.PI) * 7 + (row & 1) * 0.5 + 20;
      return Math.abs((around % 1) - 0.5) > 0.44 || (y / 0.16) % 1 < 0.1
        ? { ramp: RAMP.stone, tone: 4.5 }
        : undefined;
    },
  };
  return [
    turned(
      at,
      [
        [0, 0.62],
        [0.72, 0.6],
      ],
      stones,
    ),
    turned(
      at,
      [
        [0.7, 0.65],
        [0.8, 0.65],
      ],
      { ...STONE, tone: 9 },
    ),
    ball(at.move(0, 0.8, 0), [0.5, 0.02, 0.5], { ramp: RAMP.dark, tone: 2, shading: 0.4 }),
    ...[0.55, -0.55].map((x) => limb(at.point(x, 0.7, 0), at.point(x, 1.9, 0), 0.045, 0.045, WOOD)),
    limb(at.point(-0.6, 1.55, 0), at.point(0.6, 1.55, 0), 0.05, 0.05, DARK_WOOD),
    limb(at.point(0, 1.55, 0.05), at.point(0, 1.08, 0.05), 0.012, 0.012, STRAW),
    turned(
      at.move(0, 0.86, 0.05),
      [
        [0, 0.09],
        [0.2, 0.12],
      ],
      WOOD,
    ),
    ...[1, -1].map((side) =>
      box(at.move(0, 2.02, side * 0.24).pitch(side * 0.62), [0.72, 0.02, 0.36], {
        ramp: RAMP.brick,
        tone: 6,
        // Roof tiles: 9 courses per unit down the slope and 7 columns along the ridge, with 3
        // added to stay above zero. The slabs reach about 0.05 past the middle, so they overlap at
        // the ridge.
        paint: (x, _y, z) =>
          ((z + 3) * 9) % 1 < 0.16 || Math.abs((((x + 3) * 7) % 1) - 0.5) > 0.46
            ? { ramp: RAMP.brick, tone: 3.5 }
            : undefined,
      }),
    ),
  ];
}

export function signpost(at: Frame): Part[] {
  // Board and tip are placed in the frame already turned by `turn`, so they swing around the post
  // as one. The board ends at 0.54, exactly where the pointed plate begins.
  const arm = (y: number, turn: number): Part[] => {
    const board = at.move(0, y, 0.05).yaw(turn);
    const lines: Material = {
      ...WOOD,
      tone: 8,
      // The sine breaks one dark stroke into word-like marks, repeating about every 0.033. With no
      // test on z, both faces of the board are lettered.
      paint: (x, yy) =>
        Math.abs(yy) < 0.022 && x > -0.2 && x < 0.2 && Math.sin(x * 190) > -0.3
          ? { ramp: RAMP.wood, tone: 3.5 }
          : undefined,
    };
    return [
      box(board.move(0.24, 0, 0), [0.3, 0.07, 0.018], lines, 0.008),
      plate(board.point(0.54, 0.1, 0), board.point(0.54, -0.1, 0), board.point(0.68, 0, 0), 0.018, lines),
    ];
  };
  return [
    limb(at.point(0, 0, 0), at.point(0, 1.95, 0), 0.055, 0.045, WOOD),
    ...arm(1.7, 0.25),
    ...arm(1.46, Math.PI - 0.35),
    ball(at.move(0, 0.02, 0), [0.2, 0.1, 0.16], STONE),
  ];
}

export function gravestone(at: Frame): Part[] {
  const carved: Material = {
    ...STONE,
    // Carving is tested before moss, so moss cannot cover it, and z > 0 limits it to the front.
    // Lines repeat every 0.067 below y 0.12: y 0.03 gives 30.45, close enough to the middle to be
    // cut, while y 0 is not.
    paint: (x, y, z) =>
      z > 0 &&
      ((Math.abs(x) < 0.13 && Math.abs((((y + 2) * 15) % 1) - 0.5) < 0.16 && y < 0.12) ||
        Math.hypot(x, y - 0.2) < 0.05)
        ? { ramp: RAMP.stone, tone: 4.5 }
        : noise3(x * 9, y * 9, z * 9) > 0.42
          ? { ramp: RAMP.olive, tone: 6 }
          : undefined,
  };
  // Only the stone leans. The mound below uses `at` and stays level, hiding the tilted foot.
  const leaning = at.roll(0.05).pitch(-0.05);
  return [
    box(leaning.move(0, 0.36, 0), [0.24, 0.36, 0.055], carved, 0.02),
    limb(leaning.point(0, 0.7, -0.05), leaning.point(0, 0.7, 0.05), 0.235, 0.235, carved, { flat: 1 }),
    ball(at, [0.42, 0.1, 0.26], { ramp: RAMP.olive, tone: 5.5, grain: 'fur' }),
  ];
}

export function graveCross(at: Frame): Part[] {
  const leaning = at.roll(-0.06);
  return [
    box(leaning.move(0, 0.55, 0), [0.06, 0.55, 0.045], STONE, 0.015),
    box(leaning.move(0, 0.78, 0), [0.26, 0.06, 0.045], STONE, 0.015),
    ring(leaning.move(0, 0.78, 0).pitch(Math.PI / 2), 0.17, 0.03, STONE),
    ball(at, [0.36, 0.1, 0.24], { ramp: RAMP.olive, tone: 5.5, grain: 'fur' }),
  ];
}

export function fountain(at: Frame): Part[] {
  const jets = [0, 1, 2, 3, 4, 5, 6, 7].flatMap((n) => {
    const turn = (n * Math.PI) / 4;
    // One jet's path from centre (share 0) to end (share 1). It leaves at 1.5, peaks near 1.53 at
    // share 0.18 and falls to 0.89. At radius 0.37, the upper bowl's rim, it is still 1.23 high
    // and clears the rim at 1.1.
    const arc = (share: number) =>
      at.point(
        Math.sin(turn) * 0.5 * share,
        1.5 + share * 0.34 - share * share * 0.95,
        Math.cos(turn) * 0.5 * share,
      );
    // Neighbouring pieces share an end point, so four straight limbs read as one unbroken curve.
    return [0, 1, 2, 3].map((piece) =>
      limb(arc(piece / 4), arc((piece + 1) / 4), 0.014, 0.012, { ...WATER, tone: 11, shading: 0.5 }),
    );
  });
  return [
    turned(
      at,
      [
        [0, 0.72],
        [0.1, 0.7],
        [0.12, 0.62],
        [0.36, 0.66],
        [0.42, 0.72],
        [0.46, 0.72],
      ],
      STONE,
    ),
    ball(at.move(0, 0.45, 0), [0.64, 0.02, 0.64], WATER),
    turned(
      at,
      [
        [0.4, 0.16],
        [0.95, 0.08],
        [1, 0.12],
        [1.06, 0.36],
        [1.1, 0.37],
      ],
      { ...STONE, tone: 9 },
    ),
    ball(at.move(0, 1.1, 0), [0.32, 0.02, 0.32], WATER),
    limb(at.point(0, 1.08, 0), at.point(0, 1.48, 0), 0.06, 0.03, { ...STONE, tone: 9 }),
    ...jets,
  ];
}
