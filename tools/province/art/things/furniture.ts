/** Furniture, equipment and ornaments of halls and studies. */

import { weapon } from '../figures/arms';
import { BRONZE, cloth, DARK_LEATHER, DARK_STEEL, DARK_WOOD, GOLD, STEEL, WOOD } from '../figures/materials';
import { RAMP, type Ramp } from '../palette';
import type { Frame } from '../solids/frame';
import { noise3 } from '../solids/grains';
import { ball, blend, box, limb, type Material, type Part, plate, ring, turned } from '../solids/solid';

/**
 * The rails and posts sit at z = -0.05 and the weapons at 0.05, so the weapons hang in front of
 * the wood.
 */
export function weaponRack(at: Frame): Part[] {
  const rails = [0.35, 1.05].map((y) => box(at.move(0, y, -0.05), [0.62, 0.045, 0.035], WOOD));
  const posts = [-0.62, 0.62].map((x) => box(at.move(x, 0.68, -0.05), [0.045, 0.68, 0.05], DARK_WOOD));
  // The quarter turn is applied to each weapon alike. Those given an extra half turn by pitch are
  // upside down, so their origins are set higher, at 1.15.
  const hung = (x: number, y: number) => at.move(x, y, 0.05).yaw(Math.PI / 2);
  return [
    ...posts,
    ...rails,
    ...weapon('spear', hung(-0.45, 0.75)),
    ...weapon('axe', hung(-0.22, 0.62)),
    ...weapon('sword', hung(0.03, 1.15).pitch(Math.PI)),
    ...weapon('mace', hung(0.25, 0.65)),
    ...weapon('curvedSword', hung(0.46, 1.15).pitch(Math.PI)),
  ];
}

/**
 * The parts are stacked by height from one origin without measuring each other, so moving the
 * torso means moving shoulders, helmet, visor slit and plume as well. The three feet are 2.1
 * radians apart, close to a third of a turn.
 */
export function armourStand(at: Frame): Part[] {
  return [
    limb(at.point(0, 0, 0), at.point(0, 1.5, 0), 0.035, 0.035, WOOD),
    ...[0, 1, 2].map((n) =>
      limb(
        at.point(0, 0.12, 0),
        at.point(Math.sin(n * 2.1) * 0.28, 0, Math.cos(n * 2.1) * 0.28),
        0.026,
        0.026,
        WOOD,
      ),
    ),
    blend(
      0.06,
      ball(at.move(0, 1.22, 0), [0.2, 0.2, 0.13], STEEL),
      ball(at.move(0, 1, 0), [0.15, 0.16, 0.11], STEEL),
    ),
    turned(
      at,
      [
        [0.72, 0.21],
        [0.9, 0.15],
      ],
      { ...STEEL, tone: 7 },
    ),
    ...[1, -1].map((side) => ball(at.move(side * 0.22, 1.33, 0), [0.095, 0.085, 0.095], STEEL)),
    turned(
      at,
      [
        [1.48, 0.1],
        [1.62, 0.115],
        [1.74, 0.07],
        [1.77, 0.02],
      ],
      STEEL,
    ),
    box(at.move(0, 1.61, 0.1), [0.07, 0.01, 0.018], { ramp: RAMP.dark, tone: 1 }, 0.002),
    limb(at.point(0, 1.75, 0), at.point(0, 1.72, -0.18), 0.03, 0.012, cloth(RAMP.red, 7)),
  ];
}

export function globe(at: Frame): Part[] {
  // Land is painted onto the sea ball and is no solid of its own.
  const sea: Material = {
    ramp: RAMP.blue,
    tone: 6.5,
    shine: 0.3,
    // Noise above 0.06 becomes land, and undefined leaves the sea as it is. The offset of 3 picks
    // which part of the noise is used, so changing it redraws the continents.
    paint: (x, y, z) => (noise3(x * 9 + 3, y * 9, z * 9) > 0.06 ? { ramp: RAMP.olive, tone: 8 } : undefined),
  };
  // The radii nest: the ball has 0.25, the tilted bronze ring 0.29 and the level wooden ring 0.3.
  // The globe therefore touches neither ring. In the turned profiles, each pair is a height and a
  // radius.
  return [
    turned(
      at,
      [
        [0, 0.2],
        [0.05, 0.17],
        [0.08, 0.04],
        [0.5, 0.035],
      ],
      DARK_WOOD,
    ),
    ball(at.move(0, 0.78, 0), 0.25, sea),
    ring(
      at
        .move(0, 0.78, 0)
        .pitch(Math.PI / 2)
        .roll(0.4),
      0.29,
      0.016,
      BRONZE,
    ),
    ring(at.move(0, 0.78, 0), 0.3, 0.016, DARK_WOOD),
  ];
}

