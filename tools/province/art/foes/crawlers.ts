/** Animals and monsters that crawl, fly or swim, each with its own model. */

import { FIGURE_POSES, type FigurePose } from '../../../../src/core/codes/textures';
import { type BeastHead, beastHead } from '../figures/beastHead';
import type { Figure } from '../figures/figure';
import { BONE, fur, hide } from '../figures/materials';
import { wings } from '../figures/wear';
import { RAMP } from '../palette';
import { Frame } from '../solids/frame';
import type { Mark } from '../solids/render';
import type { Model } from '../solids/shoot';
import { ball, blend, limb, type Material, type Part, plate, type Solid } from '../solids/solid';

/**
 * What the models know of an animation: pose and frame number are reduced to these values, so a
 * model never has to look at either.
 */
export interface Moment {
  /** Phase of the movement in radians. */
  readonly turn: number;
  /** Progress of a blow: below 0 is drawn back, 1 is the hit. */
  readonly blow: number;
  /**
   * At most one of the three flags is true, as each compares the same pose with another name.
   * During a strike all are false and only `blow` tells.
   */
  readonly walking: boolean;
  readonly dead: boolean;
  readonly hurt: boolean;
}

/**
 * The turn divides a full circle by the pose's number of frames and stops one step short of it, so
 * the last frame leads into the first. A strike draws back to -0.4, hits with 1 in its third frame
 * and then recovers; its list has five values, so more frames would need more values. A hurt
 * creature is held at -0.5, further back than any strike draws it.
 */
function momentOf(pose: FigurePose, frame: number): Moment {
  return {
    turn: (frame / FIGURE_POSES[pose].frames) * Math.PI * 2,
    blow: pose === 'strike' ? [-0.4, 0.2, 1, 0.8, 0.2][frame]! : pose === 'hurt' ? -0.5 : 0,
    walking: pose === 'walk',
    dead: pose === 'dead',
    hurt: pose === 'hurt',
  };
}

/**
 * Wraps a model that takes a moment into a figure that is asked by pose and frame. `more` is
 * spread last.
 */
export const crawler = (
  model: (moment: Moment) => Model,
  floats = false,
  more: Pick<Figure, 'perMetre'> = {},
): Figure => ({
  model: (pose, frame) => model(momentOf(pose, frame)),
  floats,
  ...more,
});

/** A jointed leg that arches from the body to the ground. Dead, it curls over the belly. */
function crawlingLeg(
  root: Frame,
  side: number,
  turn: number,
  reach: number,
  thick: number,
  moment: Moment,
  phase: number,
  shell: Material,
): Part[] {
  // Swing of the leg around the body in radians: wide when walking, barely a tremble otherwise.
  const step = moment.walking ? Math.sin(moment.turn + phase) * 0.28 : Math.sin(moment.turn + phase) * 0.03;
  // The cosine is positive while the sine above grows, so the foot is raised just while the leg
  // swings forward and stays down while it goes back. A reach of 0.62 lifts the knee by at most
  // 0.1.
  const lift = moment.walking ? Math.max(0, Math.cos(moment.turn + phase)) * reach * 0.16 : 0;
  const way = turn + step;
  // A point at a distance out from the root in the leg's direction. `side` mirrors only x, so a
  // positive turn points forward on both sides.
  const along = (out: number, up: number) => root.point(side * Math.cos(way) * out, up, Math.sin(way) * out);
  // The second joint comes back from 0.42 of the reach to 0.12, which folds the leg inwards.
  if (moment.dead) {
    return [
      limb(root.origin, along(reach * 0.42, reach * 0.5), thick, thick * 0.8, shell),
      limb(
        along(reach * 0.42, reach * 0.5),
        along(reach * 0.12, reach * 0.62),
        thick * 0.8,
        thick * 0.3,
        shell,
      ),
    ];
  }
  // Halfway out and about a third of the reach above the root, which gives the leg its arch.
  const knee = along(reach * 0.5, reach * 0.34 + lift);
  // Only x and z of this point are used. The height of the foot is set directly in the model's
  // space below, so the foot stays at the ground however high or tilted the body is.
  const foot = along(reach, 0);
  return [
    limb(root.origin, knee, thick, thick * 0.85, shell),
    limb(knee, [foot[0], lift * 0.6 + thick * 0.3, foot[2]], thick * 0.8, thick * 0.25, shell),
  ];
}

