/** All lamps and fires, with animated flames. */

import type { TextureRecord } from '../../../../src/assets/records';
import type { LIGHTS } from '../../catalogue';
import { DARK_STEEL, DARK_WOOD, GOLD, glowing, STEEL, STONE, WOOD } from '../figures/materials';
import { RAMP } from '../palette';
import { Frame } from '../solids/frame';
import { type Shot, shoot } from '../solids/shoot';
import { ball, box, limb, type Part, ring, turned } from '../solids/solid';
import { chain } from './furniture';
import { candle, flame } from './household';

/**
 * Standing lamps use this point as the floor. The chandelier uses it as its hook and builds
 * downwards with negative heights.
 */
const FOOT = new Frame([0, 0, 0]);
/** Small objects are seen from close up. */
const NEAR: Shot = { perMetre: 100, pitch: 0.42, yaw: 0.25 };
const FAR: Shot = { perMetre: 50, pitch: 0.16, yaw: 0.3 };
const FRONT: Shot = { perMetre: 50, pitch: 0.12 };
/** Hangs from the upper edge of its image. */
const HUNG: Shot = { perMetre: 50, pitch: 0, trimBelow: true };

/**
 * Six frames at nine per second make a loop of two thirds of a second.
 */
const FLAMES = { frames: 6, perSecond: 9 };

/** The model of each lamp at a time from 0 to 1. */
const LAMPS: Record<
  (typeof LIGHTS)[number],
  { readonly shot: Shot; readonly at: (time: number) => readonly Part[] }
