/** Weapons by their names, including artifacts. Each is aligned with y, with its grip at the frame's origin. */

import type { TextureRecord } from '../../../../src/assets/records';
import { FIGURE_SIDES } from '../../../../src/core/codes/textures';
import { blade, hilt, shaft, shield, type Weapon, weapon } from '../figures/arms';
import {
  BLADE,
  BONE,
  cloth,
  DARK_STEEL,
  DARK_WOOD,
  GOLD,
  glowing,
  LEATHER,
  LINEN,
  STEEL,
  trimmed,
  WOOD,
} from '../figures/materials';
import { RAMP } from '../palette';
import { Frame } from '../solids/frame';
import { shoot } from '../solids/shoot';
import { ball, box, limb, type Material, type Part, ring } from '../solids/solid';
import { skull } from '../things/household';

const EBONY: Material = { ramp: RAMP.dark, tone: 10, shine: 0.9 };
/**
 * The materials are fixed when the table is built, and the parts are made later for whichever
 * frame the caller passes. The other makers below work the same way.
 */
const plain =
  (kind: Weapon, metal: Material = BLADE, second: Material = STEEL) =>
  (at: Frame): Part[] =>
    weapon(kind, at, metal, second);
/**
 * Guard and grip come from hilt, and the blade starts 0.06 above the origin, where the hand is.
 * Without a bend the blade is straight.
 */
const sword =
  (
    length: number,
    width: number,
    guard: number,
    bend = 0,
    metal: Material = BLADE,
    second: Material = STEEL,
  ) =>
  (at: Frame): Part[] => [...hilt(at, guard, second), ...blade(at, 0.06, length, width, metal, bend)];

/** A blade with a wavy edge. */
function flamberge(at: Frame): Part[] {
  // Nine points, 0.125 apart, from 0.07 to 1.07 along the weapon. The sine moves them by up to
  // 0.028 to either side, which makes the wave.
  const points = Array.from({ length: 9 }, (_, n) =>
    at.point(0, 0.07 + n * 0.125, Math.sin(n * 1.9) * 0.028),
  );
  // Takes the first three parts of the greatsword and puts eight wavy sections in place of the
  // rest, so it depends on the order in which weapon returns its parts. After slice(1), points[n]
  // is the point before `to`. Each section ends with the radius at which the next one starts.
  return [
    ...weapon('greatsword', at).slice(0, 3),
    ...points
      .slice(1)
      .map((to, n) =>
        limb(points[n]!, to, 0.017 - n * 0.001, 0.016 - n * 0.001, BLADE, { flat: 2, front: at.z }),
      ),
  ];
}

function flail(at: Frame): Part[] {
  // The head hangs in front of the shaft and below its top; the chain has to bridge that distance.
  const head = at.move(0, 0.5, 0.36);
  // Five links lead from the shaft's top towards the head and are tilted alternately, so that
  // neighbours interlock. The seven spikes point in scattered directions; the sideways part of
  // each is 0.11 long, so every tip stands out of the ball of 0.075.
  return [
    shaft(at, -0.4, 0.66, 0.017, DARK_WOOD),
    ...[0, 1, 2, 3, 4].map((n) =>
      ring(at.move(0, 0.68 - n * 0.02, 0.015 + n * 0.06).pitch(n & 1 ? 1.2 : 0.2), 0.026, 0.009, STEEL),
    ),
    ball(head, 0.075, STEEL),
    ...[0, 1, 2, 3, 4, 5, 6].map((n) =>
      limb(
        head.origin,
        head.point(Math.sin(n * 2.4) * 0.11, Math.cos(n * 1.7) * 0.1, Math.cos(n * 2.4) * 0.11),
        0.022,
        0.005,
        STEEL,
      ),
    ),
  ];
}

function arrow(at: Frame): Part[] {
  // The steel head starts at 0.34, below the end of the shaft at 0.36, so there is no gap. The
  // three feathers are 2.1 radians apart, about a third of a turn.
  return [
    shaft(at, -0.34, 0.36, 0.008),
    limb(at.point(0, 0.34, 0), at.point(0, 0.44, 0), 0.022, 0.004, STEEL),
    ...[0, 1, 2].map((n) =>
      limb(at.point(0, -0.32, 0), at.yaw(n * 2.1).point(0.026, -0.24, 0), 0.014, 0.006, cloth(RAMP.red, 7)),
    ),
  ];
}

