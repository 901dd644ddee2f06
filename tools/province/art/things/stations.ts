/** Crafting stations. Each stands on the floor and is as high as a table. */

import { cloth, DARK_STEEL, DARK_WOOD, GOLD, glowing, STEEL, STONE, WOOD } from '../figures/materials';
import { RAMP } from '../palette';
import type { Frame } from '../solids/frame';
import { ball, box, limb, type Material, type Part, ring, turned } from '../solids/solid';
import { candle, flame } from './household';

/**
 * Box sizes are half extents, so wide is half the table's width. The top's upper face lies at 0.82
 * + 0.045 = 0.865, and the stations place their tools by that height. The legs reach 0.78,
 * slightly into the underside of the top.
 */
function table(at: Frame, wide: number, top: Material, legs: Material = DARK_WOOD): Part[] {
  return [
    box(at.move(0, 0.82, 0), [wide, 0.045, 0.3], top, 0.01),
    ...[-1, 1].flatMap((x) =>
      [-1, 1].map((z) => box(at.move(x * (wide - 0.07), 0.39, z * 0.22), [0.045, 0.39, 0.045], legs, 0.008)),
    ),
    box(at.move(0, 0.22, 0), [wide - 0.08, 0.025, 0.03], legs, 0.006),
  ];
}

/**
 * There is no time here, so the two flames get fixed moments, 0.1 and 0.6, that give them
 * different shapes.
 */
export function forge(at: Frame): Part[] {
  const bricks: Material = {
    ...STONE,
    ramp: RAMP.brick,
    tone: 5,
    // Returns mortar for a joint and undefined to keep the brick. Courses are 1/9 high and bricks
    // 1/5 long. The added 20 and 3 keep the values positive, since a remainder of a negative
    // number would be negative and break the pattern. At y 0.05 and x 0 the brick fraction is 0,
    // so it is mortar; at x 0.1 it is 0.5, so it is brick.
    paint: (x, y) => {
      // Odd courses are shifted by half a brick.
      const row = Math.floor(y * 9 + 20);
      return (y * 9 + 20) % 1 < 0.12 || Math.abs((((x + 3) * 5 + (row & 1) * 0.5) % 1) - 0.5) > 0.45
        ? { ramp: RAMP.stone, tone: 4 }
        : undefined;
    },
  };
  // The glowing ball rises to 0.86 and the dark one beneath it to 0.84, so embers show in the
  // middle of a dark rim.
  return [
    box(at.move(0, 0.36, 0), [0.62, 0.36, 0.42], bricks, 0.02),
    box(at.move(0, 0.74, 0), [0.66, 0.04, 0.45], { ...STONE, tone: 6 }, 0.015),
    ball(at.move(0, 0.78, 0.02), [0.4, 0.06, 0.26], { ramp: RAMP.dark, tone: 5, grain: 'stone' }),
    ball(at.move(0, 0.81, 0.04), [0.26, 0.05, 0.17], glowing(RAMP.gold, 9)),
    ...flame(at.move(-0.06, 0.82, 0.02), 0.26, 0.1),
    ...flame(at.move(0.1, 0.82, 0.05), 0.18, 0.6),
    box(at.move(0, 1.5, -0.22), [0.3, 0.7, 0.18], bricks, 0.02),
    box(at.move(0, 1.18, -0.05), [0.46, 0.07, 0.34], { ...STONE, tone: 5.5 }, 0.02),
    limb(at.point(0.5, 0.82, 0.3), at.point(0.86, 0.9, 0.2), 0.014, 0.014, DARK_STEEL),
  ];
}

/**
 * The tool on the plank shares its yaw of 0.1 and starts at 0.915, just above the plank's face at
 * 0.912. The straw rings lie on the floor, with odd ones further forward.
 */
