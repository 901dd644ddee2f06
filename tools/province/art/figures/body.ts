/** Skeleton of everyone who walks upright: the position of each joint in a pose. */

import { SEAT_BEHIND_FEET } from '../../../../src/core/codes/textures';
import { Frame } from '../solids/frame';

export interface Build {
  /** Height in metres. */
  readonly height: number;
  /** Relative width of the shoulders and of the hips; 1 is normal. */
  readonly shoulders: number;
  readonly hips: number;
  /** Relative thickness of trunk and limbs. */
  readonly girth: number;
  readonly head: number;
  /** Permanent bend of the back in radians. */
  readonly hunch?: number;
  /** Relative length of the arms; above 1 for apes and ogres. */
  readonly reach?: number;
}

/** Angles in radians: `swing` is forward, `out` away from the body. */
export interface LimbPose {
  readonly swing: number;
  readonly out: number;
  /** Knee or elbow. */
  readonly bend: number;
}

export interface Pose {
  readonly lean?: number;
  readonly twist?: number;
  readonly tip?: number;
  /** Height by which the hips are raised, in metres. */
  readonly bob?: number;
  readonly nod?: number;
  readonly look?: number;
  readonly leftArm: LimbPose;
  readonly rightArm: LimbPose;
  readonly leftLeg: LimbPose;
  readonly rightLeg: LimbPose;
  /** Tilts the weapon in the right hand up. 0 is a right angle to the forearm. */
  readonly wrist?: number;
  /** Progress of the movement, 0 to 1, for flames and wings. */
  readonly time?: number;
  /** Not striking. */
  readonly calm?: boolean;
  /** Rotation of the whole body for the dead, in radians. */
  readonly fall?: number;
  /** Sits on a seat behind the figure's position. */
  readonly sits?: boolean;
}

/** A limb's three joints. Each frame's y points back up along the bone below it. */
export interface LimbBones {
  readonly root: Frame;
  readonly middle: Frame;
  readonly end: Frame;
  readonly upper: number;
  readonly lower: number;
  /** 1 for the body's own left, -1 for its right. */
  readonly side: 1 | -1;
}

export interface Body {
  readonly build: Build;
  /** Size relative to a man of 1.8 m. */
  readonly scale: number;
  readonly pelvis: Frame;
  readonly waist: Frame;
  readonly chest: Frame;
  readonly neck: Frame;
  /** Centre of the skull. */
  readonly head: Frame;
  readonly leftArm: LimbBones;
  readonly rightArm: LimbBones;
  readonly leftLeg: LimbBones;
  readonly rightLeg: LimbBones;
}

const MAN = 1.8;

export function strikePose(build: Build, pose: Pose): Body {
  const scale = build.height / MAN;
  const at = (metres: number) => metres * scale;
  const hunch = build.hunch ?? 0;
  const legs = at(0.88);
  const ground = new Frame([0, 0, pose.sits ? -SEAT_BEHIND_FEET : 0]);
  // A body on its back is centred on the position where it stood.
  const fallen = pose.fall ? ground.move(0, at(0.13), build.height * 0.5).pitch(-pose.fall) : ground;
  const pelvis = fallen.move(0, legs + at(0.04) + (pose.bob ?? 0), 0).yaw((pose.twist ?? 0) * -0.35);
  const waist = pelvis
    .move(0, at(0.13), 0)
    .yaw((pose.twist ?? 0) * 0.8)
    .pitch((pose.lean ?? 0) * 0.5 + hunch * 0.5)
    .roll(pose.tip ?? 0);
  const chest = waist.move(0, at(0.2), 0).pitch((pose.lean ?? 0) * 0.5 + hunch * 0.5);
  const neck = chest
    .move(0, at(0.19), at(-0.01))
    .pitch(hunch * -0.6 - (pose.lean ?? 0) * 0.5 + (pose.nod ?? 0));
  const head = neck.move(0, at(0.1) + at(0.075) * build.head, at(0.025)).yaw(pose.look ?? 0);

  const arm = (side: 1 | -1, limb: LimbPose): LimbBones => {
    const upper = at(0.285) * (build.reach ?? 1);
    const lower = at(0.25) * (build.reach ?? 1);
    const root = chest
      .move(side * at(0.185) * build.shoulders, at(0.12), at(-0.005))
      .roll(-side * limb.out)
      .pitch(-limb.swing);
    const middle = root
      .move(0, -upper, 0)
      .pitch(-limb.bend)
      .yaw(side * -0.18);
    return { root, middle, end: middle.move(0, -lower, 0), upper, lower, side };
  };
  const leg = (side: 1 | -1, limb: LimbPose): LimbBones => {
    const upper = legs * 0.5;
    const lower = legs * 0.5 - at(0.075);
    const root = pelvis
      .move(side * at(0.088) * build.hips, at(-0.03), 0)
      .roll(-side * limb.out)
      .pitch(-limb.swing);
    const middle = root.move(0, -upper, 0).pitch(limb.bend);
    return { root, middle, end: middle.move(0, -lower, 0), upper, lower, side };
  };
  return {
    build,
    scale,
    pelvis,
    waist,
    chest,
    neck,
    head,
    leftArm: arm(1, pose.leftArm),
    rightArm: arm(-1, pose.rightArm),
    leftLeg: leg(1, pose.leftLeg),
    rightLeg: leg(-1, pose.rightLeg),
  };
}

/** Scale of the head. Heads are drawn larger than life. */
export function headUnit(body: Body): number {
  return body.scale * body.build.head;
}
