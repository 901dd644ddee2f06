/** Weapons in three dimensions, each with its grip at the frame's origin and its tip along y. Edges lie along z. */

import { clamp, mix } from '../../../src/core/maths/scalar';
import { shaft } from '../art/figures/arms';
import { BRONZE, DARK_LEATHER, DARK_WOOD, LEATHER, LINEN, WOOD } from '../art/figures/materials';
import { RAMP } from '../art/palette';
import { between, Frame } from '../art/solids/frame';
import { ball, box, limb, type Material, type Part, ring, turned } from '../art/solids/solid';
import { combineHulls, type Hull } from './surfaces/hull';
import { meshParts } from './surfaces/meshParts';
import { type SheetPoint, sheet } from './surfaces/sheet';

/** All are of the ramp that the game replaces for other metals. */
const steel = (tone: number, shine: number, grain?: 'metal'): Material => ({
  ramp: RAMP.steel,
  tone,
  shine,
  ...(grain ? { grain } : {}),
});
/**
 * These five differ in tone, shine and grain only, so the facets of a blade stand out from each
 * other while the ramp stays the same.
 */
const EDGE = steel(9.4, 0.7);
const FACE = steel(6.4, 0.45, 'metal');
const GROOVE = steel(4.2, 0.2);
const ROOT = steel(4.9, 0.3, 'metal');
const FITTING = steel(5.2, 0.5, 'metal');

/** Sections of blades from the back to the edge: place, thickness, and what lies between it and the next one. */
type Section = readonly (readonly [place: number, thick: number, material?: Material])[];
/**
 * Places run from 0 at the back to 1 at the edge, and thickness is a share of the blade's own. The
 * dip to 0.55 between two ridges of 1 is the groove. The last entry has no material because
 * nothing follows it: seven points, six strips.
 */
const GROOVED: Section = [
  [0, 0, EDGE],
  [0.2, 0.7, FACE],
  [0.4, 1, GROOVE],
  [0.5, 0.55, GROOVE],
  [0.6, 1, FACE],
  [0.8, 0.7, EDGE],
  [1, 0],
];
/** A ridge along the middle. */
const RIDGED: Section = [
  [0, 0, EDGE],
  [0.18, 0.5, FACE],
  [0.5, 1, ROOT],
  [0.82, 0.5, EDGE],
  [1, 0],
];
/** Sharp on one side only. */
const BACKED: Section = [
  [0, 0, FITTING],
  [0, 1, FACE],
  [0.16, 1, GROOVE],
  [0.3, 0.7, FACE],
  [0.68, 0.8, EDGE],
  [1, 0],
];

/**
 * Measures of a blade in the frame of its weapon. `bladeHull` makes the metal from them, and
 * `scabbardHull` reuses the outline, start and length, so a changed blade keeps a fitting
 * scabbard.
 */
interface Blade {
  /**
   * Height along y where the blade starts, just above the grip.
   */
  readonly from: number;
  /**
   * Length from there to the tip, so a dagger with 0.06 and 0.25 ends at y = 0.31.
   */
  readonly long: number;
  /** Back and edge of the blade at a share of its length, in metres from the axis of the grip. */
  readonly outline: (share: number) => readonly [back: number, edge: number];
  readonly section: Section;
  /**
   * Distance of the thickest place from the middle plane at the root, in metres; 0.006 if left
   * out.
   */
  readonly thick?: number;
  /** Rows of facets. */
  readonly rows?: readonly number[];
}

/**
 * Closer together towards the tip, because a straight blade keeps an even taper until its point
 * begins, by default at 0.88 of the length.
 */
const ROWS = [0, 0.3, 0.6, 0.8, 0.9, 0.96, 1];
/**
 * 24 equal steps for curved blades, which bend along their whole length and would show corners
 * with the few rows above.
 */
const FINE_ROWS = Array.from({ length: 25 }, (_, row) => row / 24);

/**
 * Lays the section across the blade at each row, scaled by the outline there, and joins the rows
 * into one sheet.
 */