export function telescope(at: Frame): Part[] {
  // One tilted frame carries all three tube sections, so their heights are distances along the
  // tube. The sections overlap by 0.02, as from -0.12 to -0.1, which leaves no gap between them.
  const tube = at.move(0, 1.05, 0).roll(0.75).yaw(0.3);
  return [
    ...[0, 1, 2].map((n) =>
      limb(
        at.point(0, 1, 0),
        at.point(Math.sin(n * 2.1) * 0.34, 0, Math.cos(n * 2.1) * 0.34),
        0.022,
        0.018,
        WOOD,
      ),
    ),
    turned(
      tube,
      [
        [-0.42, 0.035],
        [-0.1, 0.037],
      ],
      GOLD,
    ),
    turned(
      tube,
      [
        [-0.12, 0.05],
        [0.24, 0.052],
      ],
      DARK_LEATHER,
    ),
    turned(
      tube,
      [
        [0.22, 0.066],
        [0.6, 0.072],
      ],
      GOLD,
    ),
  ];
}

/**
 * The ball's lowest point is 0.21 - 0.13 = 0.08, slightly below the stand's top at 0.1, so it sits
 * in the stand instead of balancing on it.
 */
export function crystalBall(at: Frame): Part[] {
  const glass: Material = {
    ramp: RAMP.teal,
    tone: 9,
    shine: 1,
    shading: 0.7,
    // Plum clouds appear where the noise passes 0.24. The higher frequency than on the globe makes
    // them small in relation to the ball.
    paint: (x, y, z) => (noise3(x * 16, y * 16, z * 16) > 0.24 ? { ramp: RAMP.plum, tone: 9 } : undefined),
  };
  return [
    turned(
      at,
      [
        [0, 0.12],
        [0.03, 0.1],
        [0.07, 0.07],
        [0.1, 0.09],
      ],
      GOLD,
    ),
    ball(at.move(0, 0.21, 0), 0.13, glass),
  ];
}

export function cage(at: Frame): Part[] {
  const bars = Array.from({ length: 12 }, (_, n) => {
    // Dividing by 12, the number of bars, spaces them 30 degrees apart and keeps the last from
    // falling on the first. Bar 3 stands at a quarter turn. A different count must be changed in
    // both places.
    const turn = (n / 12) * Math.PI * 2;
    return limb(
      at.point(Math.cos(turn) * 0.36, 0.05, Math.sin(turn) * 0.36),
      at.point(Math.cos(turn) * 0.36, 1.45, Math.sin(turn) * 0.36),
      0.014,
      0.014,
      DARK_STEEL,
    );
  });
  // The bars run from 0.05 to 1.45, so their ends are buried in the floor, which reaches 0.06, and
  // in the roof, which begins at 1.42.
  return [
    turned(
      at,
      [
        [0, 0.4],
        [0.06, 0.4],
      ],
      DARK_WOOD,
    ),
    ...bars,
    ring(at.move(0, 0.75, 0), 0.37, 0.016, DARK_STEEL),
    turned(
      at,
      [
        [1.42, 0.4],
        [1.46, 0.4],
        [1.7, 0.06],
        [1.72, 0.05],
      ],
      DARK_STEEL,
    ),
    ring(at.move(0, 1.78, 0).pitch(Math.PI / 2), 0.06, 0.014, DARK_STEEL),
  ];
}

/** Hangs down from the frame's origin. */
export function chain(at: Frame, long: number): Part[] {
  // The length is rounded to whole links: 1.3 / 0.075 = 17.3 gives 17. Odd links are rolled by 1.3
  // radians, about 74 degrees, so that neighbours stand across each other. A length below half a
  // link gives an empty list.
  return Array.from({ length: Math.round(long / 0.075) }, (_, link) =>
    ring(
      at
        .move(0, -link * 0.075 - 0.04, 0)
        .pitch(Math.PI / 2)
        .roll((link & 1) * 1.3),
      0.036,
      0.011,
      DARK_STEEL,
    ),
  );
}

export function banner(at: Frame, ground: Ramp = RAMP.red): Part[] {
  const field: Material = {
    ...cloth(ground, 6),
    // The coordinates are relative to the middle of the cloth, so y = 0 is at a height of 1.5.
    paint: (x, y) => {
      // The sine shapes the top of the crown: it is 0.1 high at x = 0 and rises to about 0.17 near
      // x = 0.065 on either side.
      const crown = Math.abs(x) < 0.13 && y > 0 && y < 0.1 + Math.abs(Math.sin(x * 24)) * 0.07;
      // Gold runs down both sides beyond 0.23 of the half-width 0.27, and in a thin circle of
      // radius 0.2 around the crown.
      const edge = Math.abs(x) > 0.23 || Math.abs(Math.hypot(x, y - 0.08) - 0.2) < 0.014;
      return crown || edge ? { ramp: RAMP.gold, tone: 8 } : undefined;
    },
  };
  // The two pointed tails start at 0.92, just above the cloth's lower edge at 0.9, so no gap
  // opens. They use the plain cloth, as the painted pattern is measured from the middle of the
  // box.
  return [
    limb(at.point(0, 0, 0), at.point(0, 2.25, 0), 0.025, 0.02, WOOD),
    limb(at.point(-0.32, 2.1, 0.03), at.point(0.32, 2.1, 0.03), 0.02, 0.02, WOOD),
    box(at.move(0, 1.5, 0.04), [0.27, 0.6, 0.012], field, 0.005),
    ...[1, -1].map((side) =>
      plate(
        at.point(side * 0.27, 0.92, 0.04),
        at.point(0, 0.92, 0.04),
        at.point(side * 0.2, 0.66, 0.04),
        0.014,
        cloth(ground, 6),
      ),
    ),
    ball(at.move(0, 2.28, 0), 0.045, GOLD),
  ];
}