/**
 * Places eyes at one depth z of a frame, looking along its z axis, so they turn with the head or
 * body they sit on.
 */
const eyesOn = (
  at: Frame,
  spots: readonly (readonly [number, number])[],
  z: number,
  ramp: Mark['ramp'],
  tone: number,
): Mark[] => spots.map(([x, y]) => ({ at: at.point(x, y, z), facing: at.z, ramp, tone }));

export const spider = crawler((moment) => {
  const coat = fur(RAMP.dark, 7);
  const banded: Material = {
    ...coat,
    // Gold rings repeat every ninth of a unit and take a fifth of that length. The added 4 keeps
    // the remainder positive down to y -0.44.
    paint: (_x, y) => (Math.abs(((y * 9 + 4) % 1) - 0.5) > 0.4 ? { ramp: RAMP.gold, tone: 6 } : undefined),
  };
  const marked: Material = {
    ...coat,
    // A red stripe along the top, between 0.02 and 0.07 wide to each side; the sine pinches it
    // about every 0.21 along z.
    paint: (x, y, z) =>
      y > 0 && Math.abs(x) < 0.02 + Math.abs(Math.sin(z * 15)) * 0.05
        ? { ramp: RAMP.red, tone: 6 }
        : undefined,
  };
  // The body bobs twice per turn. A negative blow moves it back and tips it one way, a positive
  // one moves it forward and tips it the other. Dead, it lies lower and is rolled onto its back.
  const body = new Frame([
    0,
    moment.dead ? 0.16 : 0.34 + Math.sin(moment.turn * 2) * 0.012,
    moment.blow * 0.12,
  ])
    .pitch(-moment.blow * 0.3)
    .roll(moment.dead ? Math.PI : 0);
  // Head, fangs, legs and eyes all hang on this frame, so they follow the lunge together.
  const front = body.move(0, 0, 0.16);
  // Legs next to each other are 1.6 radians apart in phase and opposite ones half a turn, so a
  // raised leg has its partner on the ground. The front pair also turns with the blow, from 0.75
  // to 1 at the hit.
  return {
    parts: [
      ball(body.move(0, 0.07, -0.27), [0.23, 0.2, 0.28], marked),
      blend(
        0.03,
        ball(front, [0.14, 0.11, 0.16], coat),
        ball(front.move(0, -0.01, 0.12), [0.085, 0.075, 0.07], coat),
      ),
      ...[1, -1].flatMap((side) => [
        limb(
          front.point(side * 0.035, -0.05, 0.17),
          front.point(side * 0.045, -0.13, 0.2 + Math.max(0, moment.blow) * 0.05),
          0.024,
          0.008,
          { ramp: RAMP.red, tone: 5 },
        ),
        ...[0.75, 0.22, -0.3, -0.8].flatMap((turn, n) =>
          crawlingLeg(
            front.move(side * 0.09, 0, 0.05 - n * 0.05),
            side,
            turn + (n === 0 ? moment.blow * 0.25 : 0),
            0.62 + (n === 0 || n === 3 ? 0.08 : 0),
            0.034,
            moment,
            n * 1.6 + (side > 0 ? 0 : Math.PI),
            banded,
          ),
        ),
      ]),
    ],
    marks: eyesOn(
      front,
      [
        [0.03, 0.03],
        [-0.03, 0.03],
        [0.055, 0.05],
        [-0.055, 0.05],
      ],
      0.19,
      RAMP.red,
      11,
    ),
  };
});