function bladeHull(at: Frame, { from, long, outline, section, thick = 0.006, rows = ROWS }: Blade): Hull {
  const points = rows.map((share) => {
    const [back, edge] = outline(share);
    // Thins evenly towards the tip: with 0.006, a row at 0.6 gets 0.006 * 0.73 = 0.00438. The last
    // row is exactly 0, so that both faces meet there.
    const thin = share === 1 ? 0 : thick * (1 - share * 0.45);
    return section.map(
      ([place, depth]): SheetPoint => [depth * thin, from + long * share, mix(back, edge, place)],
    );
  });
  // The first row is repeated with no thickness, which closes the blade at the guard. The tip
  // needs no such row, as it is flat already.
  const [first] = points;
  const closed = [first!.map(([, y, z]): SheetPoint => [0, y, z]), ...points];
  // One material for each strip between two places, so the missing one of the last place must be
  // dropped, not passed on.
  return sheet(
    at,
    closed,
    section.flatMap(([, , material]) => material ?? []),
  );
}

/** A straight blade that gets narrower, and ends in a point. */
const straight =
  (half: number, taper = 0.25, point = 0.88) =>
  (share: number): readonly [number, number] => {
    // The taper works over the whole length, the clamp only beyond `point`. For the sword (0.038,
    // 0.22, 0.88) half the width is 0.0338 at share 0.5, and 0.0301 * 0.5 = 0.0151 at 0.94.
    const wide = half * (1 - taper * share) * clamp((1 - share) / (1 - point), 0, 1);
    return [-wide, wide];
  };
/** Bent backwards like a bow; `bend` is the distance of its tip. */
const curved =
  (half: number, bend: number, belly = 0, point = 0.82) =>
  (share: number): readonly [number, number] => {
    // Swings slightly towards the edge first and then back. With the sabre's bend of 0.17 the axis
    // is at +0.018 at a quarter of the length and at -0.17 at the tip.
    const axis = bend * (0.9 * share * (1 - share) - share * share);
    const tip = clamp((1 - share) / (1 - point), 0, 1);
    const wide = half * (1 + belly * share * share);
    // At the tip both sides become axis - 0.7 * wide, so back and edge meet near the back. The
    // square root keeps the edge broad for longer: at tip = 0.25 it is still halfway, while the
    // back has moved by three quarters.
    return [axis - wide * mix(0.7, 1, tip), axis + wide * mix(-0.7, 1, Math.sqrt(tip))];
  };

/** The head of an axe: from the shaft out to a curved edge. */
function axeHead(
  at: Frame,
  side: 1 | -1,
  { high, out, tall, beard = 1 }: { high: number; out: number; tall: number; beard?: number },
): Hull {
  // Half a turn puts the same head on the opposite side of the shaft. In this function the name
  // hides the imported `turned`.
  const turned = side === 1 ? at : at.yaw(Math.PI);
  // From the shaft outwards: distance, half the height, and thickness. The thickness of 0 in the
  // last column makes the cutting edge.
  const columns = [
    [-0.02, 0.04, 0.017],
    [0.022, 0.036, 0.015],
    [out * 0.42, 0.05, 0.009],
    [out * 0.82, tall * 0.86, 0.006],
    [out, tall, 0],
  ] as const;
  // The outermost rows occur twice, once flat and once with their thickness, which closes the head
  // above and below.
  const rows = [-1, -1, -0.66, -0.33, 0, 0.33, 0.66, 1, 1].map((up, row, { length }) =>
    columns.map(([z, half, thick], column): SheetPoint => {
      // Pulls the corners back to round the edge. With `out` at 0.17 the edge's corners end at
      // 0.17 - 0.0289 = 0.141, while its middle stays at 0.17. The two columns at the shaft remain
      // straight.
      const curve = column > 1 ? (up * up * out * 0.17 * column) / 4 : 0;
      // `beard` stretches the lower half alone, and more with each column outwards. The axe's 1.6
      // makes the edge reach 0.085 up but 0.136 down.
      return [
        row === 0 || row === length - 1 ? 0 : thick,
        high + up * half * (up < 0 ? mix(1, beard, column / 4) : 1),
        z - curve,
      ];
    }),
  );
  return sheet(turned, rows, [FITTING, ROOT, FACE, EDGE]);
}

