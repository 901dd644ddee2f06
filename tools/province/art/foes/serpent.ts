/** The sea serpent: a neck above the water, and coils that break the surface behind it. */

import type { Vec3 } from '../../../../src/core/units';
import { beastHead } from '../figures/beastHead';
import { BONE } from '../figures/materials';
import { RAMP } from '../palette';
import { Frame } from '../solids/frame';
import { limb, type Material, type Part, plate } from '../solids/solid';
import { crawler, type Moment } from './crawlers';

const SCALES: Material = { ramp: RAMP.teal, tone: 5.2, grain: 'scales', shine: 0.35 };
const BELLY: Material = { ramp: RAMP.cream, tone: 7.4, grain: 'scales' };
const FIN: Material = { ramp: RAMP.brick, tone: 5.6, grain: 'hide' };

/** Height above the figure's feet at which the water begins, in metres. */
const WATERLINE = 1.9;

/** From below the water to the back of the head. */
function neck({ turn, blow, walking, hurt }: Moment): readonly Vec3[] {
  // The sway reaches the upper points by 0.4, 0.8 and 1, while the two lowest stay fixed, so the
  // neck bends from the water up. A full `blow` of 1 takes the head from 0.15 to 1.5 forward and
  // from 3.85 down to 2.86. `Math.max` stops a negative blow, a drawing back, from lifting the
  // head.
  const sway = Math.sin(turn) * (walking ? 0.24 : 0.12);
  const lunge = blow * 0.9;
  const shrinks = hurt ? 0.3 : 0;
  return [
    [0, 0.3, -1],
    [0, 1.5, -0.75],
    [sway * 0.4, 2.4, -0.35 + lunge * 0.2],
    [sway * 0.8, 3.2 - Math.max(0, lunge) * 0.25, -0.3 + lunge * 0.7],
    [sway, 3.85 - Math.max(0, lunge) * 1.1 - shrinks, 0.15 + lunge * 1.5 - shrinks],
  ];
}

/** A coil of its back. `lag` is the phase of the wave along the body. */
function coil(z: number, high: number, { turn }: Moment, lag: number): Part[] {
  const top = WATERLINE + high + Math.sin(turn - lag) * 0.16;
  // The ends lie 0.9 under the waterline, which hides the open ends of the arch. With `high` at
  // 0.75 the crest moves between 2.49 and 2.81.
  const points: readonly Vec3[] = [
    [0, WATERLINE - 0.9, z + 0.75],
    [0, top - 0.25, z + 0.42],
    [0, top, z],
    [0, top - 0.25, z - 0.42],
    [0, WATERLINE - 0.9, z - 0.75],
  ];
  // Higher coils are thicker: 0.75 gives 0.36, and 0.45 gives about 0.32. Index 2 is the crest, so
  // the fin depends on the order of the points.
  return [...tube(points, 0.36 * (0.7 + high * 0.4), SCALES), fin(points[2]!, [0, 1, -0.2], 0.3)];
}

/**
 * Joins neighbours: after `slice(1)` the index `at` points to the previous point, so nine points
 * give eight limbs.
 */
const tube = (points: readonly Vec3[], thick: number, skin: Material): Part[] =>
  points.slice(1).map((to, at) => limb(points[at]!, to, thick, thick * 0.96, skin));

function fin([x, y, z]: Vec3, [, up, back]: Vec3, size: number): Part {
  const tip: Vec3 = [x, y + 0.2 + up * size, z + back * size - size * 0.5];
  return plate([x, y + 0.1, z + size * 0.6], [x, y + 0.1, z - size * 0.7], tip, 0.03, FIN);
}

function dead(): Part[] {
  // Nine points wind along the ground from z 2.4 to -2.4.
  const along = Array.from({ length: 9 }, (_, at): Vec3 => [Math.sin(at * 0.9) * 0.5, 0.3, 2.4 - at * 0.6]);
  return tube(along, 0.32, SCALES);
}

export const seaSerpent = crawler(
  (moment) => {
    const spine = neck(moment);
    // The living head sits on the fifth point of `neck`, which must therefore keep five. The dead
    // one lies at 2.6, just in front of the first point of the body on the ground.
    const top = moment.dead ? ([0, 0.35, 2.6] as const) : spine[4]!;
    const look = new Frame(top).pitch(moment.dead ? 0 : 0.2 + moment.blow * 0.25);
    const head = beastHead(
      look,
      {
        size: 0.34,
        muzzle: [0.62, 0.17],
        ears: 'none',
        horns: [0.55, BONE],
        fangs: BONE,
        eyes: [RAMP.gold, 13],
      },
      SCALES,
      SCALES,
      moment.dead ? 0.5 : Math.max(0.15, moment.blow),
    );
    if (moment.dead) return { parts: [...dead(), ...head.parts], marks: head.marks };
    // The spine moved forward and slightly down. Its limbs are thinner than the scaly ones, so the
    // pale belly comes through at the front and stays hidden at the back.
    const throat = spine.map(([x, y, z]): Vec3 => [x, y - 0.06, z + 0.13]);
    return {
      parts: [
        ...spine.slice(1).map((to, at) => limb(spine[at]!, to, 0.43 - at * 0.045, 0.4 - at * 0.045, SCALES)),
        ...throat.slice(1).map((to, at) => limb(throat[at]!, to, 0.36 - at * 0.04, 0.33 - at * 0.04, BELLY)),
        ...spine.slice(1, 4).map(([x, y, z]) => fin([x, y, z - 0.32], [0, 0.3, -1], 0.42)),
        ...coil(-2.1, 0.75, moment, 0.8),
        ...coil(-3.6, 0.45, moment, 1.9),
        ...head.parts,
      ],
      marks: head.marks,
    };
  },
  true,
  { perMetre: 26 },
);