export const scorpion = crawler((moment) => {
  const shell: Material = { ramp: RAMP.brick, tone: 4.6, shine: 0.5, grain: 'hide' };
  const belly: Material = { ...shell, tone: 6 };
  const body = new Frame([0, moment.dead ? 0.14 : 0.27, 0]).roll(moment.dead ? Math.PI : 0);
  // The tail curls over the back and strikes forward.
  const whip = Math.max(0, moment.blow);
  // Points from the root to the end of the tail. The further out, the more they move: at the hit
  // the last one goes from z -0.22 to 0.53 and sinks from 0.84 to 0.62, while the first two stay.
  // Dead, the heights shrink to 0.15 of themselves, and the tail lies flat.
  const tail = [
    [0, 0.05, -0.42],
    [0, 0.26, -0.66],
    [0, 0.56, -0.7 + whip * 0.2],
    [0, 0.82 - whip * 0.06, -0.5 + whip * 0.45],
    [0, 0.84 - whip * 0.22, -0.22 + whip * 0.75],
  ].map(([x, y, z]) => body.point(x!, moment.dead ? y! * 0.15 : y!, z!));
  const sting = body.point(
    0,
    moment.dead ? 0.1 : 0.66 - whip * 0.3,
    moment.dead ? -0.95 : -0.08 + whip * 0.9,
  );
  // Five tail points make four links: `slice(1)` shifts the list by one, so `tail[n]` is the start
  // of the link that ends in `to`. Links and back plates take turns between the two materials.
  return {
    parts: [
      ...[0, 1, 2, 3].map((n) =>
        ball(body.move(0, 0.02, 0.2 - n * 0.17), [0.23 - n * 0.025, 0.115, 0.125], n & 1 ? shell : belly),
      ),
      ...tail
        .slice(1)
        .map((to, n) =>
          limb(tail[n]!, to, 0.08 - n * 0.008, 0.064 - n * 0.006, n & 1 ? belly : shell, { swell: 0.012 }),
        ),
      ball(new Frame(tail.at(-1)!), 0.072, shell),
      limb(tail.at(-1)!, sting, 0.04, 0.008, { ramp: RAMP.dark, tone: 6 }),
      ...[1, -1].flatMap((side) => {
        // The arm reaches forward with the blow while the claws close in, from 0.3 to 0.24 off the
        // middle.
        const elbow = body.point(side * 0.42, 0.06, 0.38 + whip * 0.06);
        const claw = body.point(side * (0.3 - whip * 0.06), 0.08, 0.68 + whip * 0.1);
        // Both fingers of a claw start at the same point and end at the same depth, one further
        // out than the other, which leaves the pincer open.
        const tip = (x: number) => body.point(side * x, 0.07, 0.92 + whip * 0.1);
        return [
          limb(body.point(side * 0.14, 0, 0.24), elbow, 0.045, 0.05, shell),
          limb(elbow, claw, 0.05, 0.08, shell, { swell: 0.03, at: 0.8 }),
          limb(claw, tip(0.36), 0.066, 0.012, belly),
          limb(claw, tip(0.2), 0.05, 0.012, belly),
          ...[0.35, 0, -0.4, -0.8].flatMap((turn, n) =>
            crawlingLeg(
              body.move(side * 0.15, 0, 0.1 - n * 0.1),
              side,
              turn,
              0.5,
              0.03,
              moment,
              n * 1.6 + (side > 0 ? 0 : Math.PI),
              shell,
            ),
          ),
        ];
      }),
    ],
    marks: eyesOn(
      body,
      [
        [0.05, 0.07],
        [-0.05, 0.07],
      ],
      0.33,
      RAMP.gold,
      12,
    ),
  };
});