/**
 * A wrapped handle with a ring near each end. The rings sit at 12 and 88 percent, so they move
 * along when a grip gets longer.
 */
const grip = (at: Frame, from: number, to: number, radius: number, material = LEATHER): Part[] => [
  limb(at.point(0, from, 0), at.point(0, to, 0), radius, radius, material),
  ...[0.12, 0.88].map((share) => ring(at.move(0, mix(from, to, share), 0), radius, 0.003, DARK_LEATHER)),
];

/** Both arms of a cross guard; `drop` bends their ends towards the tip. */
const cross = (at: Frame, high: number, wide: number, drop = 0, metal = FITTING): Part[] => [
  box(at.move(0, high, 0), [0.013, 0.013, 0.024], metal, 0.004),
  ...[1, -1].flatMap((side) => [
    limb(at.point(0, high, 0), at.point(0, high + drop, side * wide), 0.0105, 0.0085, metal),
    ball(at.move(0, high + drop, side * wide), 0.0125, metal),
  ]),
];

/**
 * A profile of height and radius turned around the grip's axis. `size` is the largest radius, and
 * the height follows from it.
 */
const pommel = (at: Frame, low: number, size: number, metal = FITTING): Part =>
  turned(
    at.move(0, low, 0),
    [
      [-size * 0.8, size * 0.4],
      [-size * 0.45, size],
      [size * 0.45, size],
      [size * 0.8, size * 0.5],
    ],
    metal,
  );

/** A bow of metal in front of the fingers. */
const knuckleBow = (at: Frame, metal: Material): Part[] => {
  // Heights and distances from the grip are paired by index, so both lists must keep the same
  // length. Each point after the first is then joined to the one before it: four points, three
  // limbs.
  const points = [0.058, 0.03, -0.03, -0.075].map((y, n) => at.point(0, y, [0.03, 0.062, 0.06, 0.012][n]!));
  return points.slice(1).map((to, n) => limb(points[n]!, to, 0.0065, 0.0065, metal));
};

/** Solids and ground metal of one weapon. */
interface Forged {
  /**
   * Solids, which `weaponHull` turns into a mesh and simplifies.
   */
  readonly parts: readonly Part[];
  /**
   * Left out for weapons without a blade; these can have no scabbard.
   */
  readonly blade?: Blade;
  /**
   * Finished hulls, which are combined as they are and not simplified.
   */
  readonly metal?: readonly Hull[];
}

/**
 * Each arm goes forwards to z = 0.05 at 60 percent of its height and back to -0.06 at its end. The
 * string joins both ends, so its z must match theirs.
 */
function bow(at: Frame, half: number, wood: Material): Part[] {
  return [
    ...[1, -1].flatMap((side) => [
      limb(at.point(0, 0, 0), at.point(0, side * half * 0.6, 0.05), 0.016, 0.012, wood),
      limb(at.point(0, side * half * 0.6, 0.05), at.point(0, side * half, -0.06), 0.012, 0.007, wood),
    ]),
    ...grip(at, -0.06, 0.06, 0.0175),
    limb(at.point(0, half, -0.06), at.point(0, -half, -0.06), 0.004, 0.004, LINEN),
  ];
}

/**
 * Finer than the limit for clothes, as many solids here are only a few millimetres thick.
 */
const WITHIN = 0.0012;
const SHOD = steel(6.4, 0.5, 'metal');

/**
 * Each entry is a function, so nothing is built until a weapon is asked for, and the flail can use
 * SPIKES, which is defined further down. `satisfies` checks the entries but keeps their names for
 * ForgedWeapon.
 */
