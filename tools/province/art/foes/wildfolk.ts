/** Half-human creatures of wood, air and water. */

import { FOE } from '../../../../src/core/codes/foes';
import type { FigurePose } from '../../../../src/core/codes/textures';
import { smoothstep } from '../../../../src/core/maths/scalar';
import type { Vec3 } from '../../../../src/core/units';
import { HORSE } from '../figures/animals';
import { grip, weapon } from '../figures/arms';
import { beastModel } from '../figures/beast';
import type { Body, LimbBones, Pose } from '../figures/body';
import { strikePose } from '../figures/body';
import { head } from '../figures/face';
import type { Figure } from '../figures/figure';
import { flesh } from '../figures/flesh';
import { cloth, fur, GOLD, hairOf, hide, LEATHER, skin, trimmed } from '../figures/materials';
import { posesOf } from '../figures/motions';
import { type Look, TANNED } from '../figures/person';
import { wings } from '../figures/wear';
import { RAMP } from '../palette';
import { between, Frame } from '../solids/frame';
import { noise3 } from '../solids/grains';
import { carried } from '../solids/placing';
import { blend, limb, type Material, type Part, type Solid } from '../solids/solid';
import { horns } from './daedra';

/**
 * The materials below are shared objects: BARK alone serves the Spriggan's skin, sleeves, gloves,
 * shins and feet as well as its twigs, so a change of tone here shows in all those places at once.
 */
const BARK: Material = { ramp: RAMP.wood, tone: 5.4, grain: 'wood' };
const LEAFY = trimmed(BARK, RAMP.grass, 6, (x, y, z) => noise3(x * 11, y * 11, z * 11) > 0.16);
const PLUMAGE: Material = { ramp: RAMP.tan, tone: 7, grain: 'feathers' };
const SHELL: Material = { ramp: RAMP.teal, tone: 5.4, grain: 'scales', shine: 0.5 };
const GREEN_SCALES: Material = { ramp: RAMP.grass, tone: 6.4, grain: 'scales', shine: 0.3 };
const DROWNED = skin(RAMP.teal, 10);

const DOWN: Material = { ramp: RAMP.cream, tone: 8.4, grain: 'feathers' };
/**
 * The noise runs at 26 across and 12 upwards, so it changes about half as fast along y and the
 * patches come out roughly twice as tall as they are wide, unlike the even ones of LEAFY.
 */
const BREAST = trimmed(PLUMAGE, RAMP.cream, 8, (x, y, z) => noise3(x * 26, y * 12, z * 26) > 0.05);
const QUILLS: Material = { ramp: RAMP.wood, tone: 4.6, grain: 'feathers' };
const HARPY_SKIN = skin(RAMP.skin, 9.4);
const TALON: Material = { ramp: RAMP.gold, tone: 5.4 };
const CLAW: Material = { ramp: RAMP.dark, tone: 4, shine: 0.5 };

/**
 * A feather is broader at its end than at its root: width 0.07 gives 0.0385 at `from` and 0.049 at
 * `to`, with a swell of 0.0245. `front` has to be a direction, not a point.
 */
const feather = (from: Vec3, to: Vec3, width: number, material: Material, front: Vec3): Solid =>
  limb(from, to, width * 0.55, width * 0.7, material, { flat: 0.22, front, swell: width * 0.35, at: 0.6 });

/**
 * Wings of three rows of feathers: long dark ones at the edge, shorter and lighter ones above. `lift` raises them, 0 to
 * 1.
 */