const bow =
  (long: number, wood: Material) =>
  (at: Frame): Part[] => {
    const half = long / 2;
    // Each arm of the bow curves forward to 0.09 at 60% of its length and then back to -0.07,
    // where the string runs. The string must stay the last part and a single limb: bowFrames
    // removes it from the end of the list and uses its ends as the bow's tips.
    return [
      ...[1, -1].flatMap((side) => [
        limb(at.point(0, 0, 0.04), at.point(0, side * half * 0.6, 0.09), 0.016, 0.012, wood),
        limb(at.point(0, side * half * 0.6, 0.09), at.point(0, side * half, -0.07), 0.012, 0.007, wood),
      ]),
      limb(at.point(0, -0.06, 0.045), at.point(0, 0.06, 0.045), 0.02, 0.02, LEATHER),
      limb(at.point(0, half, -0.07), at.point(0, -half, -0.07), 0.005, 0.005, LINEN),
    ];
  };

const shieldOf =
  (kind: Parameters<typeof shield>[0], face: Material, rim: Material = STEEL) =>
  (at: Frame): Part[] =>
    shield(kind, at, face, rim);
/**
 * Steel with a brighter vertical stripe down the middle, 0.028 wide.
 */
const SPLIT = trimmed({ ...STEEL, tone: 7 }, RAMP.steel, 10.5, (x) => Math.abs(x) < 0.014);

/** A staff with an individual head. */
const crowned =
  (head: (at: Frame) => readonly Part[]) =>
  (at: Frame): Part[] => [shaft(at, -0.7, 0.66, 0.018, DARK_WOOD), ...head(at.move(0, 0.7, 0))];

/**
 * The keys must match the names of the item templates exactly. The type promises a function for
 * any string, but an unknown name gives undefined, so callers have to test for it, as
 * paintWeaponView does.
 */