const WEAPONS = {
  // Its point starts at 0.6 already, so the last 40 percent of the blade narrow to the tip.
  dagger: (at) => ({
    parts: [...grip(at, -0.055, 0.05, 0.013), ...cross(at, 0.056, 0.045), pommel(at, -0.066, 0.018)],
    blade: { from: 0.06, long: 0.25, outline: straight(0.021, 0.35, 0.6), section: RIDGED },
  }),
  // Barely wider than it is thick: half the width is 0.0105 at the root, against a thickness of
  // 0.0095.
  stiletto: (at) => ({
    parts: [
      ...grip(at, -0.055, 0.05, 0.0125, DARK_LEATHER),
      turned(
        at.move(0, 0.056, 0),
        [
          [-0.005, 0.03],
          [0.004, 0.034],
          [0.01, 0.014],
        ],
        BRONZE,
      ),
      ball(at.move(0, -0.064, 0), 0.016, BRONZE),
    ],
    blade: {
      from: 0.06,
      long: 0.31,
      outline: straight(0.0105, 0.6, 0.8),
      section: RIDGED,
      thick: 0.0095,
    },
  }),
  shortsword: (at) => ({
    parts: [
      ...grip(at, -0.055, 0.045, 0.0145, WOOD),
      box(at.move(0, 0.054, 0), [0.018, 0.011, 0.042], DARK_WOOD, 0.006),
      ball(at.move(0, -0.072, 0), 0.024, WOOD),
    ],
    blade: {
      from: 0.06,
      long: 0.46,
      // A waist, and a broad part before the long point.
      outline: (share) => {
        // The sine is 1 at share 0.31, where the waist has 0.036 * 0.68 = 0.0245, and 0 again from
        // 0.62 on, where the full 0.036 returns.
        const wide = 0.036 * (1 - 0.32 * Math.sin(Math.min(1, share / 0.62) * Math.PI));
        // The point begins at 0.66, just after the broad part. `rows` has entries at 0.31, 0.6 and
        // 0.68 so that these turns show in the mesh.
        const half = wide * clamp((1 - share) / 0.34, 0, 1);
        return [-half, half];
      },
      section: RIDGED,
      rows: [0, 0.16, 0.31, 0.46, 0.6, 0.68, 0.85, 1],
      thick: 0.007,
    },
  }),
  falchion: (at) => ({
    parts: [...grip(at, -0.06, 0.05, 0.0135), ...cross(at, 0.056, 0.062, 0.012), pommel(at, -0.075, 0.02)],
    blade: {
      from: 0.06,
      long: 0.58,
      // Broadest near the tip, with a back that is cut off.
      outline: (share) => {
        // Grows with the square of the share, from 0.03 at the guard to 0.064 at 0.78, so most of
        // the breadth comes late.
        const broad = 0.03 + 0.034 * Math.min(1, share / 0.78) ** 2;
        const point = clamp((1 - share) / 0.22, 0, 1);
        // Both sides run to 0.018 at the tip, where they must meet. The back moves there in a
        // straight line from -0.024, and the edge in a curve.
        return [mix(0.018, -0.024, point), mix(0.018, broad, Math.sqrt(point))];
      },
      section: BACKED,
      rows: [0, 0.25, 0.5, 0.66, 0.78, 0.86, 0.93, 1],
    },
  }),
  sword: (at) => ({
    parts: [...grip(at, -0.06, 0.05, 0.0135), ...cross(at, 0.058, 0.1), pommel(at, -0.078, 0.024)],
    blade: { from: 0.06, long: 0.68, outline: straight(0.038, 0.22), section: GROOVED },
  }),
  // The curved outline needs FINE_ROWS, as do those of other bent blades.
  sabre: (at) => ({
    parts: [
      ...grip(at, -0.06, 0.05, 0.013, DARK_LEATHER),
      ...knuckleBow(at, BRONZE),
      box(at.move(0, 0.056, 0), [0.014, 0.006, 0.045], BRONZE, 0.004),
      ball(at.move(0, -0.072, 0), 0.018, BRONZE),
    ],
    blade: { from: 0.06, long: 0.76, outline: curved(0.0185, 0.17), section: BACKED, rows: FINE_ROWS },
  }),
  // The grip is 0.17 long, against 0.11 for the sword, and the pommel sits lower to match.
  longsword: (at) => ({
    parts: [
      ...grip(at, -0.12, 0.05, 0.0135, DARK_LEATHER),
      ...cross(at, 0.058, 0.125, 0.018),
      turned(
        at.move(0, -0.138, 0).roll(Math.PI / 2),
        [
          [-0.013, 0.012],
          [-0.009, 0.026],
          [0.009, 0.026],
          [0.013, 0.012],
        ],
        FITTING,
      ),
    ],
    blade: {
      from: 0.06,
      long: 0.86,
      outline: straight(0.026, 0.4, 0.93),
      section: RIDGED,
      thick: 0.0075,
    },
  }),
  // A `belly` of 0.35 widens the blade towards the end: 0.029 at the guard becomes 0.0355 at share
  // 0.8.
  cutlass: (at) => ({
    parts: [
      ...grip(at, -0.06, 0.045, 0.0135, DARK_WOOD),
      ...knuckleBow(at, FITTING),
      // A bowl around the hand.
      turned(
        at.move(0, 0.05, 0.012),
        [
          [-0.026, 0.054],
          [-0.006, 0.046],
          [0.008, 0.018],
        ],
        FITTING,
      ),
      ball(at.move(0, -0.07, 0), 0.017, FITTING),
    ],
    blade: {
      from: 0.056,
      long: 0.6,
      outline: curved(0.029, 0.1, 0.35),
      section: BACKED,
      rows: FINE_ROWS,
    },
  }),
  // The grip reaches down to -0.22, and pommel and guard are placed to fit it.
  greatsword: (at) => ({
    parts: [...grip(at, -0.22, 0.05, 0.0155), ...cross(at, 0.062, 0.15, -0.012), pommel(at, -0.24, 0.028)],
    blade: {
      from: 0.065,
      long: 0.99,
      // Narrow and blunt above the guard, up to two lugs that catch other blades.
      outline: (share) => {
        // The lugs exist only for shares from 0.13 to 0.14, so `rows` must keep an entry in that
        // gap, here 0.135. The rows at 0.11 and 0.16 beside it keep them short; ROWS would miss
        // them altogether.
        if (share < 0.13) return [-0.024, 0.024];
        return share < 0.14 ? [-0.066, 0.066] : straight(0.041, 0.2, 0.92)(share);
      },
      section: GROOVED,
      rows: [0, 0.11, 0.135, 0.16, 0.4, 0.7, 0.92, 0.97, 1],
      thick: 0.0075,
    },
  }),
  flamberge: (at) => ({
    parts: [
      ...grip(at, -0.22, 0.05, 0.0155, DARK_LEATHER),
      ...cross(at, 0.062, 0.13, 0.03),
      pommel(at, -0.24, 0.026),
    ],
    blade: {
      from: 0.065,
      long: 0.99,
      outline: (share) => {
        const [back, edge] = straight(0.036, 0.25, 0.93)(share);
        // Six waves of 0.013 to each side, which fade over the last sixth so that the tip stays on
        // the axis. Back and edge shift together, so the width is unchanged. 48 steps give eight
        // to a wave; far fewer would flatten it.
        const wave = Math.sin(share * Math.PI * 12) * 0.013 * Math.min(1, (1 - share) * 6);
        return [back + wave, edge + wave];
      },
      section: RIDGED,
      rows: Array.from({ length: 49 }, (_, row) => row / 48),
      thick: 0.0075,
    },
  }),
  // The head's `high` and the height of the iron box around the shaft are both 0.44 and have to
  // change together.
  axe: (at) => ({
    parts: [
      shaft(at, -0.16, 0.53, 0.0155, WOOD),
      ...grip(at, -0.13, 0.02, 0.0175),
      box(at.move(0, 0.44, -0.016), [0.018, 0.036, 0.022], FITTING, 0.005),
    ],
    metal: [axeHead(at, 1, { high: 0.44, out: 0.17, tall: 0.085, beard: 1.6 })],
  }),
  // Two equal heads, one turned by half a turn. The turned fitting holds them at 0.58 and ends in
  // a spike at 0.78.
  battleAxe: (at) => ({
    parts: [
      shaft(at, -0.38, 0.6, 0.018, DARK_WOOD),
      ...grip(at, -0.3, 0.04, 0.0195),
      turned(
        at.move(0, 0.58, 0),
        [
          [-0.08, 0.021],
          [-0.06, 0.025],
          [0.06, 0.025],
          [0.08, 0.016],
          [0.2, 0.001],
        ],
        FITTING,
      ),
    ],
    metal: ([1, -1] as const).map((side) => axeHead(at, side, { high: 0.58, out: 0.205, tall: 0.165 })),
  }),
  // Seven flanges at equal angles around the shaft. The first and last rows of each are flat
  // repeats of their neighbours, which close it at both ends.
  mace: (at) => ({
    parts: [
      shaft(at, -0.14, 0.4, 0.0155, DARK_WOOD),
      ...grip(at, -0.12, 0.03, 0.0175),
      turned(
        at.move(0, 0.46, 0),
        [
          [-0.1, 0.019],
          [-0.07, 0.03],
          [0.05, 0.034],
          [0.075, 0.026],
          [0.105, 0.004],
        ],
        FITTING,
      ),
    ],
    metal: [0, 1, 2, 3, 4, 5, 6].map((turn) =>
      sheet(
        at.move(0, 0.46, 0).yaw((turn / 7) * Math.PI * 2),
        [
          [-0.075, 0.036],
          [-0.075, 0.036],
          [-0.015, 0.082],
          [0.02, 0.082],
          [0.072, 0.04],
          [0.072, 0.04],
        ].map(([y, out], row): SheetPoint[] => [
          [row === 0 || row === 5 ? 0 : 0.009, y!, 0.01],
          [row === 0 || row === 5 ? 0 : 0.007, y!, out! * 0.86],
          [0, y!, out!],
        ]),
        [ROOT, FACE],
      ),
    ),
  }),
  // The head hangs beside the shaft, not above it. Its spikes start at 0.05, inside the ball's
  // radius of 0.07, so no gap shows, and end at about 0.112.
  flail: (at) => {
    const head = at.move(0, 0.42, 0.2);
    // Ends of the chain: the cap of the shaft, and a point near the top of the ball.
    const [top, low] = [at.point(0, 0.655, 0.01), head.point(0, 0.07, -0.02)];
    return {
      parts: [
        shaft(at, -0.4, 0.62, 0.0175, DARK_WOOD),
        ...grip(at, -0.3, 0.03, 0.0195),
        turned(
          at.move(0, 0.62, 0),
          [
            [-0.06, 0.021],
            [0.02, 0.023],
            [0.036, 0.012],
          ],
          FITTING,
        ),
        // Each link is turned against the one before it.
        ...[0, 1, 2, 3, 4, 5].map((link) => {
          const along = Frame.along(between(top, low, link / 5), low, at.x);
          return ring(along.yaw((link % 2) * (Math.PI / 2)).roll(Math.PI / 2), 0.021, 0.0062, SHOD);
        }),
        ball(head, 0.07, FACE),
        ...SPIKES.map(([x, y, z]) =>
          limb(
            head.point(x * 0.05, y * 0.05, z * 0.05),
            head.point(x * 0.112, y * 0.112, z * 0.112),
            0.017,
            0.002,
            EDGE,
          ),
        ),
      ],
    };
  },
  // The striking face lies along +z and the beak along -z. The beak's outer rows are flat to close
  // it, and its `drop` grows to -0.045, which bends it downwards.
  warhammer: (at) => ({
    parts: [
      shaft(at, -0.36, 0.6, 0.0185, WOOD),
      ...grip(at, -0.28, 0.04, 0.02),
      box(at.move(0, 0.62, 0), [0.026, 0.036, 0.04], FITTING, 0.005),
      box(at.move(0, 0.62, 0.072), [0.034, 0.034, 0.036], FACE, 0.004),
      box(at.move(0, 0.62, 0.118), [0.042, 0.042, 0.014], EDGE, 0.004),
      ...[1, -1].map((side) => box(at.move(side * 0.018, 0.5, 0), [0.003, 0.1, 0.01], FITTING, 0.002)),
      limb(at.point(0, 0.65, 0), at.point(0, 0.74, 0), 0.014, 0.002, EDGE),
    ],
    // A beak on the other side.
    metal: [
      sheet(
        at.move(0, 0.62, 0).yaw(Math.PI),
        [-1, -1, 0, 1, 1].map((up, row): SheetPoint[] =>
          [
            [0.03, 0.034, 0.018, 0],
            [0.09, 0.026, 0.013, -0.004],
            [0.15, 0.012, 0.007, -0.022],
            [0.185, 0.001, 0, -0.045],
          ].map(([z, half, thick, drop]) => [
            row === 0 || row === 4 ? 0 : up === 0 ? thick! : thick! * 0.4,
            drop! + up * half!,
            z!,
          ]),
        ),
        [FITTING, FACE, EDGE],
      ),
    ],
  }),
  staff: (at) => ({
    parts: [
      shaft(at, -0.72, 0.82, 0.0165, WOOD),
      ...grip(at, -0.1, 0.08, 0.0185),
      // Iron at both ends.
      ...[-0.72, 0.82].flatMap((end) => {
        // Points from either end to the middle: the sleeve at 0.82 runs down to 0.72 with its ring
        // at 0.70, the one at -0.72 up to -0.62 with its ring at -0.60.
        const inwards = end < 0 ? 1 : -1;
        return [
          limb(at.point(0, end, 0), at.point(0, end + inwards * 0.1, 0), 0.0205, 0.0205, SHOD),
          ring(at.move(0, end + inwards * 0.12, 0), 0.019, 0.005, SHOD),
        ];
      }),
    ],
  }),
  // `half` reaches from the grip to one end, so this bow is 1.2 metres high and the next one 1.52.
  bow: (at) => ({ parts: bow(at, 0.6, WOOD) }),
  longBow: (at) => ({ parts: bow(at, 0.76, DARK_WOOD) }),
} as const satisfies Record<string, (at: Frame) => Forged>;
/**
 * Names of the weapons above, so a new entry there is accepted by both functions below.
 */
