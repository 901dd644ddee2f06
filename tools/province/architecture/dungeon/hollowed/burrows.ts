/** Cave blocks of tunnels and small chambers: four quarters around a centre, in other combinations for each theme. */

import type { Bore } from '../../kit/cave';
import type { WallSide } from '../../kit/rooms';
import { type DungeonBuilder, MIDDLE, SIDE, type Spot } from '../dungeonBuilder';
import { fillDen, type Hollow } from '../rooms/fillDen';
import { standLandmark } from '../rooms/landmarks';
import { kindOf } from '../themes';
import { type Turns, turnedSpot } from '../turning';
import { chamber, dress, hollow, lavaPool, type Point, tunnel } from './caves';

/** A quarter, drawn for the south-western corner. Its tunnels start on the passages along x = MIDDLE and z = MIDDLE. */
interface Burrow {
  /**
   * A third number in a point is the floor height there, taken as 0 if left out, so tunnels start
   * level with the passages.
   */
  readonly tunnels: readonly (readonly Point[])[];
  /**
   * Applies to all tunnels of the quarter: radius 1.7 instead of 1.9 and height 3 instead of 3.4.
   */
  readonly narrow?: boolean;
  /**
   * A chamber's floor is set apart from its tunnel's, so the two numbers must be kept equal where
   * they meet, as with 2.2 at the first ledge of the climb. Left out, the floor is 0 and the
   * height 4.4.
   */
  readonly chambers: readonly (Hollow & { readonly floor?: number; readonly height?: number })[];
}

/**
 * Blocks pick from this list by position and wrap round at its length, so inserting, removing or
 * moving an entry changes the quarters of existing blocks. Each plan must touch x = MIDDLE or z =
 * MIDDLE, or nothing joins it to the centre.
 */
const BURROWS: readonly Burrow[] = [
  // Two chambers between one side and the other.
  {
    tunnels: [
      [
        [MIDDLE, 11],
        [16, 9],
        [9, 16],
        [10, MIDDLE],
      ],
    ],
    chambers: [
      { at: [16, 9], radius: 4.2, foes: 1 },
      { at: [9, 16], radius: 3.8, foes: 1 },
    ],
  },
  // A climb over three ledges.
  {
    tunnels: [
      [
        [MIDDLE, 18],
        [18, 18, 1],
        [11, 17, 2.2],
        [9.4, 10, 3.6],
        [16.6, 9, 4.8],
      ],
    ],
    chambers: [
      { at: [11, 17], radius: 3.6, floor: 2.2, foes: 1 },
      { at: [9.4, 10], radius: 3.6, floor: 3.6, foes: 1 },
      { at: [16.6, 9], radius: 3.2, floor: 4.8, hoard: true },
    ],
  },
  // Down to a pool.
  {
    tunnels: [
      [
        [13, MIDDLE],
        [14, 19, -1.2],
        [12, 11, -2.8],
      ],
    ],
    chambers: [{ at: [12, 11], radius: 5.6, floor: -2.8, height: 6.4, foes: 2 }],
  },
  // A narrow tunnel to a hidden chamber.
  {
    tunnels: [
      [
        [MIDDLE, 8],
        [18, 6],
        [12, 9],
        [7, 7],
      ],
      [
        [14, MIDDLE],
        [15, 18],
      ],
    ],
    narrow: true,
    chambers: [
      { at: [7, 7], radius: 3.2, hoard: true },
      { at: [15, 17], radius: 4, foes: 1 },
    ],
  },
  // One very high chamber.
  {
    tunnels: [
      [
        [MIDDLE, 13],
        [14, 13],
        [13, MIDDLE],
      ],
    ],
    chambers: [{ at: [13, 13], radius: 6.6, height: 8, foes: 2 }],
  },
  // Tunnels around a pillar of rock.
  {
    tunnels: [
      [
        [MIDDLE, 10],
        [18, 7],
        [9, 8],
        [7, 16],
        [11, MIDDLE],
      ],
      [
        [18, 7],
        [17, 16],
        [7, 16],
      ],
    ],
    chambers: [
      { at: [9, 8], radius: 3.6, foes: 1 },
      { at: [17, 16], radius: 3.4, foes: 1 },
    ],
  },
  // Down in steps.
  {
    tunnels: [
      [
        [MIDDLE, 12],
        [18, 12, -1.2],
        [14, 18, -2.4],
        [9.4, 11, -3.8],
      ],
    ],
    chambers: [
      { at: [15, 18], radius: 3.6, floor: -2.4, foes: 1 },
      { at: [9.4, 11], radius: 3.8, floor: -3.8, foes: 1, hoard: true },
    ],
  },
];
/** Offset in the list of quarters from one theme to the next. */
const STRIDE = 3;

