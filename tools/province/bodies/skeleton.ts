/**
 * The skeleton that all bodies share, in its rest pose. Arms and legs are slightly apart, so that their surfaces do not
 * merge.
 */

import type { Bone, Skeleton, Turn } from '../../../src/assets/tarnwick/body';
import type { Gender } from '../../../src/core/codes/races';
import type { Vec3 } from '../../../src/core/units';
import { type Body, type Build, type LimbBones, type Pose, strikePose } from '../art/figures/body';
import { Frame } from '../art/solids/frame';

/** Both sexes are modelled with one height, so that they can share the skeleton. The game scales them. */
const HEIGHT = 1.8;
const BUILDS: Readonly<Record<Gender, Build>> = {
  male: { height: HEIGHT, shoulders: 1.05, hips: 1, girth: 1, head: 1.1 },
  female: { height: HEIGHT, shoulders: 0.93, hips: 1.05, girth: 0.92, head: 1.1 },
};
/** Joints are halfway between those of both sexes. */
const JOINTS: Build = { height: HEIGHT, shoulders: 0.99, hips: 1.02, girth: 1, head: 1.1 };

const ARM = { swing: 0.02, out: 0.8, bend: 0.14 };
const LEG = { swing: 0, out: 0.13, bend: 0.04 };
/** Puts the soles on the ground. */
const REST: Pose = { bob: -0.017, leftArm: ARM, rightArm: ARM, leftLeg: LEG, rightLeg: LEG, calm: true };

export const restingBody = (gender: Gender): Body => strikePose(BUILDS[gender], REST);

/** Each bone with its parent. */
const CARRIERS = {
  hips: null,
  waist: 'hips',
  chest: 'waist',
  neck: 'chest',
  head: 'neck',
  leftUpperArm: 'chest',
  leftForearm: 'leftUpperArm',
  leftHand: 'leftForearm',
  rightUpperArm: 'chest',
  rightForearm: 'rightUpperArm',
  rightHand: 'rightForearm',
  leftThigh: 'hips',
  leftShin: 'leftThigh',
  leftFoot: 'leftShin',
  rightThigh: 'hips',
  rightShin: 'rightThigh',
  rightFoot: 'rightShin',
  weapon: 'rightHand',
  held: 'leftHand',
  shield: 'leftForearm',
  hip: 'hips',
  back: 'chest',
} as const satisfies Record<string, string | null>;
export type BoneName = keyof typeof CARRIERS;
export const BONE_NAMES = Object.keys(CARRIERS) as BoneName[];
export const boneAt = (name: BoneName): number => BONE_NAMES.indexOf(name);
export const carrierOf = (name: BoneName): BoneName | null => CARRIERS[name];

/**
 * Frame of a held object relative to the hand's bone: in the palm, across the fingers. `side` is 1 for the left hand.
 */
export const gripped = (hand: Frame, side: 1 | -1, turn = 0): Frame =>
  hand.move(side * -0.0285, -0.0785, 0.002).pitch(Math.PI / 2 + turn);

function bonesIn(body: Body): Readonly<Record<BoneName, Frame>> {
  const { pelvis, waist, chest, neck, leftArm, rightArm, leftLeg, rightLeg } = body;
  const turned = (frame: Frame, by: Frame) => new Frame(frame.origin, by.x, by.y, by.z);
  return {
    hips: pelvis,
    waist,
    chest,
    neck,
    // The head rotates at the top of the spine, not around its centre.
    head: turned(neck.move(0, 0.085 * body.scale, 0.012), body.head),
    leftUpperArm: leftArm.root,
    leftForearm: leftArm.middle,
    leftHand: leftArm.end,
    rightUpperArm: rightArm.root,
    rightForearm: rightArm.middle,
    rightHand: rightArm.end,
    leftThigh: leftLeg.root,
    leftShin: leftLeg.middle,
    leftFoot: leftLeg.end,
    rightThigh: rightLeg.root,
    rightShin: rightLeg.middle,
    rightFoot: rightLeg.end,
    weapon: gripped(rightArm.end, -1),
    held: gripped(leftArm.end, 1),
    shield: strapped(leftArm),
    hip: sheath(pelvis),
    back: slung(chest),
  };
}

/** On the outside of the forearm, facing away from it. */
const strapped = ({ middle, lower }: LimbBones): Frame =>
  middle.move(0.05, -lower * 0.55, 0).yaw(Math.PI / 2);

/** A weapon at the left hip: its grip forward and up, its tip behind. */
const sheath = (pelvis: Frame): Frame =>
  pelvis
    .move(0.175, 0.075, 0.07)
    .pitch(Math.PI + 0.5)
    .roll(0.1);

/** Behind the shoulders, with the grip above the right one. */
const slung = (chest: Frame): Frame => chest.move(-0.15, 0.2, -0.145).roll(Math.PI - 0.6);

export const RESTING = bonesIn(strikePose(JOINTS, REST));

/** A frame in the coordinates of another one. */
export function seenFrom({ origin: o, x, y, z }: Frame, frame: Frame): Frame {
  const within = ([a, b, c]: Vec3): Vec3 => [
    a * x[0] + b * x[1] + c * x[2],
    a * y[0] + b * y[1] + c * y[2],
    a * z[0] + b * z[1] + c * z[2],
  ];
  const [a, b, c] = frame.origin;
  return new Frame(within([a - o[0], b - o[1], c - o[2]]), within(frame.x), within(frame.y), within(frame.z));
}

/** A frame's rotation as a quaternion. */
export function turnOf({ x, y, z }: Frame): Turn {
  const trace = x[0] + y[1] + z[2];
  const parts: [number, number, number, number] =
    trace > 0
      ? [y[2] - z[1], z[0] - x[2], x[1] - y[0], 1 + trace]
      : x[0] > y[1] && x[0] > z[2]
        ? [1 + x[0] - y[1] - z[2], y[0] + x[1], z[0] + x[2], y[2] - z[1]]
        : y[1] > z[2]
          ? [y[0] + x[1], 1 + y[1] - x[0] - z[2], z[1] + y[2], z[0] - x[2]]
          : [z[0] + x[2], z[1] + y[2], 1 + z[2] - x[0] - y[1], x[1] - y[0]];
  const size = Math.hypot(...parts);
  return [parts[0] / size, parts[1] / size, parts[2] / size, parts[3] / size];
}

export const SKELETON: Skeleton = {
  bones: BONE_NAMES.map((name): Bone => {
    const carrier = CARRIERS[name];
    const seen = carrier === null ? RESTING[name] : seenFrom(RESTING[carrier], RESTING[name]);
    return {
      name,
      parent: carrier === null ? -1 : boneAt(carrier),
      position: seen.origin,
      turn: turnOf(seen),
    };
  }),
};