export const slaughterfish = crawler((moment) => {
  const scales: Material = {
    ramp: RAMP.teal,
    tone: 6,
    grain: 'scales',
    shine: 0.4,
    paint: (_x, y) => (y < -0.05 ? { ramp: RAMP.cream, tone: 9 } : undefined),
  };
  const fin: Material = { ramp: RAMP.red, tone: 5 };
  // A wave that runs along the fish. The factor 0.4 - z is 0 near the head and grows backwards, so
  // the snout barely moves while z -0.6 swings by 0.08.
  const bend = (z: number): number => Math.sin(moment.turn - z * 3) * 0.08 * (0.4 - z);
  // Builds a frame for each z because the sideways bend differs along the body. Parts placed
  // through it bend, roll and lunge together.
  const at = (y: number, z: number) =>
    new Frame([bend(z), 0.34, 0])
      .roll(moment.dead ? 1.4 : 0)
      .pitch(-moment.blow * 0.15)
      .point(0, y, z + moment.blow * 0.1);
  // Grows from 0.04 to 0.14 at the hit and drives both jaws, the red mouth between them and the
  // teeth, so these must share it.
  const gape = 0.04 + Math.max(0, moment.blow) * 0.1;
  // Placed directly in the model's space and not through `at`, so they do not roll with the body;
  // the dead pose leaves them out.
  const teeth = [0, 1, 2].flatMap((n) =>
    [1, -1].map((side) =>
      limb(
        [side * (0.035 + n * 0.012), 0.34 + gape * 0.5, 0.46 - n * 0.05],
        [side * (0.035 + n * 0.012), 0.29 + gape * 0.3, 0.47 - n * 0.05],
        0.013,
        0.004,
        BONE,
      ),
    ),
  );
  return {
    parts: [
      blend(
        0.06,
        limb(at(0, 0.28), at(0, -0.1), 0.14, 0.16, scales, { flat: 0.6, front: [1, 0, 0] }),
        limb(at(0, -0.1), at(0, -0.5), 0.15, 0.05, scales, { flat: 0.6, front: [1, 0, 0] }),
      ),
      limb(at(gape * 0.6, 0.26), at(gape * 0.7, 0.48), 0.11, 0.055, scales),
      limb(at(-gape - 0.03, 0.24), at(-gape - 0.05, 0.46), 0.085, 0.045, scales),
      ball(new Frame(at(-0.01, 0.32)), [0.06, gape, 0.09], { ramp: RAMP.red, tone: 4 }),
      ...(moment.dead ? [] : teeth),
      plate(at(0.12, 0.08), at(0.34, -0.12), at(0.1, -0.26), 0.012, fin),
      plate(at(0, -0.46), at(0.22, -0.72), at(0.02, -0.6), 0.012, fin),
      plate(at(0, -0.46), at(-0.2, -0.7), at(0.02, -0.6), 0.012, fin),
      ...[1, -1].map((side) =>
        plate(
          [side * 0.08, 0.28, 0.12],
          [side * 0.28, 0.2 + Math.sin(moment.turn) * 0.05, -0.06],
          [side * 0.09, 0.26, -0.04],
          0.012,
          fin,
        ),
      ),
    ],
    marks: [1, -1].map((side) => ({
      at: [side * 0.075, 0.41 + gape * 0.6, 0.35] as const,
      facing: [side, 0.1, 0.5] as const,
      ramp: RAMP.gold,
      tone: 13,
      width: 2,
      height: 2,
    })),
  };
}, true);

export const bat = crawler((moment) => {
  const coat = fur(RAMP.wood, 4.4);
  const skin = hide(RAMP.wood, 3.4);
  // Runs from -0.5 to 1.2, twice per turn when walking and once otherwise. Dead, it is fixed.
  const beat = moment.dead ? -0.3 : 0.35 + Math.sin(moment.walking ? moment.turn * 2 : moment.turn) * 0.85;
  // The height moves against the beat, so the body sinks a little as the value rises.
  const body = new Frame([0, moment.dead ? 0.1 : 0.5 - beat * 0.05, moment.blow * 0.15]).pitch(
    moment.dead ? 1.4 : 0.35 - moment.blow * 0.3,
  );
  const head: BeastHead = {
    size: 0.08,
    muzzle: [0.04, 0.026],
    ears: 'long',
    eyes: [RAMP.red, 11],
    fangs: BONE,
  };
  // The head hangs on the body's frame and follows its tilt. The last argument never falls below
  // 0.2, also while the blow is drawn back.
  const { parts, marks } = beastHead(
    body.move(0, 0.2, 0.05).pitch(-0.3),
    head,
    coat,
    coat,
    Math.max(0.2, moment.blow),
  );
  return {
    parts: [
      blend(
        0.04,
        ball(body, [0.1, 0.16, 0.1], coat),
        ball(body.move(0, 0.11, 0.02), [0.085, 0.08, 0.08], coat),
      ),
      ...parts,
      ...wings(body.move(0, 0.1, -0.03), 0.78, beat, skin, coat),
    ],
    marks,
  };
}, true);