export function cupboard(at: Frame, kind: 'wardrobe' | 'drawers' | 'shelf'): Part[] {
  // These are half sizes, as box expects. A wardrobe of 0.98 is thus 1.96 tall, plus the 0.06 by
  // which the body is raised.
  const [wide, tall] = kind === 'wardrobe' ? [0.55, 0.98] : kind === 'drawers' ? [0.5, 0.45] : [0.6, 0.85];
  const front: Material = {
    ...WOOD,
    tone: 6.6,
    paint: (x, y, z) => {
      // The body reaches z = 0.24, so this limits the lines and knobs to the front and a narrow
      // strip of the sides.
      if (z < 0.2) return undefined;
      // For drawers, the height is mapped to 0 to 3, and lines lie near whole numbers: at y = 0.15
      // with tall = 0.45 it is 0.6 / 0.45 * 1.5 = 2. For doors, lines lie around the centre and
      // along both outer edges.
      const line =
        kind === 'drawers'
          ? Math.abs(((((y + tall) / tall) * 1.5) % 1) - 0.5) > 0.46
          : Math.abs(x) < 0.012 || Math.abs(Math.abs(x) - wide * 0.5) > wide * 0.4;
      // Multiplying by 0.3, the height of one drawer, turns the fraction back into a length, so
      // the knob is round. The absolute x gives a knob on each side.
      const knob =
        kind === 'drawers'
          ? Math.hypot(Math.abs(x) - 0.2, ((((y + tall) / tall) * 1.5) % 1) * 0.3 - 0.15) < 0.025
          : Math.hypot(Math.abs(x) - 0.06, y) < 0.025;
      // The knob is tested first because a door knob at 0.06 lies close to the dark centre line
      // and would otherwise be cut by it.
      return knob ? { ramp: RAMP.gold, tone: 9 } : line ? { ramp: RAMP.wood, tone: 3.5 } : undefined;
    },
  };
  const body = at.move(0, tall + 0.06, 0);
  const feet = [-1, 1].map((side) =>
    box(at.move(side * (wide - 0.05), 0.04, 0), [0.05, 0.05, 0.2], DARK_WOOD),
  );
  const cornice = box(
    body.move(0, tall + 0.02, 0.01),
    [wide + 0.04, 0.035, 0.27],
    { ...WOOD, tone: 7.5 },
    0.012,
  );
  // Wardrobes and drawers are one solid box with a painted front. The open shelf goes on to build
  // real boards, since its contents must be visible between them.
  if (kind !== 'shelf') return [box(body, [wide, tall, 0.24], front, 0.01), ...feet, cornice];
  const boards = [-0.82, -0.28, 0.26, 0.8].map((share) =>
    box(body.move(0, share * tall, 0), [wide, 0.022, 0.2], WOOD, 0.004),
  );
  const goods = [0, 1, 2, 3, 4, 5, 6, 7, 8].map((n) => {
    // Fills three columns and three rows, each slightly above its board. Item 5 is in column 2 and
    // row 1: x = 0.36 and y = -0.25 * 0.85 = -0.21. The shares must follow those of the boards,
    // and the topmost board stays empty.
    const spot = body.move(((n % 3) - 1) * wide * 0.6, [-0.79, -0.25, 0.29][Math.floor(n / 3)]! * tall, 0.05);
    const ramp = [RAMP.brick, RAMP.blue, RAMP.cream, RAMP.olive][n % 4]!;
    // Odd items are round vessels and even ones are boxes. As the colour also depends on n,
    // vessels come out blue or olive and boxes brick or cream.
    return n & 1
      ? turned(
          spot,
          [
            [0, 0.07],
            [0.13, 0.1],
            [0.22, 0.05],
            [0.25, 0.06],
          ],
          { ramp, tone: 8, shine: 0.3 },
        )
      : box(spot.move(0, 0.08, 0), [0.11, 0.08, 0.09], { ramp, tone: 7, grain: 'hide' });
  });
  return [
    ...boards,
    box(body.move(0, 0, -0.2), [wide, tall, 0.015], DARK_WOOD),
    ...[-1, 1].map((side) => box(body.move(side * wide, 0, 0), [0.025, tall, 0.21], WOOD)),
    ...goods,
    cornice,
  ];
}