export type ForgedWeapon = keyof typeof WEAPONS;

/** Directions of a flail's spikes. */
const SPIKES = [
  [0, 1, 0],
  [0, -1, 0],
  [0, 0.3, 0.95],
  [0.82, 0.3, -0.48],
  [-0.82, 0.3, -0.48],
  [0.82, -0.35, 0.45],
  [-0.82, -0.35, 0.45],
  [0, -0.35, -0.94],
] as const;

/**
 * Joins the simplified solids with the blade and other metal, which keep the exact rows given for
 * them.
 */
export function weaponHull(name: ForgedWeapon, at: Frame): Hull {
  const { parts, blade, metal = [] }: Forged = WEAPONS[name](at);
  return combineHulls([
    meshParts(parts, { within: WITHIN }),
    ...(blade ? [bladeHull(at, blade)] : []),
    ...metal,
  ]);
}

/** Follows the blade, with a mouth and a tip of metal. */
export function scabbardHull(name: ForgedWeapon, at: Frame): Hull {
  // Uses the blade alone, at the same frame, so the scabbard lines up with the weapon made there.
  const { blade }: Forged = WEAPONS[name](at);
  if (!blade) throw new Error(`[bodies] no blade: ${name}`);
  // A sleeve around the blade between two shares of its length. `more` is the extra distance by
  // which fittings stand out from the leather.
  const cover = (low: number, high: number, more: number, material: Material): Hull => {
    const shares = Array.from({ length: 9 }, (_, row) => mix(low, high, row / 8));
    const rows = shares.map((share) => {
      // The outline is read no further than 0.92, as the sleeve would otherwise shrink to the
      // blade's point. The height below still uses the full share, which may pass 1.
      const [back, edge] = blade.outline(Math.min(share, 0.92));
      return [0, 0.15, 0.85, 1].map(
        (place): SheetPoint => [
          place % 1 === 0 ? 0 : 0.011 + more,
          blade.from + blade.long * share,
          mix(back - 0.005 - more, edge + 0.005 + more, place),
        ],
      );
    });
    // Flat copies of the first and last row close both ends.
    const flat = (row: readonly SheetPoint[]) => row.map(([, y, z]): SheetPoint => [0, y, z]);
    return sheet(at, [flat(rows[0]!), ...rows, flat(rows.at(-1)!)], [material, material, material]);
  };
  // Metal overlaps the leather and reaches beyond it at both ends, 0.02 before 0.03 and 1.04 after
  // 1.02, and its 0.002 keeps the surfaces apart.
  return combineHulls([
    cover(0.03, 1.02, 0, DARK_LEATHER),
    cover(0.02, 0.08, 0.002, BRONZE),
    cover(0.9, 1.04, 0.002, BRONZE),
  ]);
}