function featheredWings(root: Frame, span: number, lift: number): Part[] {
  // Both wings come from the same angles; `side` flips x alone, which keeps them mirrored.
  return [1, -1].flatMap((side) => {
    // Each step starts in a new frame that has the root's axes, so `angle` is measured from the
    // root's outward axis every time and does not add up from joint to joint. A positive `back`
    // moves the point behind the wing.
    const way = (from: Vec3, angle: number, long: number, back: number): Vec3 => {
      const [x, y] = [Math.cos(angle) * long * side, Math.sin(angle) * long];
      return new Frame(from, root.x, root.y, root.z).point(x, y, -back);
    };
    const shoulder = root.point(side * 0.04, 0, 0);
    // With lift 0 the upper arm rises by 0.25 radians, with lift 1 by 0.95. The fallen harpy
    // passes -0.5, which gives -0.1, and the arm sinks just below the horizontal.
    const elbow = way(shoulder, 0.25 + lift * 0.7, span * 0.26, 0.08);
    const wrist = way(elbow, 0.5 + lift * 0.75, span * 0.27, 0.03);
    /** A point on the wing's arm: 0 at the shoulder, 1 at the elbow, 2 at the wrist. */
    const along = (at: number): Vec3 =>
      at < 1 ? between(shoulder, elbow, at) : between(elbow, wrist, at - 1);
    /** Feathers fan out from straight down at the body to outwards at the tip. */
    const row = (count: number, long: number, width: number, material: Material, back: number) =>
      Array.from({ length: count }, (_, n): Solid => {
        // A row needs at least two feathers, since a count of 1 would divide 0 by 0.
        const share = n / (count - 1);
        // The arm is used up at two thirds of the row; the rest share the wrist as their root. Of
        // 13 feathers, numbers 8 to 12 start there and differ in angle and length.
        const from = along(Math.min(2, share * 3));
        // The first fifth of a row points down and 0.1 radians inwards. At the tip the angle is
        // -1.67 + 1.75, about 0.08, so the last feather lies nearly level when lift is 0 and
        // points upwards as lift grows.
        const angle = -Math.PI / 2 - 0.1 + smoothstep(0.2, 1, share) * (1.75 + lift * 0.7);
        const to = way(from, angle, span * long * (0.62 + 0.38 * share), back);
        return feather(from, to, width, material, root.z);
      });
    // The falling `back` values put the ends of the shorter rows in front of the longer ones.
    // Without that difference the rows would lie in one plane and cut into each other.
    return [
      ...row(13, 0.62, 0.07, QUILLS, 0.05),
      ...row(11, 0.38, 0.068, PLUMAGE, 0.02),
      ...row(9, 0.2, 0.06, DOWN, -0.01),
      limb(shoulder, elbow, 0.04, 0.034, PLUMAGE),
      limb(elbow, wrist, 0.034, 0.03, PLUMAGE),
    ];
  });
}

/** A feathered thigh, a thin shank and a foot with four claws. */
function birdLeg({ root, middle, end }: LimbBones): Part[] {
  // The toes start at this point below the ankle, and the shank ends there too, so leg and foot
  // stay joined.
  const sole = end.point(0, -0.045, 0);
  // The claw carries on from the toe's end, further out and lower: toe(0.065, 0.1) has its claw
  // tip at x 0.078 and z 0.13. A negative z gives the hind toe.
  const toe = (x: number, z: number): Part[] => [
    limb(sole, end.point(x, -0.062, z), 0.02, 0.014, TALON),
    limb(end.point(x, -0.062, z), end.point(x * 1.2, -0.085, z * 1.3), 0.013, 0.003, CLAW),
  ];
  // The feathers reach 30% down the shank. The bare shank starts at the knee, inside them, so no
  // gap opens where they stop.
  return [
    blend(
      0.03,
      limb(root.origin, middle.origin, 0.105, 0.06, PLUMAGE, { swell: 0.02, at: 0.35 }),
      limb(middle.origin, between(middle.origin, end.origin, 0.3), 0.058, 0.03, PLUMAGE),
    ),
    limb(middle.origin, sole, 0.024, 0.021, TALON),
    ...toe(0, 0.13),
    ...toe(0.065, 0.1),
    ...toe(-0.065, 0.1),
    ...toe(0, -0.08),
  ];
}

/**
 * The middle feather is the longest, reaching down to -0.42 against -0.36 for the outer two. The
 * colours alternate on both sides of zero, because -1 % 2 is -1 and -2 % 2 still equals 0.
 */
const tailFeathers = (pelvis: Frame): Part[] =>
  [-2, -1, 0, 1, 2].map((n) =>
    feather(
      pelvis.point(n * 0.02, 0, -0.08),
      pelvis.point(n * 0.085, -0.42 + Math.abs(n) * 0.03, -0.26),
      0.06,
      n % 2 === 0 ? QUILLS : PLUMAGE,
      pelvis.z,
    ),
  );

/** Short feathers around the neck. */
const ruff = (chest: Frame): Part[] =>
  Array.from({ length: 11 }, (_, n) => {
    // Feather 0 points forwards, since x is the sine and z the cosine. With an odd count, feathers
    // 10 and 0 are neighbours of the same material.
    const turn = (n / 11) * Math.PI * 2;
    const [x, z] = [Math.sin(turn), Math.cos(turn)];
    // The last argument must be a direction. `chest.point` returns a place, so the origin is
    // subtracted on each axis; `map` loses the tuple type, hence the cast.
    return feather(
      chest.point(x * 0.07, 0.17, z * 0.05 - 0.01),
      chest.point(x * 0.2, 0.07, z * 0.13),
      0.06,
      n % 2 === 0 ? PLUMAGE : DOWN,
      chest.point(x, 0.6, z).map((part, axis) => part - chest.origin[axis]!) as unknown as Vec3,
    );
  });

