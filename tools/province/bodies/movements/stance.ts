/** A pose as joint angles and foot positions, and the bone rotations that follow from it. */

import { clamp, smoothstep } from '../../../../src/core/maths/scalar';
import type { Vec3 } from '../../../../src/core/units';
import { between, cross, Frame, unit } from '../../art/solids/frame';
import { BONE_NAMES, type BoneName, carrierOf, gripped, RESTING, seenFrom, turnOf } from '../skeleton';

/** Joints of the trunk have three angles in radians: nod, turn to the left, tilt to the left. */
export interface Stance {
  /** Offset of the hips from their resting position, in metres. */
  readonly place: Vec3;
  readonly hips: Vec3;
  readonly waist: Vec3;
  readonly chest: Vec3;
  readonly neck: Vec3;
  readonly head: Vec3;
  /** Forward swing, distance from the body, and bend of the elbow. */
  readonly leftArm: Vec3;
  readonly rightArm: Vec3;
  /**
   * Rotation of the upper arm around its axis (moves the hand inwards), rotation of the forearm, and bend of the hand
   * towards its palm.
   */
  readonly leftTwist: Vec3;
  readonly rightTwist: Vec3;
  /** Offset from the resting position, in metres. */
  readonly leftFoot: Vec3;
  readonly rightFoot: Vec3;
  /** Height of the heel, rotation of the toes outwards, rotation of the knee outwards. */
  readonly leftSole: Vec3;
  readonly rightSole: Vec3;
  /**
   * Downward tilt of the right hand's weapon, then of the left one's, and how far the left hand grips the right one's
   * weapon (0 to 1).
   */
  readonly grips: Vec3;
}

export const STANDING: Stance = {
  place: [0, -0.012, 0],
  hips: [0, 0, 0],
  waist: [0, 0, 0],
  chest: [0, 0, 0],
  neck: [0, 0, 0],
  head: [0, 0, 0],
  leftArm: [0.03, 0.17, 0.26],
  rightArm: [0.03, 0.17, 0.26],
  leftTwist: [0, 0, 0],
  rightTwist: [0, 0, 0],
  leftFoot: [-0.03, 0, 0.03],
  rightFoot: [0.03, 0, -0.03],
  leftSole: [0, 0.2, 0],
  rightSole: [0, 0.2, 0],
  grips: [0.75, 0.75, 0],
};
export const JOINTS = Object.keys(STANDING) as (keyof Stance)[];

/** The pose with left and right exchanged. */
export function mirrored(stance: Stance): Stance {
  const trunk = ([pitch, yaw, roll]: Vec3): Vec3 => [pitch, -yaw, -roll];
  const across = ([x, y, z]: Vec3): Vec3 => [-x, y, z];
  return {
    ...stance,
    place: across(stance.place),
    hips: trunk(stance.hips),
    waist: trunk(stance.waist),
    chest: trunk(stance.chest),
    neck: trunk(stance.neck),
    head: trunk(stance.head),
    leftArm: stance.rightArm,
    rightArm: stance.leftArm,
    leftTwist: stance.rightTwist,
    rightTwist: stance.leftTwist,
    leftFoot: across(stance.rightFoot),
    rightFoot: across(stance.leftFoot),
    leftSole: stance.rightSole,
    rightSole: stance.leftSole,
  };
}

const SIDES = [
  ['left', 1],
  ['right', -1],
] as const;

const REST = Object.fromEntries(
  BONE_NAMES.map((name) => {
    const carrier = carrierOf(name);
    return [name, carrier === null ? RESTING[name] : seenFrom(RESTING[carrier], RESTING[name])];
  }),
) as Readonly<Record<BoneName, Frame>>;
const lengthOf = (name: BoneName): number => Math.hypot(...REST[name].origin);

type Frames = Record<BoneName, Frame>;