export function workbench(at: Frame): Part[] {
  return [
    ...table(at, 0.78, { ...WOOD, tone: 8 }),
    box(at.move(-0.1, 0.89, 0.02).yaw(0.1), [0.44, 0.022, 0.08], { ramp: RAMP.straw, tone: 9.5 }, 0.006),
    box(at.move(0.16, 0.95, 0.02).yaw(0.1), [0.12, 0.035, 0.04], DARK_WOOD, 0.012),
    limb(at.point(0.2, 0.97, 0.02), at.point(0.24, 1.06, 0.02), 0.02, 0.026, DARK_WOOD),
    box(at.move(0.68, 0.9, 0.16), [0.08, 0.09, 0.08], DARK_STEEL, 0.015),
    limb(at.point(0.6, 0.9, 0.28), at.point(0.78, 0.9, 0.28), 0.012, 0.012, STEEL),
    ...[0, 1, 2, 3, 4].map((n) =>
      ring(at.move(-0.5 + n * 0.21, 0.03, 0.25 + (n & 1) * 0.07), 0.035, 0.011, {
        ramp: RAMP.straw,
        tone: 9,
      }),
    ),
  ];
}

/**
 * The large block's underside is at 0.86, a little inside the table top. The second block has
 * centre and half height both 0.13, so it rests on the floor.
 */
export function masonTable(at: Frame): Part[] {
  return [
    ...table(at, 0.62, STONE),
    box(at.move(-0.08, 1, 0).yaw(0.2), [0.22, 0.14, 0.17], { ...STONE, tone: 9.5 }, 0.015),
    box(at.move(0.36, 0.91, 0.08), [0.05, 0.04, 0.09], DARK_STEEL, 0.01),
    limb(at.point(0.36, 0.91, 0.08), at.point(0.5, 0.89, 0.26), 0.016, 0.016, WOOD),
    box(at.move(0.3, 0.13, 0.12).yaw(0.5), [0.17, 0.13, 0.15], { ...STONE, tone: 7 }, 0.04),
  ];
}

/**
 * The pitched ring and the ball flattened in depth share one centre and form a framed lens. The
 * ring's lowest point, 1.11, dips into the stand, which ends at 0.86 + 0.26 = 1.12.
 */
export function jewellerTable(at: Frame): Part[] {
  return [
    ...table(at, 0.56, cloth(RAMP.plum, 4)),
    turned(
      at.move(0.24, 0.86, 0),
      [
        [0, 0.09],
        [0.03, 0.08],
        [0.05, 0.02],
        [0.26, 0.02],
      ],
      GOLD,
    ),
    ring(at.move(0.24, 1.2, 0).pitch(Math.PI / 2), 0.09, 0.014, GOLD),
    ball(at.move(0.24, 1.2, 0), [0.085, 0.085, 0.012], { ramp: RAMP.teal, tone: 11, shine: 1 }),
    ...[RAMP.red, RAMP.grass, RAMP.blue, RAMP.gold].map((ramp, n) =>
      ball(at.move(-0.34 + n * 0.12, 0.89, 0.14 - (n & 1) * 0.1), 0.034, { ramp, tone: 8, shine: 1 }),
    ),
    ...candle(at.move(-0.4, 0.86, -0.14), 0.2, 0.2),
  ];
}

export function enchantingTable(at: Frame): Part[] {
  const runes: Material = {
    ...STONE,
    tone: 5,
    // Two thin circles enclose a band of 14 strokes. The count must be whole, or the strokes would
    // not meet where the angle jumps from pi to -pi. Height is ignored, and the disc's side at
    // radius 0.42 lies outside the pattern.
    paint: (x, _y, z) => {
      const out = Math.hypot(x, z);
      const lined = Math.abs(out - 0.3) < 0.014 || Math.abs(out - 0.22) < 0.01;
      const strokes = out > 0.23 && out < 0.29 && Math.sin(Math.atan2(z, x) * 14) > 0.7;
      return lined || strokes ? { ramp: RAMP.teal, tone: 13 } : undefined;
    },
  };
  // The orb's underside is at 0.98, so it floats above the disc, whose top is at 0.83. The three
  // small balls rest on that top.
  return [
    turned(
      at,
      [
        [0, 0.3],
        [0.08, 0.26],
        [0.14, 0.13],
        [0.66, 0.12],
        [0.76, 0.24],
      ],
      { ...STONE, tone: 6 },
    ),
    turned(
      at.move(0, 0.76, 0),
      [
        [0, 0.42],
        [0.07, 0.42],
      ],
      runes,
    ),
    ball(at.move(0, 1.08, 0), 0.1, glowing(RAMP.teal, 11)),
    ...[0, 1, 2].map((n) =>
      ball(at.move(Math.sin(n * 2.1) * 0.34, 0.86, Math.cos(n * 2.1) * 0.3), 0.03, glowing(RAMP.plum, 10)),
    ),
  ];
}