/**
 * Three claws leave the hand close together and spread as they go down and forwards, from 0.018 to
 * 0.03 apart.
 */
const clawsOf = ({ end }: LimbBones): Part[] =>
  [-1, 0, 1].map((n) =>
    limb(end.point(n * 0.018, -0.07, 0.025), end.point(n * 0.03, -0.13, 0.055), 0.012, 0.003, CLAW),
  );

/** Twigs on head and shoulders. */
function twigs(body: Body): Part[] {
  // `n` shifts the sine, so head and shoulders don't carry the same bundle. Odd twigs are bare
  // bark and 0.07 taller than the even, green ones.
  return [body.head.move(0, 0.08, 0), body.leftArm.root, body.rightArm.root].flatMap((at, n) =>
    [0, 1, 2, 3].map((twig) =>
      limb(
        at.origin,
        at.point(Math.sin(twig * 1.9 + n) * 0.15, 0.16 + (twig & 1) * 0.07, Math.cos(twig * 2.3) * 0.1),
        0.018,
        0.007,
        twig & 1 ? BARK : { ...LEAFY, ramp: RAMP.grass, tone: 7 },
      ),
    ),
  );
}

/** A snake's tail instead of legs, bending backwards from the hips. */
function serpent(material: Material) {
  // The material is bound here, and the returned function has the shape that `more` expects in a
  // look.
  return (body: Body, pose: Pose): Part[] => {
    // One unit of time is a full turn, so the movement at time 1 joins that at time 0. A pose
    // without time stands at 0.
    const turn = (pose.time ?? 0) * Math.PI * 2;
    // A dead body's tail is laid out in the pelvis frame and so turns with the body. The living
    // tail below uses fixed heights near the ground, which would not fit a lying pelvis.
    if (pose.fall) {
      // Stretched out behind the dead body.
      const bends = [0, 1, 2, 3, 4].map((n) =>
        body.pelvis.point(Math.sin(n * 1.3) * 0.12, 0.05 - n * 0.3, 0),
      );
      // `slice(1)` shifts the index, so `bends[n]` is the point before `to`. Each limb starts with
      // the radius at which the last one ended: 0.16 to 0.125, then 0.125 to 0.09, down to 0.02.
      return [
        blend(
          0.08,
          ...bends
            .slice(1)
            .map((to, n) => limb(bends[n]!, to, 0.16 - n * 0.035, 0.125 - n * 0.035, material)),
        ),
      ];
    }
    const start = body.pelvis.point(0, 0.05, 0);
    // The first two points follow the hips, the other four stay around the model's origin. Their
    // growing phase, from 0 to 3.8, makes the sideways swing run along the tail as a wave instead
    // of moving it as one piece.
    const points = [
      start,
      [start[0], 0.42, start[2] + 0.06],
      [Math.sin(turn) * 0.08, 0.14, -0.06],
      [Math.sin(turn + 1) * 0.2, 0.11, -0.42],
      [Math.sin(turn + 2.4) * 0.28, 0.09, -0.8],
      [Math.sin(turn + 3.8) * 0.24, 0.06, -1.15],
    ] as [number, number, number][];
    // One radius for each point. The two lists must stay equally long, because the `!` below hides
    // a missing entry from the compiler.
    const radii = [0.16, 0.17, 0.15, 0.12, 0.075, 0.02];
    return [
      blend(
        0.08,
        ...points
          .slice(1)
          .map((to, index): Solid => limb(points[index]!, to, radii[index]!, radii[index + 1]!, material)),
      ),
    ];
  };
}

/**
 * The three looks marked `legless` bring their own lower body through `more`: bird legs, a ring of
 * seven limbs and a snake's tail. The functions in `more` take their places from the posed body's
 * frames, so the extra parts move with it.
 */