/** Position and rotation of every bone. */
export function framesOf(stance: Stance): Readonly<Frames> {
  const frames = {} as Frames;
  const joint = (name: BoneName, carrier: Frame, [pitch, yaw, roll]: Vec3) => {
    frames[name] = carrier
      .move(...REST[name].origin)
      .yaw(yaw)
      .pitch(pitch)
      .roll(roll);
    return frames[name];
  };
  const hips = joint('hips', new Frame(stance.place), stance.hips);
  const chest = joint('chest', joint('waist', hips, stance.waist), stance.chest);
  joint('head', joint('neck', chest, stance.neck), stance.head);
  for (const [side, sign] of SIDES) {
    const [swing, out, bend] = stance[`${side}Arm`];
    const [upper, fore, curl] = stance[`${side}Twist`];
    frames[`${side}UpperArm`] = chest
      .move(...REST[`${side}UpperArm`].origin)
      .roll(-sign * out)
      .pitch(-swing)
      .yaw(-sign * upper);
    bendArm(frames, side, sign, bend, fore, curl);
    standLeg(frames, side, sign, stance);
  }
  const [weapon, held, both] = stance.grips;
  frames.weapon = gripped(frames.rightHand, -1, weapon);
  if (both > 0) reachFor(frames, both);
  frames.held = gripped(frames.leftHand, 1, held);
  for (const name of ['shield', 'hip', 'back'] as const) frames[name] = carriedBy(frames, name);
  frames.shield = upright(frames.shield);
  return frames;
}

function bendArm(
  frames: Frames,
  side: 'left' | 'right',
  sign: number,
  bend: number,
  fore: number,
  curl: number,
): void {
  frames[`${side}Forearm`] = frames[`${side}UpperArm`]
    .move(...REST[`${side}Forearm`].origin)
    .pitch(-bend)
    .yaw(sign * (fore - 0.18));
  frames[`${side}Hand`] = frames[`${side}Forearm`].move(...REST[`${side}Hand`].origin).roll(sign * curl);
}

/** A bone that does not move relative to its parent. */
function carriedBy(frames: Frames, name: BoneName): Frame {
  const carrier = frames[carrierOf(name)!];
  const { origin, x, y, z } = REST[name];
  const turn = new Frame([0, 0, 0], carrier.x, carrier.y, carrier.z);
  return new Frame(carrier.point(...origin), turn.point(...x), turn.point(...y), turn.point(...z));
}

/** The share of the arm's own direction in the direction of a shield. It decides when the shield faces up or down. */
const ARM_SHARE = 0.35;

/** Turns a shield on the arm so that its point hangs down, whatever the arm does. */
function upright({ origin, y, z }: Frame): Frame {
  const wished: Vec3 = [y[0] * ARM_SHARE, y[1] * ARM_SHARE + 1, y[2] * ARM_SHARE];
  const ahead = wished[0] * z[0] + wished[1] * z[1] + wished[2] * z[2];
  const up = unit([wished[0] - ahead * z[0], wished[1] - ahead * z[1], wished[2] - ahead * z[2]]);
  return new Frame(origin, cross(up, z), up, z);
}

/** Thigh and shin between the hip and the foot, with the knee forward. */
function standLeg(frames: Frames, side: 'left' | 'right', sign: number, stance: Stance): void {
  const rest = RESTING[`${side}Foot`];
  const [x, y, z] = stance[`${side}Foot`];
  const [heel, toes, knee] = stance[`${side}Sole`];
  const ankle: Vec3 = [rest.origin[0] + x, rest.origin[1] + y, rest.origin[2] + z];
  const hip = frames.hips.point(...REST[`${side}Thigh`].origin);
  const front = frames.hips.yaw(sign * (toes * 0.5 + knee)).z;
  const [thigh, shin] = hinged(hip, ankle, lengthOf(`${side}Shin`), lengthOf(`${side}Foot`), front);
  frames[`${side}Thigh`] = thigh;
  frames[`${side}Shin`] = shin;
  const turn = new Frame([0, 0, 0]).yaw(sign * toes).pitch(heel);
  frames[`${side}Foot`] = new Frame(
    shin.point(0, -lengthOf(`${side}Foot`), 0),
    turn.point(...rest.x),
    turn.point(...rest.y),
    turn.point(...rest.z),
  );
}