/**
 * These spots lie 6 inside the block, while the wide mouth bores from caves.ts reach 7 inside, so
 * a tunnel that starts here overlaps its mouth.
 */
const MOUTHS: Record<WallSide, Spot> = {
  south: [MIDDLE, 6],
  north: [MIDDLE, SIDE - 6],
  west: [6, MIDDLE],
  east: [SIDE - 6, MIDDLE],
};
const EVERYWHERE: readonly WallSide[] = ['south', 'north', 'west', 'east'];

/**
 * Radius, floor and height pass through unchanged, because a turn about the vertical moves just
 * the two end points.
 */
function turned(bore: Bore, turns: Turns): Bore {
  return { ...bore, from: turnedSpot(bore.from, turns), to: turnedSpot(bore.to, turns) };
}

interface Shape {
  /**
   * Goes to the cave and also shifts which den each hollow gets, so a new seed changes the
   * furnishing too.
   */
  readonly seed: number;
  readonly sides: readonly WallSide[];
  /**
   * The order counts: each further corner takes the next plan in the list, so the same corners in
   * another order give another block.
   */
  readonly corners: readonly Turns[];
  /** Index of the first corner's quarter. */
  readonly first: number;
  /**
   * Without it the centre is a round chamber of radius 4 at floor 0 and height 4.8.
   */
  readonly middle?: Hollow & { readonly floor?: number; readonly height?: number };
  /**
   * Takes effect just when 'south' is also among the sides, since the door is built while going
   * through the open sides.
   */
  readonly door?: 'south';
}

/** Digs the passages, the centre and the quarters, and places foes and loot. */
function burrow(d: DungeonBuilder, shape: Shape): ReturnType<typeof hollow> {
  const middle = shape.middle ?? { at: [MIDDLE, MIDDLE], radius: 4 };
  const kind = kindOf(d.theme);
  // With theme kind 1 and first 6, two corners get plans (3 + 6) % 7 = 2 and (3 + 7) % 7 = 3. At
  // most four corners are used and there are seven plans, so no plan occurs twice in a block. A
  // stride of 3 shares no factor with 7, so seven successive kinds start at seven different plans.
  const quarters = shape.corners.map((turns, index) => ({
    turns,
    plan: BURROWS[(kind * STRIDE + shape.first + index) % BURROWS.length]!,
  }));
  // Each way ends at the centre's own floor, so it becomes a ramp if the centre is sunk or raised.
  const ways = shape.sides.flatMap((side) => tunnel([MOUTHS[side], [...middle.at, middle.floor ?? 0]], 2.1));
  // Quarters need these passages even if the block is closed on that side.
  const inner = shape.corners.flatMap((turns) =>
    (
      [
        [MIDDLE, 10],
        [10, MIDDLE],
      ] as const
    ).flatMap((end) => tunnel([turnedSpot(end, turns), [MIDDLE, MIDDLE]], 2)),
  );
  // Bores are built in the coordinates of the south-western corner first and turned last, so a
  // plan needs no variants for the other corners.
  const dug = quarters.flatMap(({ turns, plan }) =>
    [
      ...plan.tunnels.flatMap((points) => tunnel(points, plan.narrow ? 1.7 : 1.9, plan.narrow ? 3 : 3.4)),
      ...plan.chambers.map(({ at, radius, floor, height }) => chamber(...at, radius, floor, height ?? 4.4)),
    ].map((bore) => turned(bore, turns)),
  );
  const heart = chamber(...middle.at, middle.radius, middle.floor, middle.height ?? 4.8);
  const cave = hollow(d, shape.seed, shape.sides, [heart, ...ways, ...inner, ...dug], shape.door);
  const { dens = ['grove'] } = d.theme;
  // The centre comes first and the chambers follow in corner order; this index picks the den
  // below. The plans still hold unturned spots, so each one is turned here to match the dug bores.
  const hollows = [
    middle,
    ...quarters.flatMap(({ turns, plan }) =>
      plan.chambers.map((den) => ({ ...den, at: turnedSpot(den.at, turns) })),
    ),
  ];
  // The pool sits half a radius off the centre along both axes, so at (+2, -2) for a radius of 4.
  // It has to come before fillDen, which is told of the pool if the theme made one and gets an
  // empty list otherwise.
  for (const [index, den] of hollows.entries()) {
    const aside = den.radius * 0.5;
    const pool = [den.at[0] + aside, den.at[1] - aside] as const;
    const lava = lavaPool(d, cave, ...pool, 1.3) ? [pool] : [];
    fillDen(d, cave, den, dens[(index + shape.seed) % dens.length]!, index + shape.seed, lava);
  }
  // Props stand at the mouths. Rails are drawn along z, so at the west and east sides they need a
  // quarter turn to follow the tunnel.
  dress(
    d,
    cave,
    shape.sides.map(
      (side) => [...MOUTHS[side], side === 'west' || side === 'east' ? Math.PI / 2 : 0] as const,
    ),
  );
  return cave;
}