export const WILD_LOOKS: Readonly<Record<number, Look>> = {
  [FOE.Spriggan]: {
    build: { height: 1.9, girth: 0.96, reach: 1.14 },
    skin: BARK,
    hair: 'wild',
    hairColour: [RAMP.grass, 5],
    face: { eyes: { ramp: RAMP.gold, tone: 13, glow: true }, ears: 'none' },
    clothes: { top: LEAFY, sleeves: BARK, gloves: BARK, legs: LEAFY, shins: BARK, feet: BARK, belt: null },
    bearing: { fights: 'claws', width: 0.26 },
    more: twigs,
  },
  [FOE.Nymph]: {
    skin: skin(RAMP.skin, 11.4),
    hair: 'long',
    hairColour: [RAMP.grass, 6],
    face: { eyes: { ramp: RAMP.teal, tone: 7 }, ears: 'pointed' },
    clothes: {
      top: trimmed(cloth(RAMP.teal, 8), RAMP.grass, 7, (x, y, z) => noise3(x * 14, y * 14, z * 14) > 0.2),
      sleeves: skin(RAMP.skin, 11.4),
      legs: skin(RAMP.skin, 11.4),
      feet: skin(RAMP.skin, 11),
      skirt: [
        0.62,
        trimmed(cloth(RAMP.teal, 8), RAMP.cream, 12, (x, y, z) => noise3(x * 16, y * 16, z * 16) > 0.42),
      ],
      belt: null,
    },
    bearing: { fights: 'spell', stride: 0.44 },
  },
  [FOE.Harpy]: {
    female: true,
    build: { height: 1.75, girth: 0.95 },
    legless: true,
    skin: HARPY_SKIN,
    hair: 'wild',
    hairColour: [RAMP.red, 4],
    face: { eyes: { ramp: RAMP.gold, tone: 13, glow: true }, nose: 1.6 },
    clothes: { top: BREAST, sleeves: HARPY_SKIN, gloves: TALON, legs: PLUMAGE, belt: null },
    bearing: { fights: 'claws', width: 0.5, stride: 0.26, lean: 0.15 },
    // The beat takes `lift` from 0.45 at time 0 up to 0.9 at a quarter and down to 0 at three
    // quarters. A fallen harpy gets a constant -0.5, so its wings are still.
    more: (body, { time = 0, fall }) => [
      ...featheredWings(
        body.chest.move(0, 0.08, -0.1),
        1.25,
        fall ? -0.5 : 0.45 + Math.sin(time * Math.PI * 2) * 0.45,
      ),
      ...[body.leftLeg, body.rightLeg].flatMap(birdLeg),
      ...tailFeathers(body.pelvis),
      ...ruff(body.chest),
      ...[body.leftArm, body.rightArm].flatMap(clawsOf),
    ],
  },
  [FOE.Dreugh]: {
    build: { height: 1.8, shoulders: 1.2, girth: 1.1, hunch: 0.2, reach: 1.1 },
    legless: true,
    skin: SHELL,
    hair: 'bald',
    face: { eyes: { ramp: RAMP.gold, tone: 12, glow: true }, ears: 'none', brow: 1.3, nose: 0.3 },
    clothes: { top: SHELL, legs: SHELL, pauldrons: SHELL, belt: null, gloves: SHELL },
    bearing: { fights: 'claws', width: 0.4, stride: 0.2 },
    more: (body, { time = 0 }) => [
      ...[0, 1, 2, 3, 4, 5, 6].map((n) => {
        const turn = (n / 7) * Math.PI * 2;
        // Adding `n` to the phase puts the seven limbs out of step. The sway goes into the tip
        // alone; the knee keeps its place.
        const sway = Math.sin(time * Math.PI * 2 + n) * 0.09;
        const knee = body.pelvis.point(Math.sin(turn) * 0.26, -0.28, Math.cos(turn) * 0.24);
        return blend(
          0.04,
          limb(body.pelvis.origin, knee, 0.1, 0.065, SHELL),
          limb(
            knee,
            body.pelvis.point(Math.sin(turn) * 0.32 + sway, -0.8, Math.cos(turn) * 0.34),
            0.065,
            0.014,
            SHELL,
          ),
        );
      }),
      ...[body.leftArm, body.rightArm].flatMap(({ end, side }) => [
        limb(end.point(0, -0.04, 0), end.point(side * 0.05, -0.2, 0.08), 0.055, 0.012, SHELL),
        limb(end.point(0, -0.04, 0), end.point(side * -0.04, -0.19, 0.05), 0.04, 0.01, SHELL),
      ]),
    ],
  },
  [FOE.Lamia]: {
    build: { height: 1.85 },
    legless: true,
    skin: DROWNED,
    hair: 'long',
    hairColour: [RAMP.teal, 5],
    face: { eyes: { ramp: RAMP.gold, tone: 12 }, ears: 'pointed' },
    clothes: {
      top: trimmed(DROWNED, RAMP.grass, 6, (_x, y) => y < -0.02),
      sleeves: DROWNED,
      legs: GREEN_SCALES,
      belt: GOLD,
    },
    bearing: { fights: 'claws', width: 0.3, stride: 0.2 },
    more: serpent(GREEN_SCALES),
  },
  [FOE.Imp]: {
    build: { height: 0.95, head: 1.7, girth: 0.9, shoulders: 1.05, hunch: 0.2 },
    skin: { ramp: RAMP.red, tone: 6, grain: 'hide', shading: 0.85 },
    hair: 'bald',
    face: { eyes: { ramp: RAMP.gold, tone: 13, glow: true }, ears: 'pointed', nose: 1.5 },
    clothes: {
      top: { ramp: RAMP.red, tone: 6, grain: 'hide' },
      legs: { ramp: RAMP.red, tone: 5, grain: 'hide' },
      feet: { ramp: RAMP.red, tone: 4 },
      belt: null,
    },
    bearing: { fights: 'claws', width: 0.5, stride: 0.3 },
    // Here the lift swings from -0.3 to 1.3 and stops at -0.2 in a fall. Horns, wings and tail
    // hang on the body's own frames and follow its hunch.
    more: (body, { time = 0, fall }) => [
      ...horns(body, { ramp: RAMP.dark, tone: 7 }, 0.7),
      ...wings(
        body.chest.move(0, 0.03, -0.06),
        0.6,
        fall ? -0.2 : 0.5 + Math.sin(time * Math.PI * 2) * 0.8,
        hide(RAMP.red, 3.6),
        hide(RAMP.red, 4),
      ),
      limb(body.pelvis.point(0, 0, -0.05), body.pelvis.point(0.08, -0.16, -0.34), 0.02, 0.008, {
        ramp: RAMP.red,
        tone: 5,
      }),
    ],
  },
};