/** A dragon the size of a horse. The soulless kind is pale with empty eyes. */
export const dragonling = (soulless: boolean): Figure =>
  crawler((moment) => {
    const scales: Material = {
      ramp: soulless ? RAMP.stone : RAMP.grass,
      tone: soulless ? 8 : 5.4,
      grain: 'scales',
      shine: 0.3,
    };
    // Spreads the scales first, so the shine is shared, and then replaces colour and grain.
    const belly: Material = {
      ...scales,
      ramp: soulless ? RAMP.cream : RAMP.gold,
      tone: soulless ? 9 : 6.4,
      grain: 'hide',
    };
    const skin = hide(soulless ? RAMP.stone : RAMP.red, soulless ? 5 : 4.4);
    // From -0.5 to 1.3 when walking and from -0.2 to 1 otherwise, one beat per turn. The body and
    // the wings both use it, which keeps them in step.
    const beat = moment.dead ? -0.25 : 0.4 + Math.sin(moment.turn) * (moment.walking ? 0.9 : 0.6);
    const body = new Frame([0, moment.dead ? 0.2 : 0.82 - beat * 0.07, 0]).pitch(
      moment.dead ? 0 : -0.5 - moment.blow * 0.2,
    );
    // Sideways swing of tail joint n. The root, 0, stays still and each further joint swings 0.05
    // wider and 0.8 radians later, so a wave runs down the tail.
    const sway = (n: number): number => Math.sin(moment.turn - n * 0.8) * 0.05 * n;
    // Joins neck and head: the neck ends here and the skull starts here, so a change moves both.
    // Dead, it drops to almost the level of the body.
    const neckTop = body.point(0, 0.42 - (moment.dead ? 0.4 : 0), 0.62 + moment.blow * 0.14);
    const head: BeastHead = {
      size: 0.1,
      muzzle: [0.16, 0.052],
      ears: 'none',
      horns: [0.2, BONE],
      eyes: soulless ? [RAMP.dark, 1] : [RAMP.gold, 13],
    };
    // A new frame takes only the position from the neck, so the head keeps its own slight tilt
    // while the body pitches.
    const skull = beastHead(
      new Frame(neckTop).pitch(0.25),
      head,
      scales,
      scales,
      Math.max(0.15, moment.blow),
    );
    const tail = [0, 1, 2, 3].map((n) => body.point(sway(n), -0.02 - n * 0.05, -0.25 - n * 0.27));
    const trunk: Solid[] = [
      ball(body.move(0, 0.02, 0.08), [0.2, 0.22, 0.29], scales),
      ball(body.move(0, -0.02, -0.2), [0.16, 0.16, 0.22], scales),
      limb(body.point(0, 0.08, 0.28), neckTop, 0.12, 0.075, scales, { swell: -0.01 }),
    ];
    // Five spines, 0.13 apart along the back, each with its tip 0.07 behind its foot.
    const spines = [0, 1, 2, 3, 4].map((n) =>
      limb(
        body.point(0, 0.19 - n * 0.012, 0.2 - n * 0.13),
        body.point(0, 0.29 - n * 0.02, 0.13 - n * 0.13),
        0.03,
        0.006,
        BONE,
      ),
    );
    // Each tail link starts as thick as the one before ends: 0.11 to 0.08, then to 0.05, then to
    // 0.02. The fin at the end uses sway 4, one joint beyond the list, and so carries the wave on.
    return {
      parts: [
        blend(0.08, ...trunk),
        ball(body.move(0, -0.08, 0.08), [0.15, 0.16, 0.26], belly),
        ...tail.slice(1).map((to, n) => limb(tail[n]!, to, 0.11 - n * 0.03, 0.08 - n * 0.03, scales)),
        plate(
          tail[3]!,
          body.point(0.11 + sway(4), -0.2, -1.28),
          body.point(-0.11 + sway(4), -0.2, -1.28),
          0.016,
          skin,
        ),
        ...spines,
        ...skull.parts,
        ...[1, -1].flatMap((side) => {
          const knee = body.point(side * 0.2, -0.2, -0.1);
          // Hind paws and hands swing forward only with a positive blow: the paw from z 0.03 to
          // 0.23, the hand from 0.36 to 0.52.
          const paw = body.point(side * 0.17, -0.38, 0.03 + Math.max(0, moment.blow) * 0.2);
          const hand = body.point(side * 0.17, -0.2, 0.36 + Math.max(0, moment.blow) * 0.16);
          return [
            limb(body.point(side * 0.13, -0.04, -0.2), knee, 0.08, 0.05, scales),
            limb(knee, paw, 0.045, 0.035, scales),
            ball(new Frame(paw), [0.045, 0.03, 0.07], BONE),
            limb(body.point(side * 0.15, 0, 0.2), hand, 0.055, 0.035, scales),
            ball(new Frame(hand), [0.035, 0.03, 0.05], BONE),
          ];
        }),
        ...wings(body.move(0, 0.14, 0.1), 1.25, beat, skin, scales),
      ],
      marks: skull.marks,
    };
  }, true);