export const ARMS: Readonly<Record<string, (at: Frame) => Part[]>> = {
  Dagger: plain('dagger'),
  Stiletto: sword(0.28, 0.007, 0.045),
  Quarterstaff: plain('staff'),
  Shortsword: sword(0.46, 0.016, 0.07),
  Falchion: sword(0.58, 0.021, 0.06, 0.06),
  Broadsword: sword(0.68, 0.02, 0.1),
  Sabre: sword(0.74, 0.013, 0.05, 0.16),
  Longsword: sword(0.82, 0.014, 0.1),
  Cutlass: sword(0.6, 0.019, 0.045, 0.13),
  Greatsword: plain('greatsword'),
  Flamberge: flamberge,
  Mace: plain('mace', STEEL),
  'Great Flail': flail,
  Warhammer: plain('hammer', STEEL),
  'Hand Axe': plain('axe', STEEL),
  'Battle Axe': plain('greatAxe', STEEL),
  'Short Bow': bow(0.95, WOOD),
  'Long Bow': bow(1.4, { ...WOOD, ramp: RAMP.tan, tone: 6 }),
  Arrow: arrow,
  Buckler: shieldOf('buckler', STEEL),
  'Round Shield': shieldOf('round', SPLIT),
  'Kite Shield': shieldOf('kite', SPLIT),
  'Tower Shield': shieldOf('tower', SPLIT),

  "Ruvaz's Razor": sword(0.3, 0.016, 0.05, 0.05, EBONY, { ramp: RAMP.red, tone: 7, shine: 0.6 }),
  'Mace of Molag Bal': plain('mace', EBONY),
  Wabbajack: crowned((at) => [
    ...skull(at.move(0, -0.02, 0).yaw(0.5), 0.17),
    ball(at.move(0, 0.18, 0), 0.035, glowing(RAMP.plum, 11)),
  ]),
  Volendrung: plain('hammer', { ...GOLD, tone: 7 }),
  "Auriel's Bow": bow(1.3, GOLD),
  Chrysamere: (at) => weapon('greatsword', at, { ...BLADE, ramp: RAMP.teal, tone: 11 }, GOLD),
  'Staff of Magnus': crowned((at) => [
    ball(at.move(0, 0.05, 0), 0.055, glowing(RAMP.teal, 12)),
    ring(
      at
        .move(0, 0.05, 0)
        .pitch(Math.PI / 2)
        .roll(Math.PI / 2),
      0.09,
      0.016,
      GOLD,
    ),
  ]),
  "Auriel's Shield": shieldOf(
    'kite',
    trimmed(GOLD, RAMP.cream, 12, (x, y) => Math.hypot(x, y - 0.1) < 0.06),
    GOLD,
  ),
  'Spell Breaker': shieldOf(
    'tower',
    trimmed(
      { ...DARK_STEEL, ramp: RAMP.teal, tone: 6 },
      RAMP.gold,
      9,
      (x, y) => Math.abs(Math.hypot(x, y) - 0.12) < 0.015 || Math.abs(x) < 0.012,
    ),
    GOLD,
  ),
  'Ebony Blade': sword(0.86, 0.013, 0.06, 0.1, EBONY, BONE),
  Wand: (at) => [
    limb(at.point(0, -0.12, 0), at.point(0, 0.2, 0), 0.014, 0.009, DARK_WOOD),
    ball(at.move(0, 0.22, 0), 0.022, glowing(RAMP.teal, 12)),
    ring(at.move(0, -0.03, 0), 0.015, 0.006, GOLD),
  ],
  'Wood-Axe': plain('axe', { ...STEEL, tone: 6.5 }),
  'Pick-Axe': (at) => [
    shaft(at, -0.4, 0.42, 0.017),
    limb(at.point(0, 0.42, 0), at.point(0, 0.33, 0.28), 0.026, 0.007, DARK_STEEL),
    limb(at.point(0, 0.42, 0), at.point(0, 0.33, -0.28), 0.026, 0.007, DARK_STEEL),
  ],
  // The spade is held above its blade, so the blade lies on the negative side of y; the short
  // crossbar closes the upper end.
  Spade: (at) => [
    shaft(at, -0.5, 0.4, 0.016),
    box(at.move(0, -0.62, 0), [0.012, 0.15, 0.1], { ...DARK_STEEL, tone: 6.5 }, 0.02),
    limb(at.point(0, 0.41, -0.06), at.point(0, 0.41, 0.06), 0.015, 0.015, WOOD),
  ],
  Sickle: (at) => {
    // Eight points over 2.94 radians, almost half a circle. The arc rises from 0.08 to about 0.28
    // and comes back down to 0.12, while z grows from 0.03 to about 0.31.
    const arc = Array.from({ length: 8 }, (_, n) =>
      at.point(0, 0.08 + Math.sin(n * 0.42) * 0.2, 0.03 + (1 - Math.cos(n * 0.42)) * 0.14),
    );
    // Neighbouring sections share a radius: the first ends at 0.017, where the second begins. The
    // last one ends at 0.005, so with several more points the radius would fall below zero.
    return [
      shaft(at, -0.12, 0.08, 0.016),
      ...arc
        .slice(1)
        .map((to, n) => limb(arc[n]!, to, 0.019 - n * 0.002, 0.017 - n * 0.002, STEEL, { flat: 0.5 })),
    ];
  },
  'Repair Hammer': plain('smithHammer', STEEL),
  'Fishing Rod': (at) => [
    limb(at.point(0, -0.5, 0), at.point(0, 0.7, 0.05), 0.013, 0.005, WOOD),
    limb(at.point(0, 0.7, 0.05), at.point(0, 0.1, 0.24), 0.004, 0.004, LINEN),
    ball(at.move(0, 0.08, 0.24), 0.022, { ramp: RAMP.red, tone: 7 }),
  ],
  'Broken Blade': (at) => [
    ...hilt(at, 0.08, STEEL),
    ...blade(at, 0.06, 0.22, 0.016, { ...STEEL, ramp: RAMP.tan, tone: 6 }),
  ],
};

/** Height above the ground at which a flying arrow is drawn, in metres. */
const FLIES_AT = 0.25;

/** A flying arrow from one of the eight sides. */
export function flyingArrow(side: number): TextureRecord {
  // Arrows are built along y; a quarter turn lays this one flat, lengthwise to the view at side 0.
  const flying = new Frame([0, FLIES_AT, 0]).pitch(Math.PI / 2);
  // The sides divide a full turn evenly: with eight sides, side 2 is a quarter turn. The yaw is
  // passed to shoot, and the arrow itself stays as it is.
  const yaw = (side / FIGURE_SIDES) * Math.PI * 2;
  return shoot([{ parts: arrow(flying) }], { yaw, perMetre: 90, pitch: 0 });
}

/** Seen from the side, pointing right. */
export function arrowInFlight(): TextureRecord {
  // A quarter roll turns the arrow from upright to lying across the picture.
  const lying = new Frame([0, 0, 0]).roll(Math.PI / 2);
  return shoot([{ parts: arrow(lying) }], { perMetre: 60, pitch: 0, trimBelow: true });
}