/** Two bones between two points, with their joint towards `front`. */
function hinged(from: Vec3, to: Vec3, upper: number, lower: number, front: Vec3): [Frame, Frame] {
  const way: Vec3 = [to[0] - from[0], to[1] - from[1], to[2] - from[2]];
  const far = clamp(Math.hypot(...way), Math.abs(upper - lower) + 0.01, upper + lower - 0.0005);
  const along = unit(way);
  const x = unit(cross(front, along));
  const forward = cross(along, x);
  const share = (upper * upper + far * far - lower * lower) / (2 * far);
  const off = Math.sqrt(Math.max(0, upper * upper - share * share));
  const at = (long: number, wide: number): Vec3 => [
    from[0] + along[0] * long + forward[0] * wide,
    from[1] + along[1] * long + forward[1] * wide,
    from[2] + along[2] * long + forward[2] * wide,
  ];
  const middle = at(share, off);
  const end = at(far, 0);
  const bone = (top: Vec3, bottom: Vec3): Frame => {
    const y = unit([top[0] - bottom[0], top[1] - bottom[1], top[2] - bottom[2]]);
    return new Frame(top, x, y, cross(x, y));
  };
  return [bone(from, middle), bone(middle, end)];
}

/** Distance between both hands on a long grip, in metres. */
const HANDS_DISTANCE = 0.13;

/** Direction of the left elbow: down, or forward when the hands are above the head. */
const ELBOW_LOW: Vec3 = [0.6, -0.75, -0.25];
const ELBOW_HIGH: Vec3 = [0.55, 0, 0.8];

/** Moves the left hand to the grip of the right hand's weapon. */
function reachFor(frames: Frames, share: number): void {
  const { weapon, leftUpperArm, leftHand } = frames;
  const grip = weapon.point(0, -HANDS_DISTANCE, 0);
  // Both thumbs point the same way along the grip. The wrist is behind it.
  const z = weapon.y;
  const towards = unit([
    leftUpperArm.origin[0] - grip[0],
    leftUpperArm.origin[1] - grip[1],
    leftUpperArm.origin[2] - grip[2],
  ]);
  const x = unit(cross(towards, z));
  const y = cross(z, x);
  const palm = gripped(new Frame([0, 0, 0]), 1).origin;
  const hand = new Frame(grip, x, y, z).move(-palm[0], -palm[1], -palm[2]);
  const wrist = between(leftHand.origin, hand.origin, share);
  const [upper, fore] = hinged(
    leftUpperArm.origin,
    wrist,
    lengthOf('leftForearm'),
    lengthOf('leftHand'),
    between(ELBOW_LOW, ELBOW_HIGH, smoothstep(0, 0.35, wrist[1] - leftUpperArm.origin[1])),
  );
  // An elbow bends the opposite way from a knee.
  const bone = ({ origin, x: a, y: b, z: c }: Frame) =>
    new Frame(origin, [-a[0], -a[1], -a[2]], b, [-c[0], -c[1], -c[2]]);
  frames.leftUpperArm = bone(upper);
  frames.leftForearm = bone(fore);
  frames.leftHand = new Frame(fore.point(0, -lengthOf('leftHand'), 0), hand.x, hand.y, hand.z);
}

/** Rotation of every bone relative to its parent, in the order of the skeleton. */
export function turnsOf(frames: Readonly<Frames>): number[] {
  return BONE_NAMES.flatMap((name) => {
    const carrier = carrierOf(name);
    return [...turnOf(carrier === null ? frames[name] : seenFrom(frames[carrier], frames[name]))];
  });
}