/** A human trunk in place of a horse's neck. */
export const centaur: Figure = {
  // From the front one would see a man in fur trousers.
  aside: 0.6,
  model: (name: FigurePose, frame) => {
    const coat = fur(RAMP.wood, 5);
    // Horse and rider half get the same `name` and `frame`, which keeps their movements together.
    // The seat further down has one place for the living and one for the dead, so a horse that
    // reared would part from the trunk.
    const horse = beastModel(
      { ...HORSE, coat, points: fur(RAMP.wood, 3.4), neck: [0.05, 0.9, 0.12], mane: coat, rears: false },
      name,
      frame,
    );
    const pose = posesOf(name, { fights: 'thrust', left: { bend: 0.8, swing: 0.2, out: 0.3 } })[frame]!;
    // `fall` is taken out so that the trunk is modelled upright. The seat lays it down instead, by
    // a quarter turn; leaving `fall` in would tip it twice.
    const { fall, ...upright } = pose;
    const body = strikePose({ height: 1.75, shoulders: 1.14, hips: 0.9, girth: 1.08, head: 1.2 }, upright);
    const face = head(body, {
      skin: TANNED,
      hair: 'long',
      hairMaterial: hairOf(RAMP.dark, 5),
      beard: 'full',
    });
    // A calm pose holds the spear at a fixed -0.1; otherwise the pose's own wrist value counts, or
    // 0 if it has none.
    const spear = weapon('spear', grip(body.rightArm, pose.calm ? -0.1 : (pose.wrist ?? 0)));
    const trunk = [
      ...flesh(
        body,
        {
          chest: TANNED,
          belly: TANNED,
          hips: coat,
          upperArms: TANNED,
          forearms: LEATHER,
          hands: TANNED,
          thighs: coat,
          shins: coat,
          feet: coat,
        },
        { legless: true, muscle: 1.2 },
      ),
      ...face.parts,
      ...spear,
    ];
    // Alive or dead, the human hips are at the horse's shoulders.
    const seat = fall
      ? new Frame([-0.5, 0.2, 0.45]).roll(Math.PI / 2).move(0, -0.85, 0)
      : new Frame([0, HORSE.shoulder - 1.05, HORSE.length / 2 + 0.02]);
    // Part 0 of the horse stays and parts 1 to 5 drop out, as the second slice starts at index 6.
    // This relies on the order in which `beastModel` lists its parts. A mark's place goes through
    // the seat, but its facing is a direction and goes through a frame with origin zero, so it is
    // turned and not shifted.
    return {
      parts: [
        ...horse.parts.slice(0, 1),
        ...horse.parts.slice(LAST_OF_HEAD),
        ...trunk.map((part) => carried(part, seat)),
      ],
      marks: face.marks.map((mark) => ({
        ...mark,
        at: seat.point(...mark.at),
        facing: new Frame([0, 0, 0], seat.x, seat.y, seat.z).point(...mark.facing),
      })),
    };
  },
};

/** Number of parts in the horse's head: skull, jaw, nose, two ears. */
const LAST_OF_HEAD = 6;