/** What lies along the first tunnel, metres beside its middle. */
const MOUTH_THINGS = [
  ['mushroomsCave', 1.9, 6.4],
  ['stalagmite', -1.9, 6.8],
  ['standingTorch', -1.6, 8.8],
  ['bonesHeap', 1.4, 9.6],
  ['mushroomsCave', -1.5, 12],
  ['stalagmite', 1.6, 13.4],
] as const;
const MUSHROOM_LIGHT = [0.25, 0.7, 0.62] as const;

export function hollowedMouth(d: DungeonBuilder): void {
  const cave = burrow(d, {
    seed: 71,
    sides: EVERYWHERE,
    corners: [1, 2],
    first: 2,
    door: 'south',
    middle: { at: [MIDDLE, 24], radius: 6.2, height: 6, foes: 1 },
  });
  // The floor height can be asked for only once burrow has returned the finished cave.
  d.stage.marker('start', [MIDDLE, cave.floorAt(MIDDLE, 8.4), 8.4], 0);
  // The offsets stay within the 2.1 radius of the southern way, so nothing is set into the rock.
  // Each thing takes the floor height at its own spot, and mushrooms also get a light half a metre
  // above it.
  for (const [thing, aside, z] of MOUTH_THINGS) {
    const position = [MIDDLE + aside, cave.floorAt(MIDDLE + aside, z), z] as const;
    if (thing === 'standingTorch') d.stage.lamp(thing, position);
    else d.stage.flat('decor', thing, position);
    if (thing === 'mushroomsCave') d.stage.light([position[0], position[1] + 0.5, z], 5, MUSHROOM_LIGHT);
  }
  standLandmark(d, cave, [MIDDLE, 25]);
}

export function hollowedWarren(d: DungeonBuilder): void {
  burrow(d, { seed: 73, sides: EVERYWHERE, corners: [0, 1, 2, 3], first: 0 });
}

/**
 * Starting at 4 makes the choice wrap: for theme kind 0, corners 2, 0, 3 and 1 get plans 4, 5, 6
 * and 0.
 */
export function hollowedMaze(d: DungeonBuilder): void {
  burrow(d, { seed: 79, sides: EVERYWHERE, corners: [2, 0, 3, 1], first: 4 });
}

/** A pit with ledges, and the boss at its bottom. */
export function hollowedPit(d: DungeonBuilder): void {
  // The four ways slope from 0 at the mouths to -3.4 here, while the inner passages for the two
  // quarters keep their floor at 0 up to the centre.
  const cave = burrow(d, {
    seed: 83,
    sides: EVERYWHERE,
    corners: [1, 3],
    first: 5,
    middle: { at: [MIDDLE, MIDDLE], radius: 9.5, floor: -3.4, height: 11, foes: 2 },
  });
  d.addBoss(cave, [MIDDLE, 28], [MIDDLE, 31]);
  lavaPool(d, cave, 20.5, 28.5, 2.2);
}

/**
 * Just the south is open, yet the quarter may join on its other side: for theme kind 2 it gets
 * plan (6 + 1) % 7 = 0, whose tunnel ends at [10, MIDDLE]. The inner passages in burrow make that
 * end reachable.
 */
export function hollowedNook(d: DungeonBuilder): void {
  burrow(d, { seed: 89, sides: ['south'], corners: [0], first: 1 });
}

export function hollowedSide(d: DungeonBuilder): void {
  burrow(d, { seed: 97, sides: ['south'], corners: [3], first: 4 });
}

export function hollowedPair(d: DungeonBuilder): void {
  burrow(d, { seed: 101, sides: ['south'], corners: [0, 3], first: 6 });
}

export function hollowedElbow(d: DungeonBuilder): void {
  burrow(d, { seed: 103, sides: ['south', 'east'], corners: [3], first: 2 });
}

export function hollowedBow(d: DungeonBuilder): void {
  burrow(d, { seed: 107, sides: ['south', 'east'], corners: [0], first: 5 });
}