> = {
  candle: {
    shot: NEAR,
    // Each pair given to turned is a height, then a radius. The stem ends at 0.05 and the candle
    // starts at 0.04, so it sits slightly inside and no gap shows.
    at: (time) => [
      turned(
        FOOT,
        [
          [0, 0.06],
          [0.012, 0.065],
          [0.02, 0.025],
          [0.05, 0.022],
        ],
        GOLD,
      ),
      ...candle(FOOT.move(0, 0.04, 0), 0.13, time),
    ],
  },
  candelabra: {
    shot: { ...NEAR, perMetre: 70, pitch: 0.1, yaw: 0 },
    // The two side arms leave the stem at 0.36, run out to 0.42 and then rise straight to 0.5,
    // just under the outer candles at 0.51. The middle candle stands on the stem itself, whose top
    // is at 0.52.
    at: (time) => [
      turned(
        FOOT,
        [
          [0, 0.13],
          [0.03, 0.1],
          [0.06, 0.03],
          [0.4, 0.022],
          [0.52, 0.035],
        ],
        GOLD,
      ),
      ...[-0.2, 0.2].flatMap((x) => [
        limb(FOOT.point(0, 0.36, 0), FOOT.point(x, 0.42, 0), 0.014, 0.014, GOLD),
        limb(FOOT.point(x, 0.42, 0), FOOT.point(x, 0.5, 0), 0.014, 0.02, GOLD),
      ]),
      ...[-0.2, 0, 0.2].flatMap((x, n) => candle(FOOT.move(x, 0.51, 0), 0.12, time, n * 0.37)),
    ],
  },
  chandelier: {
    shot: { ...HUNG, pitch: -0.12 },
    // The rods start at -0.5, above the end of the 0.55 chain, so the two overlap. A step of 2.1
    // radians is about a third of a turn and 0.785 about an eighth, which spaces three rods and
    // eight candles evenly. Changing a count means changing its step too.
    at: (time) => [
      ...chain(FOOT, 0.55),
      ring(FOOT.move(0, -0.78, 0), 0.52, 0.03, DARK_WOOD),
      ...[0, 1, 2].map((n) =>
        limb(
          FOOT.point(0, -0.5, 0),
          FOOT.point(Math.sin(n * 2.1) * 0.5, -0.78, Math.cos(n * 2.1) * 0.5),
          0.012,
          0.012,
          DARK_STEEL,
        ),
      ),
      ...[0, 1, 2, 3, 4, 5, 6, 7].flatMap((n) =>
        candle(
          FOOT.move(Math.sin(n * 0.785) * 0.52, -0.76, Math.cos(n * 0.785) * 0.52),
          0.13,
          time,
          n * 0.29,
        ),
      ),
    ],
  },
  wallTorch: {
    shot: { ...FRONT, perMetre: 70, trimBelow: true },
    // The stick leans away from the wall plate. At height 0.28 it has come forward by 0.12 * 0.28
    // / 0.34, about 0.1, which is where the cup is placed; moving either end of the stick means
    // moving cup and flame.
    at: (time) => [
      box(FOOT.move(0, 0.1, -0.05), [0.05, 0.1, 0.012], DARK_STEEL),
      limb(FOOT.point(0, 0, 0), FOOT.point(0, 0.34, 0.12), 0.018, 0.026, WOOD),
      turned(
        FOOT.move(0, 0.28, 0.1),
        [
          [0, 0.03],
          [0.07, 0.05],
        ],
        DARK_STEEL,
      ),
      ...flame(FOOT.move(0, 0.3, 0.11), 0.36, time),
    ],
  },
  standingTorch: {
    shot: FRONT,
    // The cup's heights are measured from the floor, so it spans 1.4 to 1.55. The pole ends and
    // the flame starts within that span, which hides both ends.
    at: (time) => [
      limb(FOOT.point(0, 0, 0), FOOT.point(0, 1.45, 0), 0.022, 0.022, DARK_STEEL),
      ...[0, 1, 2].map((n) =>
        limb(
          FOOT.point(0, 0.2, 0),
          FOOT.point(Math.sin(n * 2.1) * 0.22, 0, Math.cos(n * 2.1) * 0.22),
          0.018,
          0.018,
          DARK_STEEL,
        ),
      ),
      turned(
        FOOT,
        [
          [1.4, 0.03],
          [1.5, 0.11],
          [1.55, 0.12],
        ],
        DARK_STEEL,
      ),
      ...flame(FOOT.move(0, 1.5, 0), 0.46, time),
    ],
  },
  brazier: {
    shot: FAR,
    // The legs end at radius 0.16 at height 0.6, where the bowl is already 0.27 wide, so their
    // tops are hidden inside it. The coals bulge to 0.81, just over the rim at 0.75.
    at: (time) => [
      ...[0, 1, 2].map((n) =>
        limb(
          FOOT.point(Math.sin(n * 2.1) * 0.16, 0.6, Math.cos(n * 2.1) * 0.16),
          FOOT.point(Math.sin(n * 2.1) * 0.28, 0, Math.cos(n * 2.1) * 0.28),
          0.022,
          0.02,
          DARK_STEEL,
        ),
      ),
      turned(
        FOOT,
        [
          [0.5, 0.12],
          [0.6, 0.27],
          [0.72, 0.32],
          [0.75, 0.33],
        ],
        DARK_STEEL,
      ),
      ball(FOOT.move(0, 0.74, 0), [0.27, 0.07, 0.27], glowing(RAMP.red, 8)),
      ...[0, 1, 2].flatMap((n) =>
        flame(
          FOOT.move(Math.sin(n * 2.1 + 1) * 0.13, 0.74, Math.cos(n * 2.1 + 1) * 0.1),
          0.5 - n * 0.07,
          time,
          n * 0.36,
        ),
      ),
    ],
  },
  fireplace: {
    shot: FRONT,
    // Each log lies 0.08 higher than the one before. The depth terms make the first log run
    // forwards from left to right and the other two backwards, so they cross. The odd index makes
    // the middle flame larger, 0.77 against 0.55.
    at: (time) => [
      ...[-0.1, 0.14, 0].map((x, n) =>
        limb(
          FOOT.point(x - 0.3, 0.07 + n * 0.08, n * 0.08),
          FOOT.point(x + 0.3, 0.09 + n * 0.08, 0.1 - n * 0.08),
          0.062,
          0.055,
          DARK_WOOD,
        ),
      ),
      ...[-0.24, 0, 0.23].flatMap((x, n) =>
        flame(FOOT.move(x, 0.14, 0.06), 0.55 + (n & 1) * 0.22, time, n * 0.41),
      ),
    ],
  },
  campfire: {
    shot: FAR,
    // Nine stones at steps of 0.7 and five logs at steps of 1.26 both add up to 6.3, almost
    // exactly one full turn. The logs lean inwards and meet at height 0.34.
    at: (time) => [
      ...[0, 1, 2, 3, 4, 5, 6, 7, 8].map((n) =>
        ball(FOOT.move(Math.sin(n * 0.7) * 0.42, 0.05, Math.cos(n * 0.7) * 0.42), [0.1, 0.085, 0.1], STONE),
      ),
      ...[0, 1, 2, 3, 4].map((n) =>
        limb(
          FOOT.point(Math.sin(n * 1.26) * 0.3, 0.05, Math.cos(n * 1.26) * 0.3),
          FOOT.point(0, 0.34, 0),
          0.045,
          0.035,
          DARK_WOOD,
        ),
      ),
      ...[0, 1, 2].flatMap((n) =>
        flame(
          FOOT.move(Math.sin(n * 2.1) * 0.12, 0.12, Math.cos(n * 2.1) * 0.12 + 0.05),
          0.72 - n * 0.13,
          time,
          n * 0.36,
        ),
      ),
    ],
  },
  streetLamp: {
    shot: FRONT,
    // The profiles are stacked by height: collar to 2.44, glass to 2.7, then the roof. Moving one
    // joint means changing both neighbours and the bars. The bars stand 0.005 outside the glass at
    // both ends, and the 0.78 offset turns them to the diagonals, so none stands in the middle of
    // the front view.
    at: (time) => [
      turned(
        FOOT,
        [
          [0, 0.13],
          [0.14, 0.1],
          [0.2, 0.045],
          [2.4, 0.035],
        ],
        DARK_STEEL,
      ),
      limb(FOOT.point(-0.16, 2.2, 0), FOOT.point(0.16, 2.2, 0), 0.014, 0.014, DARK_STEEL),
      turned(
        FOOT,
        [
          [2.4, 0.07],
          [2.44, 0.09],
        ],
        DARK_STEEL,
      ),
      turned(
        FOOT,
        [
          [2.44, 0.085],
          [2.7, 0.125],
        ],
        glowing(RAMP.gold, 11 + Math.sin(time * Math.PI * 2) * 0.6),
      ),
      ...[0, 1, 2, 3].map((n) =>
        limb(
          FOOT.point(Math.sin(n * 1.57 + 0.78) * 0.09, 2.44, Math.cos(n * 1.57 + 0.78) * 0.09),
          FOOT.point(Math.sin(n * 1.57 + 0.78) * 0.13, 2.7, Math.cos(n * 1.57 + 0.78) * 0.13),
          0.012,
          0.012,
          DARK_STEEL,
        ),
      ),
      turned(
        FOOT,
        [
          [2.7, 0.16],
          [2.84, 0.05],
          [2.92, 0.02],
        ],
        DARK_STEEL,
      ),
    ],
  },
  lantern: {
    shot: { ...NEAR, pitch: 0.15 },
    // The glow swings around tone 11.5 by up to 0.7 and completes one sine wave per loop. The bars
    // reach 0.01 into base and cap. A ring lies flat by default, so the quarter-turn pitch stands
    // the handle up; its lowest point, 0.27 - 0.04, meets the top of the cap at 0.23.
    at: (time) => [
      turned(
        FOOT,
        [
          [0, 0.075],
          [0.03, 0.075],
        ],
        DARK_STEEL,
      ),
      turned(
        FOOT,
        [
          [0.03, 0.055],
          [0.17, 0.055],
        ],
        glowing(RAMP.gold, 11.5 + Math.sin(time * Math.PI * 2) * 0.7),
      ),
      ...[0, 1, 2, 3].map((n) =>
        limb(
          FOOT.point(Math.sin(n * 1.57) * 0.062, 0.02, Math.cos(n * 1.57) * 0.062),
          FOOT.point(Math.sin(n * 1.57) * 0.062, 0.18, Math.cos(n * 1.57) * 0.062),
          0.007,
          0.007,
          DARK_STEEL,
        ),
      ),
      turned(
        FOOT,
        [
          [0.17, 0.078],
          [0.23, 0.025],
        ],
        DARK_STEEL,
      ),
      ring(FOOT.move(0, 0.27, 0).pitch(Math.PI / 2), 0.04, 0.006, STEEL),
    ],
  },
  magicOrb: {
    shot: { ...FRONT, perMetre: 70, trimBelow: true },
    at: (time) => {
      // One full turn per loop, so angles built from whole multiples of it end where they began.
      const turn = time * Math.PI * 2;
      // The small balls circle once per loop while bobbing twice. The pale ball stays still on the
      // front of the orb as its highlight.
      return [
        ball(FOOT.move(0, 0.3, 0), 0.1 + Math.sin(turn) * 0.006, glowing(RAMP.teal, 12)),
        ball(FOOT.move(-0.03, 0.34, 0.09), 0.04, glowing(RAMP.cream, 14)),
        ...[0, 1, 2].map((n) =>
          ball(
            FOOT.move(
              Math.sin(turn + n * 2.1) * 0.19,
              0.3 + Math.cos(turn * 2 + n) * 0.05,
              Math.cos(turn + n * 2.1) * 0.19,
            ),
            0.019,
            glowing(RAMP.teal, 13.5),
          ),
        ),
      ];
    },
  },
  lavaGlow: {
    shot: FAR,
    at: (time) => [
      ball(FOOT.move(0, 0, 0), [0.55, 0.05, 0.3], glowing(RAMP.red, 7)),
      ball(FOOT.move(0.05, 0.03, 0.05), [0.36, 0.05, 0.18], glowing(RAMP.gold, 10)),
      ...[0, 1, 2].map((n) => {
        // The three bubbles are a third of a loop apart, and the remainder sends each back to the
        // bottom after the top. At time 0.5 the last one has 0.5 + 0.667, which wraps to 0.167.
        const rise = (time + n / 3) % 1;
        // The radius follows half a sine wave and is zero at both ends of the climb, so the jump
        // back down is not seen. At a rise of 0.167 it is 0.075 * 0.5, or 0.0375.
        return ball(
          FOOT.move(Math.sin(n * 2.4) * 0.22, 0.05 + rise * 0.22, 0.08),
          0.075 * Math.sin(rise * Math.PI),
          glowing(RAMP.gold, 9 + rise * 3),
        );
      }),
    ],
  },
};

/**
 * Builds the model afresh for each frame and hands the list to shoot with the lamp's own camera
 * settings.
 */
export function paintLight(name: (typeof LIGHTS)[number]): TextureRecord {
  const { shot, at } = LAMPS[name];
  // Times run 0, 1/6 and so on to 5/6. Time 1 is left out because it would show the first frame
  // twice in a row.
  const frames = Array.from({ length: FLAMES.frames }, (_, frame) => ({ parts: at(frame / FLAMES.frames) }));
  return shoot(frames, { ...shot, framesPerSecond: FLAMES.perSecond, glows: true });
}
